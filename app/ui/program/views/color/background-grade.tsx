import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { ColorGradeEditor } from '../../../video/views/color-grade-editor.tsx';
import { treatBackground } from '../../operations/background.ts';

export default function BackgroundGrade() {
  const shell = useShell();
  const grade = useSelected(({ program }) => program.liveBackgroundSelection.colorGrade);
  return (
    <ColorGradeEditor
      title="Background color grading"
      value={grade}
      onChange={(colorGrade) => shell.run(treatBackground, { colorGrade })}
    />
  );
}
