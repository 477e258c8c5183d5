import type { Shell } from '../shell.ts';
import { midiControlDocuments } from './controls.ts';
import { listenForUndo } from './undo-keys.ts';
import type { WorkspaceUndo } from './workspace-undo.ts';

/** A window that the window manager closes doesn't always say so. */
const CLOSED_CHECK_MS = 300;

/** A blank window that a tool can stand in. */
export type ToolPopup = { readonly window: Window; close(): void };

type Wish = {
  /** The host opens only names that it knows. */
  readonly name: string;
  readonly title: string;
  /** It was closed from outside, or is about to be. */
  readonly onGone: () => void;
};

/** Nothing when the browser refuses. It has the console's look and its undo, and controllers reach into it. */
export function openToolPopup(shell: Shell, undo: WorkspaceUndo, { name, title, onGone }: Wish): ToolPopup | undefined {
  const popup = window.open('', name, 'width=1040,height=740,resizable=yes,scrollbars=yes');
  if (!popup) return undefined;
  const page = popup.document;
  page.head.replaceChildren();
  page.body.replaceChildren();
  page.title = title;

  const copyStyles = (nodes: Iterable<Node>): void => {
    for (const node of nodes) {
      if (node instanceof HTMLStyleElement) page.head.append(node.cloneNode(true));
      else if (node instanceof HTMLLinkElement && node.rel === 'stylesheet') {
        page.head.append(Object.assign(page.createElement('link'), { rel: node.rel, href: node.href }));
      }
    }
  };
  copyStyles(document.head.children);
  // A view that loads later brings its own.
  const laterStyles = new MutationObserver((changes) => copyStyles(changes.flatMap((one) => [...one.addedNodes])));
  laterStyles.observe(document.head, { childList: true });

  const stopUndo = listenForUndo(shell, undo, popup);
  const checks = setInterval(() => popup.closed && onGone(), CLOSED_CHECK_MS);
  midiControlDocuments.add(page);
  const ended = new AbortController();
  const close = (): void => {
    ended.abort();
    clearInterval(checks);
    laterStyles.disconnect();
    stopUndo();
    midiControlDocuments.delete(page);
    popup.close();
  };
  // While its page is still whole: what is in it when it ends loses its listeners.
  popup.addEventListener('pagehide', onGone, { signal: ended.signal });
  window.addEventListener('pagehide', close, { signal: ended.signal });
  popup.focus();
  return { window: popup, close };
}
