/*
 * Offers the fade curves as a labelled choice; the exported entries pair each curve with its
 * label, in the order of `fadeCurves`.
 */
import { type FadeCurve, fadeCurves } from '../../../shared/lighting/fade.ts';
import { Choice } from '../../kit/index.ts';
import { fadeCurveLabel } from '../model/scenes.ts';

export const fadeCurveEntries = fadeCurves.map((curve) => [curve, fadeCurveLabel(curve)] as const);

type Props = { readonly name: string; readonly value: FadeCurve; readonly onValue: (curve: FadeCurve) => void };

export function FadeCurveChoice({ name, value, onValue }: Props) {
  return <Choice grow label="Fade curve" aria-label={name} of={fadeCurveEntries} value={value} onValue={onValue} />;
}
