import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { openRemote } from '../../../helpers/service/testing/remote.ts';
import { asRecord } from '../../shared/record.ts';
import type { RemoteScope } from '../../shared/remote-command.ts';
import { validateRemoteState } from '../../shared/remote-state.ts';
import { changeMixer } from '../mixer/operations/change-mixer.ts';
import { programState } from '../program/model/derived.ts';
import { setLiveMode, updateLiveLayer } from '../program/operations/live-layers.ts';
import { activeCues, selectedCue } from '../queue/model/playlists.ts';
import { stepCue } from '../queue/operations/select-cue.ts';
import { RelayRefusal } from '../shell/engine/ask-relay.ts';
import { base64ToBytes, remoteControlRequest } from './engine/remote-control-request.ts';
import { openConsole } from './testing/console.ts';

const APPLIED = 'Applied on computer';

/** A phone, the real service, and a console that polls it whenever the phone looks or presses. */
async function open(...scopes: RemoteScope[]) {
  const { computer, credentials, pair } = await openRemote();
  const fetch: typeof globalThis.fetch = (path, init) => computer.fetch(String(path), init);
  const { shell, registry, run } = openConsole({ fetch });
  const phone = await pair(...scopes);

  async function poll(): Promise<void> {
    const state = registry.remoteStateSnapshot();
    const { commands } = await remoteControlRequest(fetch, { action: 'host-poll', ...credentials, state });
    for (const { id, command } of commands) {
      const message = await run(JSON.parse(command));
      await remoteControlRequest(fetch, { action: 'ack', ...credentials, id, ok: message === APPLIED, message });
    }
  }

  async function look() {
    await poll();
    const { state } = await phone.poll();
    validateRemoteState(state);
    return state;
  }

  /** The sentence that the phone shows afterwards. */
  async function press(command: object, id: string = randomUUID()): Promise<unknown> {
    const { error } = (await phone.send(command, id)).body;
    await poll();
    const results = [(await phone.poll()).results].flat().map(asRecord);
    return error ?? results.find((result) => result.id === id)?.message;
  }

  return { shell, fetch, credentials, look, press };
}

test('a phone finds a passage, steps it and takes it; until then Program stands', async () => {
  const { shell, look, press } = await open('queues');
  const onAir = programState(shell.state);
  expect(await press({ type: 'library.scripture', value: ' Acts 8:36 ' })).toBe(APPLIED);
  expect(shell.state.library).toMatchObject({ bibleReference: 'Acts 8:36', passage: { title: 'Acts 8:36' } });
  expect(await press({ type: 'library.verse', value: 1, expected: (await look()).queues?.selected })).toBe(APPLIED);
  expect(shell.state.activity.latest).toBe('Acts 8:38 loaded in Preview from Remote; Take separately');
  expect(await press({ type: 'library.scripture', value: 'John 99:1' })).not.toBe(APPLIED);
  expect(programState(shell.state)).toBe(onAir);

  expect(await press({ type: 'queue.take', id: (await look()).queues?.selected })).toBe(APPLIED);
  expect(programState(shell.state).cue.title).toBe('Acts 8:38');
  expect((await look()).queues?.programText).toMatch(/^Acts 8:38\nHe commanded the chariot/);
});

test('a phone that saw an older state is refused, and nothing changes', async () => {
  const { shell, look, press } = await open('queues');
  const id = (await look()).queues?.selected;
  shell.run(stepCue, 1);
  let before = shell.state;
  expect(await press({ type: 'queue.take', id })).toBe('Preview changed; select the cue again before taking it');
  expect(await press({ type: 'queue.next', expected: id })).toBe('Cue changed; refresh before advancing');
  expect(await press({ type: 'library.verse', value: 1, expected: id })).toBe('Preview changed; refresh the verse');
  expect(shell.state).toBe(before);

  shell.run(setLiveMode, 'layer');
  const { revision, items = [] } = (await look()).queues ?? {};
  shell.run(updateLiveLayer, items[0]?.id ?? '', { content: 'Not proofread' });
  before = shell.state;
  expect(await press({ type: 'layer.take', expected: revision })).toBe('Layer preview changed; review before Take');
  expect(shell.state).toBe(before);
  expect(await press({ type: 'layer.take', expected: (await look()).queues?.revision })).toBe(APPLIED);
  expect(shell.state.program.liveLayerProgramLayers[0]?.content).toBe('Not proofread');
});

test('a press that the network repeats moves one cue', async () => {
  const { shell, press } = await open('queues');
  for (const _ of [1, 2, 3]) expect(await press({ type: 'queue.next' }, 'same')).toBe(APPLIED);
  expect(selectedCue(shell.state.queue)).toBe(activeCues(shell.state.queue)[1]);
});

test('the phone of the sound desk neither sees nor darkens the screens', async () => {
  const { shell, look, press } = await open('audio', 'lighting');
  expect(Object.keys(await look())).toEqual(['audio']);
  for (const type of ['queue.blackout', 'stream.library']) {
    expect(await press({ type, value: true })).toBe('This phone is not approved for that area');
  }
  expect(shell.state.program.blackout).toBe(false);
  expect(await press({ type: 'light.blackout', value: true })).toBe('This area is unavailable on the computer');
  expect(await press({ type: 'audio.master', value: 0.5 })).toBe('Enable this area on the computer first');
  shell.run(changeMixer, { running: true });
  expect(await press({ type: 'audio.master', value: 0.5 })).toBe(APPLIED);
  expect((await look()).audio?.master).toBe(0.5);
});

test('the computer can tell a session that has ended from a request that failed', async () => {
  const { fetch, credentials } = await open();
  const close = (client = fetch) => remoteControlRequest(client, { action: 'close', ...credentials });
  await close();
  await expect(close()).rejects.toEqual(new RelayRefusal('Remote session ended. Enable Remote again.', true));
  const failure = close(async () => Response.json({}, { status: 502 }));
  await expect(failure).rejects.toMatchObject({ message: 'Remote request failed', ended: false });
});

test('bytes above 127 come out of Base64 as they went in', () =>
  expect([...base64ToBytes('AP8Q')]).toEqual([0, 255, 16]));
