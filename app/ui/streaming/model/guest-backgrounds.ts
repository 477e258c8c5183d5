import { steady } from '../../../shared/keep.ts';
import type { OutputState } from '../../outputs/model/output-channel.ts';
import { type Production, programState } from '../../program/model/derived.ts';
import { parseGuestDeviceId } from './guests.ts';

/** The ids of the guests whom Program or an output's own content shows, as its background or in a layer. */
export const backgroundGuests = steady((state: Production & { readonly outputs: OutputState }): readonly string[] =>
  [programState(state), ...state.outputs.channels.map(({ content }) => content)]
    .flatMap((shown) => [shown?.programBackground, ...(shown?.cue.composition?.layers ?? [])])
    .flatMap((layer) => parseGuestDeviceId(layer?.deviceId) ?? []),
);
