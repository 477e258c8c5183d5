import { createContext, type RefCallback, useCallback, useContext, useState } from 'react';

/** Given by a view that moves between windows while it lives: the page that holds it now. */
export const HoldingPage = createContext<Document | undefined>(undefined);

/**
 * Where a popup belongs: the page that holds its `anchor`, which is another one in a window that was popped out.
 * The main page until the anchor stands.
 */
export function useOwnBody(): [body: HTMLElement | undefined, anchor: RefCallback<Element>] {
  const [body, setBody] = useState<HTMLElement>();
  const page = useContext(HoldingPage);
  return [
    body,
    useCallback((element) => setBody((before) => (page ?? element?.ownerDocument)?.body ?? before), [page]),
  ];
}
