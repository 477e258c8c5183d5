// A room during a song, seen from the desk. 1536 x 1024.
import type { Brush } from '../../app/ui/program/looks/brush.ts';

type Box = readonly [x: number, y: number, width: number, height: number];
type Paint = string | CanvasGradient;

/**
 * Six digits each, so that two more can be added for opacity: `${BLUE}66` is 0x66 of 0xff, or 40
 * %.
 */
const [BLUE, VIOLET, AMBER, GREEN, RED, DARK] = ['#5b8cff', '#a78bfa', '#ffb456', '#48d9be', '#e5484d', '#06070d'];

/** Uneven between 0 and 1, and the same at every painting. */
const scatter = (index: number) => Math.abs(Math.sin(index * 12.9898) * 43758.5453) % 1;

/**
 * Leaves its paint set as the brush's fill style, so whoever fills something directly afterwards
 * must set their own.
 */
function block(brush: Brush, paint: Paint, box: Box, corner = 0): void {
  brush.fillStyle = paint;
  brush.beginPath();
  brush.roundRect(...box, corner);
  brush.fill();
}

/**
 * Spreads the colours evenly: four of them stand at 0, 1/3, 2/3 and 1. It needs at least two,
 * since one would divide by zero. The heights are those of the canvas, not of the box painted with
 * it; above and below them the end colours go on.
 */
function downwards(brush: Brush, top: number, bottom: number, ...colours: string[]): CanvasGradient {
  const fade = brush.createLinearGradient(0, top, 0, bottom);
  for (const [index, colour] of colours.entries()) fade.addColorStop(index / (colours.length - 1), colour);
  return fade;
}

function glow(brush: Brush, colour: string, x: number, y: number, radius: number): void {
  const fade = brush.createRadialGradient(x, y, 0, x, y, radius);
  fade.addColorStop(0, colour);
  // Fades to the same colour without opacity: `#5b8cff66` ends as `#5b8cff00`. The colour must
  // therefore be written in hex, with six or eight digits.
  fade.addColorStop(1, `${colour.slice(0, 7)}00`);
  block(brush, fade, [x - radius, y - radius, 2 * radius, 2 * radius]);
}

/** `head` and `height` are pixels; `y` is the top of the head. */
function person(brush: Brush, paint: Paint, x: number, y: number, head: number, height: number): void {
  // The corner is larger than fits, so the canvas shrinks it to half the width and the head gets
  // round ends.
  block(brush, paint, [x - head / 2, y, head, head * 1.15], head);
  block(brush, paint, [x - head, y + head * 1.22, head * 2, height - head * 1.22], head * 0.7);
}

/**
 * Text grows with the box: a width of 560 gives letters of 35 px, and 224 gives 14 px. The centred
 * alignment stays set on the brush afterwards.
 */
function slide(brush: Brush, box: Box): void {
  const [x, y, width, height] = box;
  block(brush, downwards(brush, y, y + height, '#141c4a', '#40388a', '#b8607a', '#f0a060'), box, 4);
  brush.fillStyle = '#fff';
  brush.font = `700 ${width / 16}px "Inter Variable"`;
  brush.textAlign = 'center';
  brush.fillText('Amazing grace!', x + width / 2, y + height * 0.42);
  brush.fillText('How sweet the sound', x + width / 2, y + height * 0.42 + width / 11);
}

/**
 * Paints from back to front, as later shapes cover earlier ones.
 */
function paintRoom(brush: Brush): void {
  block(brush, downwards(brush, 0, 720, '#070917', '#151840', '#2b2254'), [0, 0, 1536, 1024]);
  glow(brush, `${BLUE}66`, 768, 330, 720);
  for (const x of [90, 250, 1206, 1366]) {
    brush.fillStyle = downwards(brush, 150, 560, `${BLUE}10`, `${VIOLET}70`);
    brush.beginPath();
    // Only the upper corners are round, which `block` can't do with its single corner.
    brush.roundRect(x, 170, 80, 390, [40, 40, 0, 0]);
    brush.fill();
  }
  block(brush, DARK, [480, 122, 576, 326], 8);
  slide(brush, [488, 130, 560, 310]);
  block(brush, downwards(brush, 560, 680, '#6a4a6e', '#151228'), [0, 560, 1536, 130]);
  block(brush, '#1b1f30', [0, 52, 1536, 10]);

  for (const [index, x] of [110, 270, 430, 1106, 1266, 1426].entries()) {
    // Mirrors the colours around the middle: indexes 0 to 5 give 0, 1, 2, 2, 1, 0.
    const colour = [BLUE, VIOLET, AMBER][Math.min(index, 5 - index)] ?? BLUE;
    // The beam leans 34 % of the way to the middle: from 110 its foot lands near 334.
    const foot = x + (768 - x) * 0.34;
    // Keeps the blur and the adding of light to the beam alone; `restore` ends both before the
    // lamp is painted.
    brush.save();
    brush.globalCompositeOperation = 'lighter';
    brush.filter = 'blur(7px)';
    brush.fillStyle = downwards(brush, 80, 620, `${colour}b0`, `${colour}30`, `${colour}08`);
    // 16 px wide at the lamp and 240 px at the foot.
    brush.fill(new Path2D(`M${x - 8} 84h16L${foot + 120} 620h-240z`));
    brush.restore();
    block(brush, '#1b1f30', [x - 16, 56, 32, 32], 8);
    glow(brush, `${colour}cc`, x, 88, 46);
    glow(brush, '#ffffffff', x, 88, 14);
  }
  for (const [index, x] of [400, 590, 768, 946, 1136].entries()) {
    const top = index === 2 ? 452 : 470;
    glow(brush, `${AMBER}55`, x, 530, 110);
    // The height is counted back from 596, so everybody stands on one line, though the middle one
    // begins 18 px higher.
    person(brush, '#0d0c1e', x, top, 22, 596 - top);
    block(brush, '#0d0c1e', [x + 34, top + 24, 3, 570 - top]);
  }
  for (const [row, paint] of ['#12122a', '#090a18'].entries()) {
    for (let seat = 0; seat < 24; seat++) {
      // Seats are 66 px apart in the back row and 86 in the front, each moved by less than 26 px.
      // The row is part of the seed, so the rows don't repeat each other sideways.
      const x = seat * (66 + row * 20) + scatter(seat + row * 40) * 26;
      // Front bodies end between 860 and 880, where the desk, painted later from 860 down, hides
      // their lower edge.
      person(brush, paint, x, 596 + row * 44 + scatter(seat + 90) * 20, 26 + row * 8, 220);
    }
  }
}

