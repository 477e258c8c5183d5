import { contrast, luminance, luminanceOf } from '../../shared/contrast.ts';
import { standingWords } from '../program/looks/standing-words.ts';
import { paintTextSlide } from '../program/looks/text-slide.ts';
import { lightFor, lightsBehind, NIGHT, type SeenGround } from '../program/paint/words-on-ground.ts';
import type { TextSlide } from '../program/scene/scene.ts';

const [width, height] = [480, 270];

/**
 * The contrast of a page's words on any ground, between the letters and what the audience sees beside them: the ground
 * with the light that it keeps, under their shadow. The page is painted once, whatever number of grounds it is tried on.
 */
export function contrastOfPage(slide: TextSlide): (ground: SeenGround) => number {
  const brush = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!brush) throw new Error('This browser has no canvas');
  brush.scale(width / 1920, height / 1080);
  paintTextSlide(brush, slide);
  const besideLetters = shadowsAtLetters(brush.getImageData(0, 0, width, height).data);
  const words = standingWords(slide);
  return (ground) => {
    const share = Math.min(...words.map((one) => lightFor(one, lightsBehind(one, ground))));
    const lights = besideLetters.map(({ x, y, shadow }) => {
      const at = 4 * (Math.floor(y * ground.height) * ground.width + Math.floor(x * ground.width));
      const seen = (part: number): number =>
        Math.round((1 - shadow) * (share * (ground.data[at + part] ?? 0) + (1 - share) * 255 * NIGHT));
      return luminance(seen(0), seen(1), seen(2));
    });
    lights.sort((a, b) => b - a);
    return contrast(luminanceOf(slide.color), lights[Math.floor(lights.length / 20)] ?? 0);
  };
}

/** In shares of the picture. */
type Shadow = { readonly x: number; readonly y: number; readonly shadow: number };

/** The pixels beside letters that hold nothing but their shadow. */
function shadowsAtLetters(data: Uint8ClampedArray): readonly Shadow[] {
  const isLetter = (at: number): boolean => (data[at + 3] ?? 0) > 240 && (data[at + 1] ?? 0) > 120;
  const isShadow = (at: number): boolean => (data[at + 3] ?? 0) > 0 && (data[at] ?? 0) + (data[at + 1] ?? 0) < 30;
  const found = new Set<number>();
  for (let at = 0; at < data.length; at += 4) {
    if (!isLetter(at)) continue;
    for (const step of [-3, -2, 2, 3].flatMap((far) => [4 * far, 4 * far * width])) {
      if (isShadow(at + step)) found.add(at + step);
    }
  }
  return [...found].map((at) => ({
    x: ((at / 4) % width) / width,
    y: Math.floor(at / 4 / width) / height,
    shadow: (data[at + 3] ?? 0) / 255,
  }));
}
