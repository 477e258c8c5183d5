/*
 * Turns equalizer bands and the plain filter into chains of filter nodes. A band becomes a
 * function from node to node, which onChannel applies to the whole sound or to one part of it; the
 * equalizer feeds each result into the next band.
 */
import { eqBand, MOST_BANDS, type StudioBand, stagesOf } from '../../model/eq-bands.ts';
import type { Patch, Way } from '../patch.ts';
import type { Recipe } from './recipe.ts';

/** Frequency, gain and Q glide: dragging a band builds nothing. */
function filters<Values>(patch: Patch<Values>, bandOf: (values: Values) => Omit<StudioBand, 'id' | 'enabled'>): Way {
  const type = patch.fixed((values) => bandOf(values).type);
  const stages = patch.fixed((values) => stagesOf(bandOf(values)));
  const its = (key: 'frequency' | 'q' | 'gain') => (values: Values) => bandOf(values)[key];
  // Identical filters in series, one per stage. With zero stages the reduce hands back the node it
  // was given.
  return (from) =>
    Array.from({ length: stages }).reduce<AudioNode>(
      (last) => last.connect(patch.filter(type, its('frequency'), its('q'), its('gain'))),
      from,
    );
}

function onChannel<Values>(patch: Patch<Values>, input: AudioNode, channel: number, way: Way): AudioNode {
  // 0 is the whole sound, 1 left, 2 right, 3 mid, and anything above that side.
  if (channel === 0) return way(input);
  if (channel > 2) return patch.midSide(input, channel === 3 ? { mid: way } : { side: way });
  const [left, right] = patch.split(input);
  return channel === 1 ? patch.merge(way(left), right) : patch.merge(left, way(right));
}

export const equalizer: Recipe<'equalizer'> = (patch, input) => {
  let last = input;
  for (let index = 0; index < MOST_BANDS; index++) {
    // A disabled band adds no nodes; with all of them disabled the input itself is returned.
    if (!patch.fixed((values) => eqBand(values, index).enabled)) continue;
    const channel = patch.fixed((values) => eqBand(values, index).channel);
    const band = filters(patch, (values) => eqBand(values, index));
    last = onChannel(patch, last, channel, band);
  }
  return last;
};

export const filter: Recipe<'filter'> = (patch, input) =>
  filters(patch, ({ highpass, ...band }) => ({ ...band, type: highpass ? 'highpass' : 'lowpass', gain: 0 }))(input);
