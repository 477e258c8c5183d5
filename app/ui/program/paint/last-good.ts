import { keep } from '../../../shared/keep.ts';

/**
 * Remembers the parts of a picture from frame to frame. One that is the same as before keeps its identity, so nothing of
 * it is measured or painted again; and a picture that can't be worked out leaves the last one standing.
 */
export function lastGood<Part>(): (workOut: () => readonly Part[]) => readonly Part[] {
  let parts: readonly Part[] = [];
  let isFailing = false;
  return (workOut) => {
    try {
      parts = keep(parts, workOut());
      isFailing = false;
    } catch (problem) {
      if (!isFailing) console.error(problem);
      isFailing = true;
    }
    return parts;
  };
}
