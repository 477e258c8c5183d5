import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { expect, onTestFinished, test, vi } from 'vitest';
import { askHost } from '../../helpers/agent/host.ts';
import { listRemoteCommands } from '../shared/remote-command.ts';
import { AgentControl } from './agent-control.ts';

const next = { op: 'command', scope: 'queues', command: { type: 'queue.next' }, requestId: 'a'.repeat(20) };

async function open(readOnly = false) {
  const folder = mkdtempSync(join(tmpdir(), 'agents-'));
  const file = join(folder, 'connection.json');
  writeFileSync(file, 'left by a crash', { mode: 0o644 });
  const view = { owner: 'ruth', state: { queues: { name: 'Live' }, audio: {} }, commands: listRemoteCommands() };
  const workspace = { read: vi.fn(async (): Promise<unknown> => view), execute: vi.fn(async () => {}) };
  const control = new AgentControl({ folder, runtime: 'node', script: 'script' }, workspace);
  const enable = () => control.enable({ scopes: ['queues', 'queues'], readOnly });
  await enable();
  onTestFinished(() => {
    control.stop();
    rmSync(folder, { recursive: true });
  });
  const connection = () => JSON.parse(readFileSync(file, 'utf8'));

  /** With headers that `fetch` would not send. */
  function post(headers: object, body = '{"op":"read"}') {
    const { url, token } = connection();
    const all = { authorization: `Bearer ${token}`, 'content-type': 'application/json', ...headers };
    return new Promise((resolve, reject) =>
      request(url, { method: 'POST', headers: all }, async (reply) => resolve([reply.statusCode, await json(reply)]))
        .on('error', reject)
        .end(body),
    );
  }
  return { control, enable, view, workspace, file, connection, post, ask: (body: object) => askHost(file, body) };
}

test('an agent reads only what was granted, and acts only if allowed', async () => {
  const { ask, file } = await open(true);
  expect(statSync(file).mode & 0o777).toBe(0o600);
  const { commands, ...rest } = await ask({ op: 'read' });
  expect(commands).toHaveLength(38);
  expect(rest).toEqual({ state: { queues: { name: 'Live' } }, permissions: { scopes: ['queues'], readOnly: true } });
  await expect(ask(next)).rejects.toThrow('Agent access is read-only');
});

test.each([
  [{ origin: 'https://example.org' }, undefined, 403, 'Agent access denied'],
  [{ host: 'localhost' }, undefined, 403, 'Agent access denied'],
  [{ authorization: `Bearer ${'0'.repeat(64)}` }, undefined, 401, 'Reconnect AI Agent Control in Corvellan'],
  [{ 'content-type': 'application/json; charset=utf-8' }, undefined, 415, 'JSON required'],
  [{}, ' '.repeat(16_385), 413, 'Request too large'],
  [{}, ' '.repeat(16_384), 400, 'Invalid agent request'],
  [{}, JSON.stringify({ ...next, scope: 'audio' }), 400, 'Invalid command or permission'],
  [{}, JSON.stringify({ ...next, requestId: 'a'.repeat(19) }), 400, 'Invalid command or permission'],
])('the port refuses case %#', async (headers, body, status, error) => {
  const { post, workspace } = await open();
  expect(await post(headers, body)).toEqual([status, { error }]);
  expect(workspace.execute).not.toHaveBeenCalled();
});

test('a repeated request acts once, also when it was slower than its answer', async () => {
  const { ask, workspace, control } = await open();
  let finish = () => {};
  const started = new Promise<void>((start) =>
    workspace.execute.mockImplementationOnce(() => {
      start();
      return new Promise((resolve) => (finish = resolve));
    }),
  );
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const first = expect(ask(next)).rejects.toThrow('Action timed out');
  await started;
  vi.advanceTimersByTime(15_000);
  vi.useRealTimers();
  await first;
  await expect(ask({ ...next, requestId: 'b'.repeat(20) })).rejects.toThrow('Another agent action is running');
  finish();
  expect(await ask(next)).toEqual({ applied: true, requestId: next.requestId });
  await expect(ask({ ...next, command: { type: 'queue.previous' } })).rejects.toThrow('Request ID already used');
  expect(workspace.execute).toHaveBeenCalledOnce();
  expect(control.status().log).toMatchObject([{ scope: 'queues', action: 'queue.next' }]);
});

test('another account, a stop and a new grant shut out what came before', async () => {
  const { ask, control, enable, view, workspace, file, connection, post } = await open();
  workspace.read.mockResolvedValueOnce({ ...view, owner: 'noah' });
  await expect(ask(next)).rejects.toThrow('Agent access changed; reconnect in Corvellan');

  const old = connection();
  const stopMeanwhile = async () => control.stop() && view;
  workspace.read.mockImplementationOnce(stopMeanwhile);
  await expect(ask(next)).rejects.toThrow();
  expect(workspace.execute).not.toHaveBeenCalled();
  await expect(ask(next)).rejects.toThrow('Enable AI Agent Control first');

  workspace.read.mockImplementationOnce(stopMeanwhile);
  await expect(enable()).rejects.toThrow('Agent access changed; try again');
  expect([existsSync(file), control.status().enabled]).toEqual([false, false]);
  await enable();
  expect(await post({ authorization: `Bearer ${old.token}` })).toContain(401);
});