/**
 * The box is the inner area; the frame goes 10 px beyond it. Call this before painting the
 * contents, which it would cover.
 */
function screen(brush: Brush, [x, y, width, height]: Box, corner = 10): void {
  block(brush, '#3a404b', [x - 10, y - 10, width + 20, height + 20], corner + 6);
  block(brush, '#0f1117', [x - 8, y - 8, width + 16, height + 16], corner + 4);
}

function paintDesk(brush: Brush): void {
  block(brush, downwards(brush, 860, 1024, '#23273a', '#0c0d14'), [0, 860, 1536, 164]);
  for (const x of [290, 768, 1190]) {
    glow(brush, `${BLUE}30`, x, 900, 260);
    block(brush, '#14161f', [x - 20, 900, 40, 66]);
    block(brush, '#2d323b', [x - 80, 962, 160, 10], 5);
  }

  screen(brush, [100, 716, 380, 200]);
  for (const [track, colour] of [GREEN, BLUE, VIOLET, AMBER].entries()) {
    block(brush, `${colour}22`, [106, 722 + track * 48, 368, 44], 4);
    for (let bar = 0; bar < 60; bar++) {
      // Between 4 and 36 px, so a bar stays inside its track of 44 px. The slow sine makes the
      // uneven bars swell and fade like sound.
      const height = 4 + 32 * scatter(bar + track * 70) * Math.abs(Math.sin(bar / 6 + track));
      block(brush, colour, [112 + bar * 6, 744 + track * 48 - height / 2, 3, height], 2);
    }
  }

  screen(brush, [528, 690, 480, 240]);
  for (const [index, colour] of ['#2fb574', RED].entries()) {
    // Shows as a border of 3 px once the slide lies on it.
    block(brush, colour, [534 + index * 238, 696, 230, 132], 6);
    slide(brush, [537 + index * 238, 699, 224, 126]);
  }
  for (let cue = 0; cue < 3; cue++) {
    block(brush, cue === 1 ? '#3d6ae0' : '#23272e', [534, 838 + cue * 30, 350, 24], 4);
    block(brush, '#eceef2aa', [546, 847 + cue * 30, 90 + 120 * scatter(cue + 1), 6], 3);
  }
  block(brush, RED, [894, 838, 108, 84], 6);
  brush.fillStyle = '#fff';
  brush.font = '700 24px "Inter Variable"';
  // Centred on the button, 894 + 108 / 2 = 948, by the alignment that `slide` left on the brush.
  brush.fillText('TAKE', 948, 889);

  screen(brush, [1056, 716, 270, 200]);
  for (const [tile, colour] of [AMBER, BLUE, GREEN, VIOLET].entries()) {
    // Two columns and two rows: tile 3 lands at 1194, 819.
    const [x, y] = [1060 + (tile % 2) * 134, 720 + Math.floor(tile / 2) * 99];
    block(brush, downwards(brush, y, y + 93, `${colour}33`, `${colour}aa`), [x, y, 128, 93], 5);
    person(brush, '#141626', x + 64, y + 16, 30, 77);
  }

  screen(brush, [1384, 790, 86, 176], 14);
  slide(brush, [1388, 802, 78, 46]);
  for (const [row, colour] of ['#2d323b', '#2d323b', RED].entries())
    block(brush, colour, [1388, 858 + row * 34, 78, 27], 6);
}

/**
 * The desk comes second because it overlaps the lower part of the room.
 */
export function paintStage(brush: Brush): void {
  paintRoom(brush);
  paintDesk(brush);
}
