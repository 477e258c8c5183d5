import { isScreenKey } from '../../../shared/output-windows.ts';
import { endsWithConsole, endsWithWindow } from '../../entrance/model/ends-with-console.ts';
import { confirmStep } from '../../kit/index.ts';
import { OutputPages } from '../../outputs/engine/output-pages.ts';
import { openedProduction } from '../../shell/engine/production.ts';
import type { Services } from '../../shell/services.ts';
import type { State } from '../../state.ts';

async function openOutputs(): Promise<readonly string[]> {
  const pages = new OutputPages();
  const open = await pages.open();
  pages.close();
  return [...open.keys()];
}

const sentence = (ending: readonly string[]) => `This ends ${new Intl.ListFormat('en-GB').format(ending)}.`;

type Way = { readonly title: string; readonly yes: string; readonly until: string };

/** It ends a service for everybody, and is two presses away: while one runs, the operator is asked. */
async function mayEndConsole(state: State, { title, yes, until }: Way): Promise<boolean> {
  const outputs = await openOutputs();
  const ending = [...endsWithConsole(state), ...(outputs.some(isScreenKey) ? ['the feeds of Screens'] : [])];
  const text = [
    ending.length > 0 && sentence(ending),
    !outputs.every(isScreenKey) && `The outputs keep their picture, and nobody can change it until ${until}.`,
  ].filter(Boolean);
  return text.length === 0 || confirmStep({ title, text: text.join(' '), yes, tone: 'warn' });
}

export const maySignOut = (state: State): Promise<boolean> =>
  mayEndConsole(state, {
    title: 'Sign out during the service?',
    yes: 'Sign Out',
    until: 'the next person signs in',
  });

/** For the window of "Pop Out", when it is about to close: the main one then goes on with the service. */
async function mayClose(state: State): Promise<boolean> {
  const ending = endsWithWindow(state);
  if (ending.length === 0) return true;
  const text = `${sentence(ending)} All else goes on in the main window.`;
  return confirmStep({ title: 'Close this console during the service?', text, yes: 'Close', tone: 'warn' });
}

/** Answers the host until the returned function is called. */
export const askBeforeClosing = ({ bridge }: Pick<Services, 'bridge'>) =>
  bridge?.answer('may-close', async () => {
    const production = openedProduction.get();
    return !production || mayClose(production.shell.state);
  });

/**
 * Asks before a link such as "Open offline backgrounds" takes the console's place. Downloads and reloads pass. A plain
 * browser asks in its own words before its tab is closed. Ends with the returned function.
 */
export function askBeforeLeaving({ bridge }: Pick<Services, 'bridge'>): () => void {
  let isAgreed = false;
  let isGoingElsewhere = false;
  async function leave(address: string, state: State): Promise<void> {
    const way = { title: 'Leave the console during the service?', yes: 'Leave', until: 'you are back' };
    if (!(await mayEndConsole(state, way))) return;
    isAgreed = true;
    window.location.assign(address);
    isAgreed = false;
  }
  const hold = (event: NavigateEvent): void => {
    isGoingElsewhere = true;
    setTimeout(() => {
      isGoingElsewhere = false;
    });
    const production = openedProduction.get();
    // A link to the page that is open already replaces it.
    const isLink = ['push', 'replace'].includes(event.navigationType);
    const leaves = isLink && !event.destination.sameDocument && event.downloadRequest === null;
    // The desktop program lets no other site in here: there is nothing to ask.
    if (bridge && new URL(event.destination.url).origin !== window.location.origin) return;
    if (!leaves || isAgreed || !production) return;
    event.preventDefault();
    void leave(event.destination.url, production.shell.state);
  };
  // Not every browser tells where a page is going.
  const { navigation } = globalThis;
  navigation?.addEventListener('navigate', hold);
  const holdTab = (event: BeforeUnloadEvent): void => {
    const production = openedProduction.get();
    if (production && !isGoingElsewhere && endsWithConsole(production.shell.state).length > 0) event.preventDefault();
  };
  // Of the desktop program's windows the host asks.
  if (!bridge) window.addEventListener('beforeunload', holdTab);
  return () => {
    navigation?.removeEventListener('navigate', hold);
    window.removeEventListener('beforeunload', holdTab);
  };
}
