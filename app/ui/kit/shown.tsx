import { Activity, type ReactNode, useState } from 'react';

/**
 * Out of sight a view keeps what was typed into it, but hears nothing and draws nothing. Before its first time it isn't
 * there at all: hidden, React would load and draw it ahead, and who shows lyrics would pay for the mixer and the stage.
 */
export function Shown({ when, children }: { readonly when: boolean; readonly children: ReactNode }) {
  const [wasShown, setShown] = useState(when);
  if (when && !wasShown) setShown(true);
  return wasShown && <Activity mode={when ? 'visible' : 'hidden'}>{children}</Activity>;
}
