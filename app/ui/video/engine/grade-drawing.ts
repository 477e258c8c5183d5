import type { ColorGrade } from '../model/color-grade.ts';
import { captureRenderer } from './capture-renderer.ts';
import { reportFailedPass } from './color-trouble.ts';

/** A still picture with its grade. The page waits for it, so it is never seen without. Nothing when that fails. */
export function gradeCanvasDrawing(picture: ImageBitmap, grade: ColorGrade): ImageBitmap | undefined {
  try {
    return captureRenderer().render(picture, { grade });
  } catch (problem) {
    return reportFailedPass(problem);
  }
}
