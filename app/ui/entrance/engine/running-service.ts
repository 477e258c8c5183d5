import type { Shell } from '../../shell/shell.ts';
import { endsWithConsole } from '../model/ends-with-console.ts';

let production: Shell | undefined;

/** Lets the account's session, which stands before any production, know what it would end. */
export function tellOfService(shell: Shell): () => void {
  production = shell;
  return () => {
    if (production === shell) production = undefined;
  };
}

export const isServiceRunning = (): boolean => production !== undefined && endsWithConsole(production.state).length > 0;
