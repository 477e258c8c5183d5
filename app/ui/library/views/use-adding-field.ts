import { useEffect, useRef, useState } from 'react';
import { useShell } from '../../shell/views/use-shell.ts';
import { onEnter } from './on-enter.ts';

/**
 * For a field whose Enter adds what it names. Its text is selected then, so that the next title takes its place, and
 * one more Enter, which was meant for TAKE, doesn't add the same again. `add` tells whether something was added; of
 * another `version` it adds it anew.
 */
export function useAddingField(add: () => boolean | Promise<boolean>, version = '') {
  const shell = useShell();
  const field = useRef<HTMLInputElement>(null);
  const [added, setAdded] = useState<string>();
  const isAdded = added === version;
  /** What the field named at the last Enter, until somebody writes on. */
  const asked = useRef<{ readonly version: string }>(undefined);
  useEffect(() => {
    // Whoever went on meanwhile keeps the caret.
    if (isAdded && field.current?.matches(':focus')) field.current.select();
  }, [isAdded]);

  async function addOnce(): Promise<void> {
    const mine = { version };
    asked.current = mine;
    let hasCome = false;
    try {
      hasCome = await add();
    } finally {
      if (asked.current === mine) {
        if (!hasCome) asked.current = undefined;
        setAdded(hasCome ? version : undefined);
      }
    }
  }

  return {
    ref: field,
    onInput: () => {
      asked.current = undefined;
      setAdded(undefined);
    },
    onKeyDown: onEnter(async () => {
      if (isAdded) shell.say('Already in the playlist. Esc leaves the field; then Enter takes');
      // A passage takes its time to be looked up, and a hurried hand presses again.
      else if (asked.current?.version !== version) await addOnce();
    }),
  };
}
