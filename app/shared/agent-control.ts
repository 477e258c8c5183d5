import type { RemoteScope } from './remote-command.ts';

export type AgentPermissions = { readonly scopes: readonly RemoteScope[]; readonly readOnly: boolean };

/** `time`: ISO 8601. `action`: the command's type. */
export type AgentLogEntry = { readonly time: string; readonly scope: RemoteScope; readonly action: string };

export type AgentStatus = AgentPermissions & { readonly enabled: boolean; readonly log: readonly AgentLogEntry[] };

/** What somebody pastes into the settings of their agent. */
export type AgentMcpConfiguration = {
  readonly mcpServers: { readonly corvellan: { readonly command: string; readonly args: readonly string[] } };
};

/** How the script finds the host. It exists only while control is on. */
export type AgentConnectionFile = { readonly url: string; readonly token: string };

export type AgentCommandResult = { readonly requestId: string } & (
  | { readonly applied: true }
  | { readonly applied: false; readonly error: string }
);

export const AGENT_OFF = 'Enable AI Agent Control first';
/** The action goes on: asking again with the same request id brings its result. */
export const AGENT_TIMED_OUT = 'Action timed out; inspect Corvellan before retrying.';
