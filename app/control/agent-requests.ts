/*
 * Turns bridge requests into calls on the agent control, and gives that control a way to read and
 * act through a console page. The handler keeps one flag between calls: while an `enable` is
 * pending, a second one is refused, and the other operations go through regardless.
 */
import type { Handler } from '../bridge/bridge-server.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import type { ConsolePage } from '../windows/console-page.ts';
import type { AgentControl } from './agent-control.ts';
import type { AgentWorkspace } from './agent-grant.ts';

export function agentRequests(agents: AgentControl): Handler {
  let isEnabling = false;
  return async (request) => {
    const fields = asRecord(request);
    if (fields.op === 'status') return agents.status();
    if (fields.op === 'configuration') return agents.configuration();
    if (fields.op === 'disable') return agents.stop();
    if (fields.op !== 'enable') throw new Refusal('Invalid agent action');
    if (isEnabling) throw new Refusal('Agent setup is busy');
    // Set before the first await, so no other request can slip in between the check and the mark.
    isEnabling = true;
    try {
      return await agents.enable(fields);
    } finally {
      isEnabling = false;
    }
  };
}

export function agentWorkspace(page: ConsolePage): AgentWorkspace {
  return {
    read: () => page.ask('agent-view'),
    async execute(order) {
      const answer = await page.hear('agent-command', order);
      if (!answer) throw new Refusal('Open a signed-in workspace first');
      return answer.value;
    },
  };
}
