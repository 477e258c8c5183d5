import { closeSync, openSync, readSync } from 'node:fs';

/** The program to start, and its arguments. */
export type Command = readonly [program: string, args: readonly string[]];

/**
 * How to start a helper. Ours are scripts, run by the Node that runs the host: Windows would take one whose name ends in
 * `.exe` for a program. The one of a sound driver is a program.
 */
export function helperCommand(file: string, args: readonly string[]): Command {
  return file.endsWith('.js') || isForNode(file) ? [process.execPath, [file, ...args]] : [file, args];
}

function isForNode(file: string): boolean {
  const beginning = Buffer.alloc(32);
  try {
    const descriptor = openSync(file, 'r');
    readSync(descriptor, beginning);
    closeSync(descriptor);
  } catch {
    // Starting it tells why.
  }
  return /^#!.*\bnode\n/.test(beginning.toString('latin1'));
}
