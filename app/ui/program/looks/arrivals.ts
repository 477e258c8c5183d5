import { Endings } from '../../../shared/endings.ts';
import { facesLoaded, onFacesLoaded } from './faces.ts';
import { gradesDue } from './graded-tile.ts';
import { imageCache } from './images.ts';
import { restored } from './restored.ts';

/**
 * Counts up whenever something comes that a tile may have been painted without: a face, an image, its newest grade, or the
 * graphics themselves.
 */
export const arrivals = {
  get: (): number => facesLoaded() + imageCache.arrived() + gradesDue.get() + restored.get(),
  subscribe(listener: () => void): () => void {
    return new Endings([
      onFacesLoaded(listener),
      imageCache.onArrival(listener),
      gradesDue.subscribe(listener),
      restored.subscribe(listener),
    ]).end;
  },
};
