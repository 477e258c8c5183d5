import type { PageAnswers } from '../shared/bridge.ts';
import { asRecord, type Loose } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';

/** The workspace, as an agent reaches it. */
export type AgentWorkspace = {
  /** Nothing while nobody is signed in. */
  read(): Promise<unknown>;
  execute(order: Parameters<PageAnswers['agent-command']>[0]): Promise<unknown>;
};

/** The port through which AI agents on this computer act. Idle: it opens none. */
export class AgentControl {
  readonly #workspace: AgentWorkspace;

  constructor(workspace: AgentWorkspace) {
    this.#workspace = workspace;
  }

  status(): Loose {
    return { enabled: false, readOnly: true, scopes: [], log: [] };
  }

  async enable(_request: Loose): Promise<Loose> {
    const { owner } = asRecord(await this.#workspace.read());
    throw new Refusal(owner ? 'AI Agent Control is unavailable' : 'Open a signed-in Corvellan workspace first');
  }

  configuration(): unknown {
    throw new Refusal('Enable AI Agent Control first');
  }

  async stop(): Promise<Loose> {
    return this.status();
  }
}
