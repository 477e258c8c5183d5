import type { KeyboardEvent } from 'react';
import { latinKey } from '../../shell/model/key-name.ts';

/** By `s`, `space`, `ctrl+z`, `ctrl+alt+s`. `false`: the key is ours, but there is nothing to do now. */
export type KeyTable = Readonly<Record<string, false | undefined | (() => unknown)>>;

/** Cmd counts as Ctrl. Shift is for the action to ask for. */
function nameOf(press: KeyboardEvent): string {
  const key = press.code === 'Space' ? 'space' : latinKey(press).toLowerCase();
  return `${press.ctrlKey || press.metaKey ? 'ctrl+' : ''}${press.altKey ? 'alt+' : ''}${key}`;
}

/**
 * A key of the table goes no further, even when it is held or can do nothing: Space, S and C would reach Program, and
 * Ctrl+Z the mixer.
 */
export function takeKey(press: KeyboardEvent, table: KeyTable): void {
  const name = nameOf(press);
  if (!Object.hasOwn(table, name)) return;
  press.preventDefault();
  press.stopPropagation();
  const action = table[name];
  if (action && !press.repeat) action();
}
