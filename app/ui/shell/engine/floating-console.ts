import type { Shell } from '../shell.ts';

/** The console once more, in a window that can go to another display. */
export function openFloatingConsole(shell: Shell): void {
  const features = 'width=1320,height=860,left=80,top=80,popup=yes';
  const opened = window.open(window.location.pathname, 'corvellan-floating-console', features);
  opened?.focus();
  shell.say(opened ? 'Console opened in a separate window' : 'Allow pop-ups to open the console in a separate window');
}
