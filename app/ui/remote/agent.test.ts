import { expect, test } from 'vitest';
import { openAnswerDoor } from '../../bridge/page-side/answer-door.ts';
import { ANSWER_DOOR, type DesktopBridge, type ModuleRequest } from '../../shared/bridge.ts';
import { openConsole } from './testing/console.ts';

test('an agent acts for one account, in the scope that it names, until that account signs out', async () => {
  const requests: ModuleRequest[] = [];
  const agents = async (request: ModuleRequest): Promise<unknown> => requests.push(request);
  const { shell, close } = openConsole({ bridge: { answer: openAnswerDoor('secret'), agents } as DesktopBridge });
  const ask = (name: string, value?: object) => Reflect.get(window, ANSWER_DOOR)('secret', name, value);
  const owner = shell.account.id;
  expect((await ask('agent-view')).value).toMatchObject({
    owner,
    state: { queues: { uploadsEnabled: true }, audio: { enabled: false }, streaming: { enabled: true } },
    commands: { length: 62 },
  });

  const order = { owner, scope: 'queues', command: { type: 'queue.blackout', value: true } };
  await expect(ask('agent-command', { ...order, owner: 'other' })).rejects.toThrow('Workspace changed');
  await expect(ask('agent-command', { ...order, scope: 'audio' })).rejects.toThrow('does not match the approved area');
  expect(shell.state.program.blackout).toBe(false);
  await ask('agent-command', order);
  expect(shell.state.program.blackout).toBe(true);

  close();
  expect([await ask('agent-view'), await ask('agent-command', order)]).toEqual([undefined, undefined]);
  expect(requests).toEqual([{ op: 'disable' }]);
});
