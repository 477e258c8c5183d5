/*
 * Offers the fade curves in a select element and reports the picked one. A select hands back plain
 * text, so `isFadeCurve` narrows it first, and a value that isn't a curve is ignored.
 */
import { type FadeCurve, fadeCurves, isFadeCurve } from '../../../shared/lighting/fade.ts';
import { Select } from '../../kit/index.ts';
import { fadeCurveLabel } from '../model/scenes.ts';

type Props = { readonly name: string; readonly value: FadeCurve; readonly onValue: (curve: FadeCurve) => void };

export function FadeCurveSelect({ name, value, onValue }: Props) {
  return (
    <Select
      grow
      label="Fade curve"
      aria-label={name}
      value={value}
      onChange={({ target }) => isFadeCurve(target.value) && onValue(target.value)}
    >
      {fadeCurves.map((curve) => (
        <option key={curve} value={curve}>
          {fadeCurveLabel(curve)}
        </option>
      ))}
    </Select>
  );
}
