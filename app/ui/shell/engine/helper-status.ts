import type { DesktopBridge, HelperStatus, HelperTrouble } from '../../../shared/bridge.ts';
import type { Engines } from '../engines.ts';
import type { Trouble } from '../model/trouble.ts';
import { Signal } from '../signal.ts';
import { troubles } from './troubles.ts';

const ASK_MS = 3_000;

/** The programs beside this one, as the host saw them last. Also the pages without a production show it. */
export const helperStatus = new Signal<HelperStatus | undefined>(undefined);

/** Ends with the returned function. */
export function askForHelpers(bridge: DesktopBridge): () => void {
  // While the host starts again nobody answers; what it said last stands until then.
  const ask = () =>
    void bridge.status().then(
      (status) => helperStatus.set(status),
      () => {},
    );
  ask();
  const timer = setInterval(ask, ASK_MS);
  return () => clearInterval(timer);
}

const helpers: readonly (Pick<Trouble, 'place'> & { readonly key: keyof HelperStatus; readonly name: string })[] = [
  { key: 'encoder', name: 'The stream encoder', place: { workspace: 'streaming', panel: 'streaming-control' } },
  { key: 'lighting', name: 'The lighting companion', place: { workspace: 'lighting' } },
  { key: 'service', name: 'The account service' },
];

const words: Readonly<Record<HelperTrouble, string>> = {
  restarting: 'is starting again',
  silent: 'does not answer',
  down: 'can’t be started: see Maintenance, Open diagnostics folder',
  'no-port': 'can’t start: other programs hold all its ports. Is Corvellan open for another user?',
};

export function tellOfHelpers(engines: Engines): () => void {
  const tell = () => {
    const status = helperStatus.get();
    engines.get(troubles).tell(
      'helpers',
      helpers.flatMap(({ key, name, place }) => {
        const trouble = status?.[key].trouble;
        const tone = trouble === 'restarting' ? 'warn' : 'error';
        return trouble ? [{ sentence: `${name} ${words[trouble]}`, tone, place }] : [];
      }),
    );
  };
  tell();
  return helperStatus.subscribe(tell);
}
