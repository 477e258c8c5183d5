import { type BackgroundRemovalSettings, readBackgroundRemoval } from './background-removal.ts';
import { type ColorGrade, isColorGradeActive } from './color-grade.ts';
import { type Cube, cubeOf, type Lut3D } from './lut.ts';

/** What a source keeps of its colours. Any of it may be switched off, or come unchecked from a file. */
export type ColorSettings = {
  readonly lut?: Lut3D;
  readonly grade?: ColorGrade;
  readonly removal?: BackgroundRemovalSettings;
};

/** What is done to a picture in one pass: the table, then the grade. The key is measured before both. */
export type Treatment = {
  readonly cube?: Cube;
  readonly grade?: ColorGrade;
  readonly removal?: BackgroundRemovalSettings;
};

/** Of the settings, what changes the picture; nothing when none does. */
export function treatmentOf({ lut, grade, removal }: ColorSettings): Treatment | undefined {
  const cube = cubeOf(lut);
  const treatment = {
    ...(cube && { cube }),
    ...(isColorGradeActive(grade) && { grade }),
    ...(readBackgroundRemoval(removal).mode !== 'off' && { removal }),
  };
  return Object.keys(treatment).length > 0 ? treatment : undefined;
}
