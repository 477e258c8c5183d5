import { Signal } from '../../shell/signal.ts';
import type { ColorGrade } from '../model/color-grade.ts';

/** The grade that Copy put aside for Paste. All editors of a window share it, and it outlives them. */
export const gradeClipboard = new Signal<ColorGrade | undefined>(undefined);
