import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  AGENT_OFF,
  type AgentLogEntry,
  type AgentMcpConfiguration,
  type AgentPermissions,
  type AgentStatus,
} from '../shared/agent-control.ts';
import { isFlag, isListOf, isText } from '../shared/check.ts';
import { asRecord, type Loose } from '../shared/record.ts';
import { Refusal, refuseUnless } from '../shared/refusal.ts';
import { isRemoteScope } from '../shared/remote-command.ts';
import { AgentGrant, type AgentWorkspace } from './agent-grant.ts';
import { AgentPort } from './agent-port.ts';

const LOG_LENGTH = 12;
const CHANGED = 'Agent access changed; try again';

type AgentPaths = {
  /** Of the connection file. */
  readonly folder: string;
  /** What runs the script. */
  readonly runtime: string;
  readonly script: string;
};

/** Lets AI agents on this computer read and act, once the operator has allowed it. */
export class AgentControl {
  readonly #paths: AgentPaths;
  readonly #file: string;
  readonly #workspace: AgentWorkspace;
  #permissions: AgentPermissions = { scopes: ['queues'], readOnly: true };
  #log: readonly AgentLogEntry[] = [];
  #open: { readonly grant: AgentGrant; readonly port: AgentPort } | undefined;
  /** Counts the stops: an enabling that one has overtaken goes no further. */
  #revision = 0;

  constructor(paths: AgentPaths, workspace: AgentWorkspace) {
    this.#paths = paths;
    this.#file = join(paths.folder, 'connection.json');
    this.#workspace = workspace;
  }

  status(): AgentStatus {
    return { enabled: this.#open !== undefined, ...this.#permissions, log: this.#log };
  }

  async enable({ scopes, readOnly = true }: Loose): Promise<AgentStatus> {
    if (!isListOf(isRemoteScope)(scopes) || scopes.length === 0 || !isFlag(readOnly)) {
      throw new Refusal('Choose valid agent permissions');
    }
    this.stop();
    const revision = this.#revision;
    const { owner } = asRecord(await this.#workspace.read());
    if (!isText(owner) || owner === '') throw new Refusal('Open a signed-in Corvellan workspace first');
    refuseUnless(revision === this.#revision, CHANGED);

    this.#permissions = { scopes: [...new Set(scopes)], readOnly };
    const grant = new AgentGrant({ ...this.#permissions, owner }, this.#workspace, (entry) => {
      this.#log = [...this.#log, entry].slice(-LOG_LENGTH);
    });
    const port = new AgentPort((body) => grant.answer(body));
    const connection = await port.listen();
    try {
      refuseUnless(revision === this.#revision, CHANGED);
      mkdirSync(this.#paths.folder, { recursive: true, mode: 0o700 });
      // Only a file that is new gets the mode.
      writeFileSync(this.#file, JSON.stringify(connection), { mode: 0o600, flag: 'wx' });
    } catch (problem) {
      port.close();
      throw problem;
    }
    this.#open = { grant, port };
    return this.status();
  }

  configuration(): AgentMcpConfiguration {
    refuseUnless(this.#open !== undefined, AGENT_OFF);
    const { runtime, script } = this.#paths;
    return { mcpServers: { corvellan: { command: runtime, args: [script, '--connection', this.#file] } } };
  }

  /** Also removes a connection file that a crash has left. Never fails: whoever calls it is leaving. */
  stop(): AgentStatus {
    this.#revision += 1;
    this.#open?.grant.end();
    this.#open?.port.close();
    this.#open = undefined;
    try {
      rmSync(this.#file, { force: true });
    } catch (problem) {
      console.error(problem);
    }
    return this.status();
  }
}
