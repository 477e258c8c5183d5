// Runs in a page. Each picture is a PNG, as base64.
import type { Brush } from '../../app/ui/program/looks/brush.ts';
import { loadFaces } from '../../app/ui/program/looks/faces.ts';
import { paintQuiz } from '../../app/ui/program/looks/quiz.ts';
import { paintScoreboard } from '../../app/ui/program/looks/scoreboard.ts';
import type { Size } from '../../app/ui/program/model/layer-media.ts';
import { normalizeQuiz } from '../../app/ui/program/model/quiz.ts';
import { defaultScoreboard } from '../../app/ui/program/model/scoreboard.ts';
import { paintStage } from './stage.ts';

/**
 * Waits for the faces before painting, because a canvas doesn't repaint its text when a font
 * arrives later. The result is the part of the data URL after the comma, which `paint.mjs` decodes
 * into bytes.
 */
async function picture(size: Size, paint: (brush: Brush, size: Size) => void): Promise<string> {
  await loadFaces();
  // The size is set before anything is painted: setting a canvas's width or height clears it.
  const canvas = Object.assign(document.createElement('canvas'), size);
  const brush = canvas.getContext('2d');
  if (!brush) throw new Error('This browser has no canvas');
  paint(brush, size);
  return canvas.toDataURL().replace(/^.*,/, '');
}

/**
 * `paint.mjs` calls this and the two exports below by name, so renaming one means changing it
 * there as well.
 */
export const stage = () => picture({ width: 1536, height: 1024 }, paintStage);

export const scoreboard = () =>
  picture({ width: 1280, height: 240 }, (brush, size) => {
    // Both sides are copied before name and score are replaced, so the shared default stays as it
    // is and its other fields carry over.
    const { home, away } = defaultScoreboard;
    const board = {
      ...defaultScoreboard,
      home: { ...home, name: 'Eagles', score: 12 },
      away: { ...away, name: 'Lions', score: 9 },
    };
    paintScoreboard(brush, { kind: 'scoreboard', board, footer: 'Round 2 · 04:30' }, size, () => undefined);
  });

export const quiz = () =>
  picture({ width: 1200, height: 680 }, (brush, size) => {
    const asked = {
      heading: 'Bible quiz · 3 / 10',
      question: 'Who sent out a dove to look for dry land?',
      answer: null,
    };
    // The accent is what an empty quiz is given, so the picture follows the program's default.
    // Clock and remaining share are fixed, not measured.
    paintQuiz(
      brush,
      { kind: 'quiz', ...asked, clock: '00:12', remaining: 0.6, accent: normalizeQuiz({}).accent },
      size,
    );
  });
