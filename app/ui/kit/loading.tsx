import { Suspense, type SuspenseProps, useEffect, useState } from 'react';
import { onViewDue } from './lazy-view.ts';

/**
 * Shows its fallback until the lazy views within it are there. React draws those between all other changes, and begins
 * anew after each: next to a clock, a large one never came. An ordinary change here has what is due drawn in one go.
 */
export function Loading(props: SuspenseProps) {
  const [, drawNow] = useState(0);
  useEffect(() => onViewDue(() => drawNow((count) => count + 1)), []);
  return <Suspense {...props} />;
}
