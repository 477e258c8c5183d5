import type { Shell } from '../shell.ts';

const NAME = 'corvellan-floating-console';
const LOOK_MS = 250;

/** Outlives the production, which ends here when that window takes control. */
let floating: Window | null = null;

export const isFloatingConsole = (): boolean => window.name === NAME;

/** The console once more, in a window that can go to another display. */
export function openFloatingConsole(shell: Shell): void {
  // Opening its own name would load this page again, in the middle of a service.
  if (isFloatingConsole()) {
    shell.say('This console is in a separate window already');
    return;
  }
  floating = window.open(window.location.pathname, NAME, 'width=1320,height=860,left=80,top=80,popup=yes');
  floating?.focus();
  shell.say(
    floating ? 'Console opened in a separate window' : 'Allow pop-ups to open the console in a separate window',
  );
}

/** No event tells a window that closes from one that loads again. Returns what ends the watch. */
export function whenFloatingConsoleCloses(closed: () => void): () => void {
  const watch = setInterval(() => {
    if (!floating?.closed) return;
    floating = null;
    closed();
  }, LOOK_MS);
  return () => clearInterval(watch);
}
