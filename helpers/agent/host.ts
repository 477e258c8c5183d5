import { readFile } from 'node:fs/promises';
import { AGENT_OFF, AGENT_TIMED_OUT, type AgentConnectionFile } from '../../app/shared/agent-control.ts';
import { isRecordOf, isText, isTextLike } from '../../app/shared/check.ts';
import { asRecord, type Loose } from '../../app/shared/record.ts';
import { Refusal, refusalCodeIn } from '../../app/shared/refusal.ts';

/** Longer than the host takes to give up on the page and on the command. */
const PATIENCE_MS = 25_000;

const isConnection = isRecordOf<AgentConnectionFile>({
  url: isTextLike(/^http:\/\/127\.0\.0\.1:\d+\/agent$/),
  token: isText,
});

/** Fails with the host's own sentence. The file is read each time: every enabling has another port and token. */
export async function askHost(connectionFile: string, request: object): Promise<Loose> {
  const connection: unknown = await readFile(connectionFile, 'utf8')
    .then(JSON.parse)
    .catch(() => undefined);
  if (!isConnection(connection)) throw new Refusal(AGENT_OFF);
  const response = await fetch(connection.url, {
    method: 'POST',
    headers: { authorization: `Bearer ${connection.token}`, 'content-type': 'application/json' },
    body: JSON.stringify(request),
    signal: AbortSignal.timeout(PATIENCE_MS),
  }).catch(({ cause }: Error) => {
    // Unless nobody listens, the request may have arrived.
    if (asRecord(cause).code === 'ECONNREFUSED') throw new Refusal(AGENT_OFF);
    throw new Refusal(AGENT_TIMED_OUT, 'agent-timed-out');
  });
  const reply = asRecord(await response.json());
  if (!response.ok || reply.applied === false) throw new Refusal(String(reply.error), refusalCodeIn(reply.code));
  return reply;
}
