import { Refusal } from '../../../shared/refusal.ts';
import { assertRemoteCommand, type RemoteScope, remoteScopes, scopeOf } from '../../../shared/remote-command.ts';
import type { RemoteStateSnapshot } from '../../../shared/remote-state.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Engines } from '../../shell/engines.ts';
import type { RemoteArea } from '../../shell/model/remote-area.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';

/** The one door of phones and agents. Whether the sender was granted a command's scope is for the caller to know. */
export class RemoteAreaRegistry {
  readonly #areas = new Map<RemoteScope, RemoteArea>();

  /** Takes the place of any other. The returned function removes this one only. */
  registerRemoteArea(scope: RemoteScope, area: RemoteArea): () => void {
    this.#areas.set(scope, area);
    return () => {
      if (this.#areas.get(scope) === area) this.#areas.delete(scope);
    };
  }

  remoteStateSnapshot(): RemoteStateSnapshot {
    return Object.fromEntries([...this.#areas].map(([scope, area]) => [scope, area.view()]));
  }

  /** Whatever goes wrong, it fails with a `Refusal`. */
  async executeRemoteCommand(command: unknown): Promise<void> {
    try {
      assertRemoteCommand(command);
      const area = this.#areas.get(scopeOf(command));
      if (!area) throw new Refusal('This area is unavailable on the computer');
      if (area.view().enabled === false) throw new Refusal('Enable this area on the computer first');
      await area.execute(command);
    } catch (problem) {
      throw new Refusal(sentenceOf(problem, 'Action failed'));
    }
  }

  close(): void {
    this.#areas.clear();
  }
}

export const remoteAreas = () => new RemoteAreaRegistry();

/** Registers what the console's areas offer under `remote`. */
export function publishRemoteAreas(shell: Shell, services: Services, engines: Engines): () => void {
  const registry = engines.get(remoteAreas);
  const removers = engines.areas.flatMap(({ remote }) =>
    remoteScopes.flatMap((scope) => {
      const area = remote?.[scope]?.(shell, services, engines);
      return area ? registry.registerRemoteArea(scope, area) : [];
    }),
  );
  return () => {
    for (const remove of removers) remove();
  };
}
