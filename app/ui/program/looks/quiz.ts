import type { Size } from '../model/layer-media.ts';
import { fontStack } from '../scene/cue-text.ts';
import type { QuizLook } from '../scene/look.ts';
import type { TextFace } from '../scene/scene.ts';
import { type Brush, paintPanel } from './brush.ts';
import { fittedBlock, paintBlock } from './words.ts';

const face: TextFace = { family: fontStack('Inter'), weight: 700, italic: false };

/** Laid out on a card of 1200 x 680. A box of another shape gives the card more room, never other letters. */
const [cardWidth, cardHeight] = [1200, 680];

export function paintQuiz(brush: Brush, look: QuizLook, box: Size): void {
  const scale = Math.min(box.width / cardWidth, box.height / cardHeight);
  const [width, height] = [box.width / scale, box.height / scale];
  const down = height / cardHeight;
  brush.save();
  brush.scale(scale, scale);
  paintPanel(brush, 'rgb(8 17 32 / 0.94)', [0, 0, width, height], 32);
  paintPanel(brush, look.accent, [35, 30 * down, 6, 620 * down], 3);

  const write = (text: string, [top, room, size]: readonly [number, number, number], color: string): void => {
    brush.fillStyle = color;
    const block = fittedBlock(text, face, size, { width: width - 150, height: room * down, pitch: 1.25 });
    paintBlock(brush, block, 75, top * down, 'left');
  };
  write(look.heading, [42, 55, 30], look.accent);
  write(look.question, [125, 210, 54], '#ffffff');
  if (look.answer !== null) {
    write('ANSWER', [370, 40, 23], look.accent);
    write(look.answer, [420, 200, 42], '#c9fbe8');
  } else {
    write(look.clock, [415, 90, 64], look.accent);
    paintPanel(brush, '#26394e', [75, 590 * down, width - 150, 8], 4);
    paintPanel(brush, look.accent, [75, 590 * down, (width - 150) * look.remaining, 8], 4);
  }
  brush.restore();
}
