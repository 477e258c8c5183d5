import type { Size } from '../model/layer-media.ts';
import type { Look } from '../scene/look.ts';
import type { Brush } from './brush.ts';
import { paintGround } from './ground.ts';
import { paintImage, paintPlaceholder } from './image.ts';
import type { FindImage } from './images.ts';
import { paintLight } from './light.ts';
import { paintQuiz } from './quiz.ts';
import { paintScoreboard } from './scoreboard.ts';
import { paintSymbol } from './symbol.ts';
import { paintTimer } from './timer.ts';
import { paintTitle } from './title.ts';

/** Paints a look into its box, whose upper left corner is the origin. */
export function paintLook(brush: Brush, look: Look, size: Size, findImage: FindImage): void {
  switch (look.kind) {
    case 'ground':
      paintGround(brush, look, size);
      break;
    case 'symbol':
      paintSymbol(brush, look, size);
      break;
    case 'title':
      paintTitle(brush, look, size);
      break;
    case 'timer':
      paintTimer(brush, look, size);
      break;
    case 'quiz':
      paintQuiz(brush, look, size);
      break;
    case 'scoreboard':
      paintScoreboard(brush, look, size, findImage);
      break;
    case 'image':
      paintImage(brush, look, size, findImage);
      break;
    case 'placeholder':
      paintPlaceholder(brush, look, size);
      break;
    case 'light':
      paintLight(brush, look, size);
      break;
  }
}
