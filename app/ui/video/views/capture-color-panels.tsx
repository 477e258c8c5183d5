import { useState } from 'react';
import { Column, Disclosure } from '../../kit/index.ts';
import { type ColorSettings, treatmentOf } from '../model/treatment.ts';
import { BackgroundRemovalPanel } from './background-removal-panel.tsx';
import { ColorGradeEditor } from './color-grade-editor.tsx';
import { LutPickerPanel } from './lut-picker-panel.tsx';

type CaptureColorProps = {
  readonly value: ColorSettings;
  /** Hears the one setting that has changed; it is undefined when it was taken away. */
  readonly onChange: (part: ColorSettings) => void;
  readonly report: (sentence: string) => void;
  readonly gradeTitle?: string;
};

/** All that a camera, a shared screen or a guest can be given: a grade, a LUT and a key. */
export function CaptureColorPanels({ value, onChange, report, gradeTitle }: CaptureColorProps) {
  const [isOpen, setOpen] = useState(false);
  const { cube, removal } = treatmentOf(value) ?? {};
  return (
    <>
      <ColorGradeEditor title={gradeTitle} value={value.grade} onChange={(grade) => onChange({ grade })} />
      <Disclosure
        title="LUT and key"
        state={[cube && 'LUT', removal && (removal.mode === 'ai' ? 'Cutout' : 'Key')].filter(Boolean).join(', ')}
        open={isOpen}
        onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
      >
        {isOpen && (
          <Column gap={8}>
            <BackgroundRemovalPanel value={value.removal} onChange={(next) => onChange({ removal: next })} />
            <LutPickerPanel value={value.lut} onChange={(lut) => onChange({ lut })} report={report} />
          </Column>
        )}
      </Disclosure>
    </>
  );
}
