import { troubles } from '../../shell/engine/troubles.ts';
import type { Engines } from '../../shell/engines.ts';
import type { Trouble } from '../../shell/model/trouble.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { lightingConsole } from './lighting-console.ts';

const damaged: readonly Trouble[] = [
  {
    sentence: 'The lighting show can’t be read: no project can be saved or opened until it is recovered',
    tone: 'error',
    place: { workspace: 'lighting' },
  },
];

/** Whoever saves a project stands in another workspace. Ends with the returned function. */
export function tellOfDamagedShow(_shell: Shell, _services: Services, engines: Engines): () => void {
  const { state } = engines.get(lightingConsole);
  const follow = () => engines.get(troubles).tell('lighting-show', state.get().recoveryNeeded ? damaged : []);
  follow();
  return state.subscribe(follow);
}
