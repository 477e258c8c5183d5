/*
 * Decides whether signing out needs a question first. It gathers what would end or be left
 * unattended from the state and from the open outputs, and asks only if there is something to say.
 */
import { isScreenKey } from '../../../shared/output-windows.ts';
import { endsWithConsole } from '../../entrance/model/ends-with-console.ts';
import { confirmStep } from '../../kit/index.ts';
import { OutputPages } from '../../outputs/engine/output-pages.ts';
import type { State } from '../../state.ts';

async function openOutputs(): Promise<readonly string[]> {
  const pages = new OutputPages();
  const open = await pages.open();
  pages.close();
  return [...open.keys()];
}

/** Signing out ends a service for everybody, and is two presses away: while one runs, the operator is asked. */
export async function maySignOut(state: State): Promise<boolean> {
  const outputs = await openOutputs();
  // All screens together make one entry, however many are open.
  const ending = [...endsWithConsole(state), ...(outputs.some(isScreenKey) ? ['the feeds of Screens'] : [])];
  const text = [
    ending.length > 0 && `This ends ${new Intl.ListFormat('en-GB').format(ending)}.`,
    !outputs.every(isScreenKey) &&
      'The outputs keep their picture, and nobody can change it until the next person signs in.',
  ].filter(Boolean);
  // With no outputs, every() is true and its sentence drops out. If nothing in the state ends
  // either, the list is empty and no dialog appears.
  if (text.length === 0) return true;
  return confirmStep({
    title: 'Sign out during the service?',
    text: text.join(' '),
    yes: 'Sign Out',
    tone: 'warn',
  });
}
