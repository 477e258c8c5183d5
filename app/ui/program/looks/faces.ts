import '@fontsource-variable/inter/wght.css';
import '@fontsource-variable/inter/wght-italic.css';
import '@fontsource-variable/literata/wght.css';
import '@fontsource-variable/literata/wght-italic.css';
import type { MeasureFace } from './text-layout.ts';

/** Any size will do: unrounded, letters grow evenly. */
const measuredAt = 100;
const context = new OffscreenCanvas(1, 1).getContext('2d');

export const measureFace: MeasureFace = (text, { family, weight, italic }) => {
  if (!context) throw new Error('This browser has no canvas');
  context.textRendering = 'geometricPrecision';
  context.font = `${italic ? 'italic ' : ''}${weight} ${measuredAt}px ${family}`;
  return context.measureText(text).width / measuredAt;
};

let loaded = 0;
document.fonts.addEventListener('loadingdone', () => {
  loaded += 1;
});

/** How often faces have arrived: another number, and every text has to be measured again. */
export const facesLoaded = (): number => loaded;

export function onFacesLoaded(listener: () => void): () => void {
  document.fonts.addEventListener('loadingdone', listener);
  return () => document.fonts.removeEventListener('loadingdone', listener);
}

/**
 * Fetches the shipped faces whole. Left alone, the browser waits for the first letter of each alphabet, and the line
 * that brings it is seen in another face first.
 */
export async function loadFaces(): Promise<void> {
  await Promise.allSettled([...document.fonts].map((face) => face.load()));
}
