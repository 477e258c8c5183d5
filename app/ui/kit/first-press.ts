import type { MouseEvent } from 'react';

/**
 * For the `onClick` of a button that adds or saves something. Many people double-click buttons too: they would have it
 * twice, or read a refusal of the second press where the first one worked.
 */
export const onFirstPress =
  (action: () => unknown) =>
  ({ detail }: MouseEvent): void => {
    if (detail < 2) action();
  };
