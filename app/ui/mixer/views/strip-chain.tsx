/*
 * Gathers from the shell's state and four engines what `ChainDesk` needs to draw the effects of
 * one strip. Everything is looked up by `stripId`, and changes go back as operations or instrument
 * calls with the same id. When no channel has that id, the parts for the channel's own processors
 * stay empty.
 */
import { useSyncExternalStore } from 'react';
import type { CoreProcessor } from '../../effects/model/processors.ts';
import ChainDesk from '../../effects/views/chain-desk.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { builtinRack } from '../engine/builtin-inserts.ts';
import { mixerEngine } from '../engine/mixer.ts';
import { openSongInstrument, setTrackInstrument, trackInstrumentName } from '../engine/song-mixer.ts';
import { type InstrumentChoice, songStudio } from '../engine/song-studio.ts';
import { vst3Rack } from '../engine/vst3-inserts.ts';
import { channelRole } from '../model/routing.ts';
import { enableCoreProcessor } from '../operations/inserts.ts';
import { ChannelDynamicsEditor } from './channel-dynamics-editor.tsx';
import type { StripEffectsProps } from './strip-effects.tsx';
import { StripPresetPicker } from './strip-preset-picker.tsx';

/** What a strip's effects window holds. Only a channel has processors of its own. */
export default function StripChain({ stripId, label }: StripEffectsProps) {
  const shell = useShell();
  const rack = useEngine(builtinRack);
  const plugins = useEngine(vst3Rack);
  const studio = useEngine(songStudio);
  const mixer = useEngine(mixerEngine);
  // The instrument is read from the studio and not selected from the shell's state, so it needs a
  // subscription of its own. React compares the old and new name and draws again when they differ.
  const instrument = useSyncExternalStore(studio.subscribe, () => trackInstrumentName(studio, stripId));
  const channel = useSelected(({ mixer }) => mixer.channels.find(({ id }) => id === stripId));
  // Kept in a map beside the channels; a strip without an entry counts as not bypassed.
  const eqBypass = useSelected(({ mixer }) => mixer.eqBypass[stripId] ?? false);
  const isReturn = useSelected(({ mixer }) => channelRole(mixer.routing, stripId) === 'send');
  // The state stores bypasses and the desk wants switches that are on, hence the negations. For a
  // strip that is no channel this is `undefined`.
  const core = channel && {
    enabled: { eq: !eqBypass, compressor: !channel.compressor.bypass, gate: !channel.gate.bypass },
    onEnable: (key: CoreProcessor, enabled: boolean) => shell.run(enableCoreProcessor, stripId, key, enabled),
  };
  const instruments = {
    name: instrument,
    onOpen: () => openSongInstrument(shell, stripId),
    onChoose: (choice: InstrumentChoice) => setTrackInstrument(shell, studio, stripId, choice),
  };
  // The reduction goes down as a function, so the desk can ask for the present value without this
  // component drawing again. While there is no graph it reads 0.
  return (
    <ChainDesk
      {...{ rack, plugins, stripId, label, core, instruments, isReturn }}
      coreReduction={() => mixer.graph?.reductionOf(stripId) ?? 0}
      presets={<StripPresetPicker stripId={stripId} label={label} />}
      coreEditor={(processor) => channel && <ChannelDynamicsEditor {...{ channel, processor, eqBypass }} />}
    />
  );
}
