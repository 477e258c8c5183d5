import { useEffect, useRef, useState } from 'react';
import { useShell } from '../../shell/views/use-shell.ts';
import { onEnter } from './on-enter.ts';

/**
 * For a field whose Enter adds what it names. Its text is selected then, so that the next title takes its place, and
 * one more Enter, which was meant for TAKE, doesn't add the same again. `add` tells whether something was added.
 */
export function useAddingField(add: () => boolean | Promise<boolean>) {
  const shell = useShell();
  const field = useRef<HTMLInputElement>(null);
  const [isAdded, setIsAdded] = useState(false);
  /** What the field named at the last Enter, until somebody writes on. */
  const asked = useRef<object>(undefined);
  useEffect(() => {
    // Whoever went on meanwhile keeps the caret.
    if (isAdded && field.current?.matches(':focus')) field.current.select();
  }, [isAdded]);

  async function addOnce(): Promise<void> {
    const mine = {};
    asked.current = mine;
    let added = false;
    try {
      added = await add();
    } finally {
      if (asked.current === mine) {
        if (!added) asked.current = undefined;
        setIsAdded(added);
      }
    }
  }

  return {
    ref: field,
    onInput: () => {
      asked.current = undefined;
      setIsAdded(false);
    },
    onKeyDown: onEnter(async () => {
      if (isAdded) shell.say('Already in the playlist. Esc leaves the field; then Enter takes');
      // A passage takes its time to be looked up, and a hurried hand presses again.
      else if (!asked.current) await addOnce();
    }),
  };
}
