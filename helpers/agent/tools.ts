import { randomUUID } from 'node:crypto';
import { fromJsonSchema, McpServer } from '@modelcontextprotocol/server';
import { settings } from '../../app/settings.ts';
import { asRecord, type Loose } from '../../app/shared/record.ts';
import { Refusal, refusalCodeOf, refuseUnless } from '../../app/shared/refusal.ts';
import { describeRemoteCommands, remoteScopes, validateRemoteCommand } from '../../app/shared/remote-command.ts';

type Ask = (request: object) => Promise<Loose>;

const instructions = `Corvellan runs a live service: what is on Program stands before an audience now, and Preview is what \
comes next. Call list_commands once, and read_workspace before each action: commands name items by the ids found there.`;

const text = (words: string) => [{ type: 'text' as const, text: words }];

/** A refusal is for the agent to read, not a fault of the protocol. */
const tool =
  <Input>(work: (input: Input) => Promise<unknown>) =>
  (input: Input) =>
    work(input).then(
      (reply) => ({ content: text(JSON.stringify(reply)) }),
      (problem: Error) => ({ content: text(problem.message), isError: true }),
    );

async function readWorkspace(ask: Ask, scope?: string) {
  const { state, permissions } = await ask({ op: 'read' });
  if (scope === undefined) return { state, permissions };
  refuseUnless([asRecord(permissions).scopes].flat().includes(scope), 'Invalid command or permission');
  return { state: { [scope]: asRecord(state)[scope] }, permissions };
}

async function listCommands(ask: Ask) {
  const { commands, permissions } = await ask({ op: 'read' });
  const granted = [commands].flat().map((command) => asRecord(command).type);
  return { commands: describeRemoteCommands().filter(({ type }) => granted.includes(type)), permissions };
}

async function runCommand(ask: Ask, { requestId = randomUUID(), type, id, value, expected }: Loose) {
  // In one order, however the agent wrote them: the host knows a repeated request by its text.
  const command = { type, id, value, expected };
  return ask({ op: 'command', scope: validateRemoteCommand(command), command, requestId }).catch((problem: Error) => {
    if (refusalCodeOf(problem) !== 'agent-timed-out') throw problem;
    throw new Refusal(`${problem.message} To learn its result, send the same command with requestId "${requestId}".`);
  });
}

export function agentServer(ask: Ask): McpServer {
  const server = new McpServer({ name: 'corvellan', version: settings.version }, { instructions });
  server.registerTool(
    'read_workspace',
    {
      description:
        'What the granted areas show now. In `queues`, `selected` is the id in Preview and `program` the id on ' +
        'Program; `items` lists the cues or layers. An area with `enabled` false takes no commands.',
      inputSchema: fromJsonSchema<{ scope?: string }>({
        type: 'object',
        properties: { scope: { type: 'string', enum: [...remoteScopes], description: 'Only this area.' } },
      }),
      annotations: { readOnlyHint: true },
    },
    tool(({ scope }: { scope?: string }) => readWorkspace(ask, scope)),
  );
  server.registerTool(
    'list_commands',
    {
      description: 'The commands of the granted areas: what each does, and what its fields take.',
      annotations: { readOnlyHint: true },
    },
    tool(() => listCommands(ask)),
  );
  server.registerTool(
    'run_command',
    {
      description: 'Runs one command of list_commands. It may change at once what the audience sees and hears.',
      inputSchema: fromJsonSchema<Loose>({
        type: 'object',
        properties: {
          type: { type: 'string' },
          id: { type: 'string', description: 'The item that it applies to.' },
          value: { anyOf: [{ type: 'number' }, { type: 'boolean' }, { type: 'string' }] },
          expected: { type: 'string', description: 'What you last read: it is refused if that has changed.' },
          requestId: {
            type: 'string',
            description: 'Only to repeat a request whose result is unknown: under the same id it acts once.',
          },
        },
        required: ['type'],
      }),
    },
    tool((input: Loose) => runCommand(ask, input)),
  );
  return server;
}
