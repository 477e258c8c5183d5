import { Refusal } from '../../../shared/refusal.ts';
import { listRemoteCommands, validateRemoteCommand } from '../../../shared/remote-command.ts';
import { validateRemoteState } from '../../../shared/remote-state.ts';
import type { Engines } from '../../shell/engines.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { remoteAreas } from './registry.ts';

/** Lets the host look and act for an agent. What was granted for this account ends with its production. */
export function answerAgents({ account }: Shell, { bridge }: Services, engines: Engines): () => void {
  if (!bridge) return () => {};
  const registry = engines.get(remoteAreas);
  const stopViews = bridge.answer('agent-view', () => {
    const state = registry.remoteStateSnapshot();
    validateRemoteState(state);
    return { owner: account.id, state, commands: listRemoteCommands() };
  });
  const stopCommands = bridge.answer('agent-command', async ({ scope, command, owner }) => {
    if (owner !== account.id) throw new Refusal('Workspace changed; reconnect the agent');
    if (validateRemoteCommand(command) !== scope) throw new Refusal('Command does not match the approved area');
    await registry.executeRemoteCommand(command);
  });
  return () => {
    stopViews();
    stopCommands();
    // A host that is gone has no agent left to shut out.
    bridge.agents({ op: 'disable' }).catch(() => {});
  };
}
