import { useState } from 'react';
import { lastGood } from '../paint/last-good.ts';

/** The parts of a picture, worked out anew with each frame. */
export function useKept<Part>(workOut: () => readonly Part[]): readonly Part[] {
  const [kept] = useState(() => lastGood<Part>());
  return kept(workOut);
}
