import type { Session } from '../app/platform/protocol.ts';
import { until } from './patience.ts';

type Send = Session['send'];
type Button = 'left' | 'right';
type Aim = { readonly x: number; readonly y: number; readonly objectId: string | undefined };

/** Runs in the page: keeps a press that lands beside its control from doing anything. Gives what ends the watch. */
function guardAgainstSlip(this: Element): () => boolean {
  const control = this.closest('label') ?? this;
  const watch = new AbortController();
  let hasSlipped = false;
  const look = (event: Event) => {
    if (event.type === 'pointerdown') hasSlipped = !event.composedPath().includes(control);
    if (!hasSlipped) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click', 'auxclick', 'contextmenu'])
    addEventListener(type, look, { capture: true, signal: watch.signal });
  return () => {
    watch.abort();
    return hasSlipped;
  };
}

/** Clicks a control once, when it rests and nothing covers it: a menu may still open, a notice push it aside. */
export async function click(send: Send, role: string, name: string, button: Button): Promise<void> {
  let before: Aim | undefined;
  await until(`${role} “${name}” to be within reach`, async () => {
    const now = await aimAt(send, role, name);
    const rests = now?.x === before?.x && now?.y === before?.y;
    before = now;
    return now && rests && (await hits(send, now, button));
  });
}

export async function hold(send: Send, name: string): Promise<() => Promise<void>> {
  const { x, y } = await until(`button “${name}”`, () => aimAt(send, 'button', name));
  const tell = async (type: 'mousePressed' | 'mouseReleased') =>
    void (await send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount: 1 }));
  await tell('mousePressed');
  return () => tell('mouseReleased');
}

async function hits(send: Send, { x, y, objectId }: Aim, button: Button): Promise<boolean> {
  const call = (on: string | undefined, functionDeclaration: string) =>
    send('Runtime.callFunctionOn', { objectId: on, functionDeclaration }).then(
      ({ result }) => result,
      // The page was left.
      () => undefined,
    );
  // Some buttons appear under the pointer only.
  await send('Input.dispatchMouseEvent', { type: 'mouseMoved', x, y });
  const guard = await call(objectId, String(guardAgainstSlip));
  if (!guard) return false;
  await Promise.all(
    (['mousePressed', 'mouseReleased'] as const).map((type) =>
      send('Input.dispatchMouseEvent', { type, x, y, button, clickCount: 1 }),
    ),
  );
  const hasSlipped = await call(guard.objectId, 'function () { return this(); }');
  return !hasSlipped?.value;
}

/** The middle of the first such thing that can be used, once it is in view. */
async function aimAt(send: Send, role: string, accessibleName: string): Promise<Aim | undefined> {
  try {
    const { result } = await send('Runtime.evaluate', { expression: 'document' });
    const { nodes } = await send('Accessibility.queryAXTree', { objectId: result.objectId, role, accessibleName });
    const node = nodes.find(
      ({ ignored, properties }) => !ignored && !properties?.some((it) => it.name === 'disabled' && it.value.value),
    );
    if (!node) return undefined;
    const backendNodeId = node.backendDOMNodeId;
    const { object } = await send('DOM.resolveNode', { backendNodeId });
    await send('DOM.scrollIntoViewIfNeeded', { backendNodeId });
    const { quads } = await send('DOM.getContentQuads', { backendNodeId });
    const [left = 0, top = 0, , , right = 0, bottom = 0] = quads[0] ?? [];
    return right > left ? { x: (left + right) / 2, y: (top + bottom) / 2, objectId: object.objectId } : undefined;
  } catch {
    // The page was drawn anew, or left, in this moment.
    return undefined;
  }
}
