import type { Size } from '../model/layer-media.ts';
import type { ScoreboardTeam } from '../model/scoreboard.ts';
import { fontStack } from '../scene/cue-text.ts';
import type { ScoreboardLook } from '../scene/look.ts';
import type { TextFace } from '../scene/scene.ts';
import { type Brush, paintPanel } from './brush.ts';
import { measureFace } from './faces.ts';
import type { FindImage } from './images.ts';
import { setFace } from './words.ts';

const face: TextFace = { family: fontStack('Inter'), weight: 700, italic: false };

/** Drawn at 1280 x 240, as large as the box has room for. */
const [boardWidth, boardHeight] = [1280, 240];

export function paintScoreboard(brush: Brush, look: ScoreboardLook, box: Size, findImage: FindImage): void {
  const { home, away, title, style } = look.board;
  const scale = Math.min(box.width / boardWidth, box.height / boardHeight);
  const [body, middle] = style === 'minimal' ? ['rgb(7 12 24 / 0.65)', 'rgb(24 35 56 / 0.65)'] : ['#101827', '#182338'];

  brush.save();
  brush.translate((box.width - boardWidth * scale) / 2, (box.height - boardHeight * scale) / 2);
  brush.scale(scale, scale);
  brush.save();
  brush.beginPath();
  brush.roundRect(0, 45, boardWidth, 170, style === 'compact' ? 48 : 0);
  brush.clip();
  paintPanel(brush, body, [0, 45, boardWidth, 170]);
  paintPanel(brush, middle, [395, 45, 490, 170]);
  paintPanel(brush, home.color, [0, 45, 12, 170]);
  paintPanel(brush, away.color, [1268, 45, 12, 170]);
  brush.restore();

  if (title) paintPanel(brush, '#101827', [275, 0, 730, 45], [14, 14, 0, 0]);
  paintPanel(brush, '#101827', [430, 210, 420, 30], [0, 0, 10, 10]);
  write(brush, title, 640, 24, 25, 700, '#dce6f5');
  write(brush, look.footer, 640, 224, 23, 400, '#dce6f5');
  write(brush, '–', 640, 130, 48, 50, '#9caec8');
  paintTeam(brush, home, [80, 260, 510], findImage);
  paintTeam(brush, away, [1200, 1020, 770], findImage);
  brush.restore();
}

function paintTeam(
  brush: Brush,
  { name, score, logo }: ScoreboardTeam,
  [logoX, nameX, scoreX]: readonly [number, number, number],
  findImage: FindImage,
): void {
  write(brush, name, nameX, 130, 38, 250, '#ffffff');
  write(brush, String(score), scoreX, 132, 82, 150, '#ffffff');
  const image = logo ? findImage(logo) : undefined;
  if (!image) return;
  const [width, height] = [image.width || 96, image.height || 96];
  const fit = 92 / Math.max(width, height);
  brush.drawImage(image.source, logoX - (width * fit) / 2, 130 - (height * fit) / 2, width * fit, height * fit);
}

function write(brush: Brush, text: string, x: number, y: number, wanted: number, room: number, color: string): void {
  const size = Math.min(wanted, Math.max(10, room / measureFace(text, face)));
  setFace(brush, face, size);
  brush.fillStyle = color;
  brush.textAlign = 'center';
  brush.fillText(text, x, y + 0.36 * size);
}
