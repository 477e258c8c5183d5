import { useMemo } from 'react';
import { acrossOf, downOf, eqResponse } from '../../kit/eq-response.ts';
import { Plot } from '../../kit/index.ts';
import type { EffectValues } from '../model/builtin-insert.ts';
import { PREVIEW_POINTS, previewCurve } from '../model/preview-curve.ts';
import type { ProcessorKind } from '../model/processors.ts';
import css from './processor-editor.module.css';

type EffectCurveProps = { readonly kind: ProcessorKind; readonly values: EffectValues; readonly bypass: boolean };

const rows = [0.25, 0.5, 0.75].map((at) => ({ at }));
const frequencies = [20, 100, 1000, 10_000, 20_000].map((hertz) => ({
  at: acrossOf(hertz),
  label: hertz < 1000 ? `${hertz} Hz` : `${hertz / 1000} kHz`,
}));

function curveOf({ kind, values, bypass }: EffectCurveProps) {
  if (kind !== 'filter') {
    const { labels, ...curve } = previewCurve(kind, values, bypass);
    return { ...curve, columns: labels.map((label, index) => ({ at: index / 4, label })) };
  }
  const { highpass, frequency = 100, q = 0.7 } = values;
  const cut = { enabled: !bypass, type: highpass ? 'highpass' : 'lowpass', frequency, q, gain: 0 } as const;
  const line = Array.from(eqResponse([cut], PREVIEW_POINTS), downOf);
  return { caption: 'Frequency response', line, columns: frequencies, reference: [0.5, 0.5] as const };
}

export function EffectCurve({ kind, values, bypass }: EffectCurveProps) {
  const { caption, ...plot } = useMemo(() => curveOf({ kind, values, bypass }), [kind, values, bypass]);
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
