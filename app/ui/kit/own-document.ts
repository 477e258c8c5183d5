import { type RefCallback, useCallback, useState } from 'react';

/**
 * Where a popup belongs: the page that holds its `anchor`, which is another one in a window that was popped out.
 * The main page until the anchor stands.
 */
export function useOwnBody(): [body: HTMLElement | undefined, anchor: RefCallback<Element>] {
  const [body, setBody] = useState<HTMLElement>();
  return [body, useCallback((element) => setBody((before) => element?.ownerDocument.body ?? before), [])];
}
