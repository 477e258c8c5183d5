import { FLOATING_CONSOLE } from '../../../shared/window-rule.ts';
import type { Shell } from '../shell.ts';

const LOOK_MS = 250;

export const isFloatingConsole = (): boolean => window.name === FLOATING_CONSOLE;

/** The console once more, in a window that can go to another display. */
export function openFloatingConsole(shell: Shell): void {
  // Opening its own name would load this page again, in the middle of a service.
  if (isFloatingConsole()) {
    shell.say('This console is in a separate window already');
    return;
  }
  const opened = window.open(
    window.location.pathname,
    FLOATING_CONSOLE,
    'width=1320,height=860,left=80,top=80,popup=yes',
  );
  opened?.focus();
  shell.say(opened ? 'Console opened in a separate window' : 'Allow pop-ups to open the console in a separate window');
}

/** Said each time that it takes control: the window that opened it may have loaded again since, and forgotten it. */
export function greetOpener(): void {
  if (isFloatingConsole()) window.opener?.postMessage(FLOATING_CONSOLE, window.location.origin);
}

/** Hears of a console that greeted this window. No event tells closing from loading again. Returns what ends the watch. */
export function whenFloatingConsoleCloses(closed: () => void): () => void {
  let floating: MessageEventSource | null = null;
  const greeted = ({ data, origin, source }: MessageEvent): void => {
    if (data === FLOATING_CONSOLE && origin === window.location.origin) floating = source;
  };
  window.addEventListener('message', greeted);
  const watch = setInterval(() => {
    if (!(floating && 'closed' in floating && floating.closed)) return;
    floating = null;
    closed();
  }, LOOK_MS);
  return () => {
    window.removeEventListener('message', greeted);
    clearInterval(watch);
  };
}
