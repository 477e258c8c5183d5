import type { Size } from '../model/layer-media.ts';
import { type Matrix, pointOn } from '../scene/matrix.ts';

/** A canvas only moves, turns and scales: a picture that leans is drawn in so many pieces each way, each a little else. */
const PIECES = 8;

/** Draws a box that leans into the depth onto a canvas of its own, as large as the picture. */
export function drawLeaning(
  target: OffscreenCanvasRenderingContext2D,
  image: CanvasImageSource,
  size: Size,
  matrix: Matrix,
  pictureScale: number,
): void {
  const [width, height] = [size.width / PIECES, size.height / PIECES];
  const at = (x: number, y: number): readonly [number, number] => {
    const [right, down] = pointOn(matrix, x, y);
    return [right * pictureScale, down * pictureScale];
  };
  target.save();
  target.resetTransform();
  target.clearRect(0, 0, target.canvas.width, target.canvas.height);
  // Neighbours share the pixels along their edge, and their parts add up to a whole: no seam is seen.
  target.globalCompositeOperation = 'lighter';
  for (let row = 0; row < PIECES; row += 1) {
    for (let column = 0; column < PIECES; column += 1) {
      const [left, top] = [column * width, row * height];
      const corners = [
        at(left, top),
        at(left + width, top),
        at(left + width, top + height),
        at(left, top + height),
      ] as const;
      const [[x0, y0], [x1, y1], [x2, y2], [x3, y3]] = corners;
      target.save();
      target.beginPath();
      for (const corner of corners) target.lineTo(...corner);
      target.closePath();
      target.clip();
      // The two upper corners and the two lower ones are met on the average.
      const [right, down] = [(x1 - x0 + x2 - x3) / 2 / width, (y1 - y0 + y2 - y3) / 2 / width];
      const [across, below] = [(x3 - x0 + x2 - x1) / 2 / height, (y3 - y0 + y2 - y1) / 2 / height];
      const [x, y] = [(x0 + x1 + x2 + x3) / 4, (y0 + y1 + y2 + y3) / 4];
      target.setTransform(right, down, across, below, x, y);
      target.translate(-left - width / 2, -top - height / 2);
      target.drawImage(image, 0, 0, size.width, size.height);
      target.restore();
    }
  }
  target.restore();
}
