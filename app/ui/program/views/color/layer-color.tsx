import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import type { State } from '../../../state.ts';
import type { ColorSettings } from '../../../video/model/treatment.ts';
import { CaptureColorPanels } from '../../../video/views/capture-color-panels.tsx';
import { ColorGradeEditor } from '../../../video/views/color-grade-editor.tsx';
import type { CompositeLayer } from '../../model/layer.ts';
import { isCapture } from '../../model/new-layer.ts';

type LayerColorProps = {
  readonly find: (state: State) => CompositeLayer | undefined;
  readonly onChange: (patch: Partial<CompositeLayer>) => void;
};

/** Every layer takes a grade; a camera or a shared screen also a LUT and a key. A drag on the stage redraws none of it. */
export function LayerColor({ find, onChange }: LayerColorProps) {
  const shell = useShell();
  const grade = useSelected((state) => find(state)?.colorGrade);
  const lut = useSelected((state) => find(state)?.captureLut);
  const removal = useSelected((state) => find(state)?.captureRemoval);
  const takesAll = useSelected((state) => {
    const layer = find(state);
    return layer !== undefined && isCapture(layer);
  });
  const change = (part: ColorSettings): void => {
    const next = { grade, lut, removal, ...part };
    onChange({ colorGrade: next.grade, captureLut: next.lut, captureRemoval: next.removal });
  };
  return takesAll ? (
    <CaptureColorPanels value={{ grade, lut, removal }} onChange={change} report={shell.say} />
  ) : (
    <ColorGradeEditor value={grade} onChange={(colorGrade) => onChange({ colorGrade })} />
  );
}
