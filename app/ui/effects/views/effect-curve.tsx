/*
 * Draws the preview of an effect from its sketch and current values. curveOf turns either sort of
 * sketch into the same plot properties, and EffectCurve takes out the caption and hands the rest
 * to Plot.
 */
import { useMemo } from 'react';
import { acrossOf, downOf, eqResponse } from '../../kit/eq-response.ts';
import { Plot } from '../../kit/index.ts';
import type { EffectValues } from '../model/builtin-insert.ts';
import type { EffectSketch } from '../model/effect-sketch.ts';
import { PREVIEW_POINTS, previewCurve } from '../model/preview-curve.ts';
import css from './processor-editor.module.css';

type EffectCurveProps = {
  readonly sketch: EffectSketch<EffectValues>;
  readonly values: EffectValues;
  readonly bypass: boolean;
};

const rows = [0.25, 0.5, 0.75].map((at) => ({ at }));
const frequencies = [20, 100, 1000, 10_000, 20_000].map((hertz) => ({
  at: acrossOf(hertz),
  label: hertz < 1000 ? `${hertz} Hz` : `${hertz / 1000} kHz`,
}));

function curveOf({ sketch, values, bypass }: EffectCurveProps) {
  if (sketch.view !== 'response') {
    const { labels, ...curve } = previewCurve(sketch, values, bypass);
    // Five labels span the whole width: index 0 stands at 0 and index 4 at 1.
    return { ...curve, columns: labels.map((label, index) => ({ at: index / 4, label })) };
  }
  // The sketch gives only type, frequency and Q; bypass is passed on as a disabled band.
  const filter = { ...sketch.filter(values), enabled: !bypass, gain: 0 };
  const line = Array.from(eqResponse([filter], PREVIEW_POINTS), downOf);
  return { caption: 'Frequency response', line, columns: frequencies, reference: [0.5, 0.5] as const };
}

export function EffectCurve({ sketch, values, bypass }: EffectCurveProps) {
  // Compares by identity: `values` changed in place would leave the old curve standing.
  const { caption, ...plot } = useMemo(() => curveOf({ sketch, values, bypass }), [sketch, values, bypass]);
  return (
    <figure className={css.curve}>
      <figcaption>
        {caption}
        <span>PARAMETER PREVIEW</span>
      </figcaption>
      <Plot {...plot} rows={rows} labelsBelow />
    </figure>
  );
}
