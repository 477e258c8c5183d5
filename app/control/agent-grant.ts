import {
  AGENT_TIMED_OUT,
  type AgentCommandResult,
  type AgentLogEntry,
  type AgentPermissions,
} from '../shared/agent-control.ts';
import type { PageAnswers } from '../shared/bridge.ts';
import { isOneOf, isTextLike } from '../shared/check.ts';
import { asRecord, isRecord, type Loose } from '../shared/record.ts';
import { Refusal, refuseUnless } from '../shared/refusal.ts';
import type { RemoteScope } from '../shared/remote-command.ts';
import { within } from '../shared/waiting.ts';
import { failureText } from './agent-port.ts';

/** The workspace, as an agent reaches it. */
export type AgentWorkspace = {
  /** Nothing while nobody is signed in. */
  read(): Promise<unknown>;
  execute(order: Parameters<PageAnswers['agent-command']>[0]): Promise<unknown>;
};

const READ_MS = 5000;
const COMMAND_MS = 15_000;
const MOST_RECEIPTS = 128;

const isRequestId = isTextLike(/^[A-Za-z0-9-]{20,80}$/);

type AgentReceipt = { readonly fingerprint: string; readonly result: Promise<AgentCommandResult> };

type Terms = AgentPermissions & { readonly owner: string };

async function bounded<T>(ms: number, work: Promise<T>): Promise<T> {
  const done = await within(
    ms,
    work.then((value) => ({ value })),
  );
  if (!done) throw new Refusal(AGENT_TIMED_OUT, 'agent-timed-out');
  return done.value;
}

function parsed(body: string): Loose {
  try {
    return asRecord(JSON.parse(body));
  } catch {
    return {};
  }
}

/** What one account has allowed agents, from "Enable" to its end. It never changes: other permissions are a new one. */
export class AgentGrant {
  readonly #terms: Terms;
  readonly #workspace: AgentWorkspace;
  readonly #note: (entry: AgentLogEntry) => void;
  readonly #receipts = new Map<string, AgentReceipt>();
  #isBusy = false;
  #hasEnded = false;

  constructor(terms: Terms, workspace: AgentWorkspace, note: (entry: AgentLogEntry) => void) {
    this.#terms = terms;
    this.#workspace = workspace;
    this.#note = note;
  }

  /** Requests that are under way go no further. */
  end(): void {
    this.#hasEnded = true;
  }

  async answer(body: string): Promise<unknown> {
    const request = parsed(body);
    refuseUnless(request.op === 'read' || request.op === 'command', 'Invalid agent request');
    const view = asRecord(await bounded(READ_MS, this.#workspace.read()));
    refuseUnless(!this.#hasEnded && view.owner === this.#terms.owner, 'Agent access changed; reconnect in Corvellan');
    return request.op === 'read' ? this.#granted(view) : bounded(COMMAND_MS, this.#receipt(request).result);
  }

  #granted({ state, commands }: Loose) {
    const { scopes, readOnly } = this.#terms;
    const isGranted = isOneOf(scopes);
    return {
      state: Object.fromEntries(Object.entries(asRecord(state)).filter(([scope]) => isGranted(scope))),
      commands: [commands].flat().filter((command) => isGranted(asRecord(command).scope)),
      permissions: { scopes, readOnly },
    };
  }

  /** A request that comes again gets the receipt of its first time. */
  #receipt({ scope, command, requestId }: Loose): AgentReceipt {
    refuseUnless(!this.#terms.readOnly, 'Agent access is read-only; allow changes in Corvellan first');
    if (!isOneOf(this.#terms.scopes)(scope) || !isRecord(command) || !isRequestId(requestId)) {
      throw new Refusal('Invalid command or permission');
    }
    const fingerprint = JSON.stringify({ scope, command });
    const known = this.#receipts.get(requestId);
    if (known?.fingerprint === fingerprint) return known;
    refuseUnless(!known, 'Request ID already used for a different action');
    refuseUnless(!this.#isBusy, 'Another agent action is running; inspect state before retrying');
    // Since none runs, all of them are finished.
    const [oldest = ''] = this.#receipts.keys();
    if (this.#receipts.size >= MOST_RECEIPTS) this.#receipts.delete(oldest);
    const receipt = { fingerprint, result: this.#run(scope, command, requestId) };
    this.#receipts.set(requestId, receipt);
    return receipt;
  }

  async #run(scope: RemoteScope, command: Loose, requestId: string): Promise<AgentCommandResult> {
    this.#isBusy = true;
    try {
      await this.#workspace.execute({ scope, command, owner: this.#terms.owner });
      return { applied: true, requestId };
    } catch (problem) {
      return { applied: false, error: failureText(problem, 'Action failed'), requestId };
    } finally {
      this.#isBusy = false;
      const action = typeof command.type === 'string' ? command.type.slice(0, 80) : '';
      this.#note({ time: new Date().toISOString(), scope, action });
    }
  }
}
