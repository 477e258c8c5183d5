import koffi from 'koffi';
import { EventHandler, RunLoop, TimerHandler } from '../abi/interfaces.ts';
import { type Address, NO, OK, ours, theirs } from '../abi/objects.ts';

/** An editor that asks for more would draw pictures that no screen shows. */
const SHORTEST_MS = 16;

/** By handler: what ends its calls. */
type Endings = Map<Address | null, (() => void)[]>;
const timers: Endings = new Map();
const watches: Endings = new Map();

function add(endings: Endings, handler: Address, ending: () => void): number {
  endings.set(handler, [...(endings.get(handler) ?? []), ending]);
  return OK;
}

function end(endings: Endings, handler: Address | null): number {
  for (const ending of endings.get(handler) ?? []) ending();
  return endings.delete(handler) ? OK : NO;
}

/** On Linux a plug-in has no loop of its own: it is called by ours, on time and when a descriptor has news. */
export const runLoop = ours(RunLoop, {
  registerEventHandler(handler, descriptor) {
    if (!handler) return NO;
    const { onFdIsSet } = theirs(EventHandler, handler);
    const watch = koffi.node.poll(descriptor, { readable: true }, () => onFdIsSet(descriptor));
    return add(watches, handler, () => watch.close());
  },
  unregisterEventHandler: (handler) => end(watches, handler),
  registerTimer(handler, milliseconds) {
    if (!handler) return NO;
    const timer = setInterval(theirs(TimerHandler, handler).onTimer, Math.max(SHORTEST_MS, Number(milliseconds)));
    return add(timers, handler, () => clearInterval(timer));
  },
  unregisterTimer: (handler) => end(timers, handler),
});
