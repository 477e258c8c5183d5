import type { KeyboardEvent } from 'react';

/** For a field's `onKeyDown`. The Enter that ends a composed character, or one that is held down, does nothing. */
export const onEnter =
  (action: () => void) =>
  ({ key, repeat, nativeEvent }: KeyboardEvent): void => {
    if (key === 'Enter' && !repeat && !nativeEvent.isComposing) action();
  };
