import { expect, onTestFinished, test } from 'vitest';
import { openService } from '../../../../helpers/service/testing/service.ts';
import { defaultProgramState } from '../../program/model/program-state.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import type { Lut3D } from '../../video/model/lut.ts';
import type { ProgramMessage } from '../model/program-message.ts';
import { followProgram, readOutputPageAddress } from './follow-program.ts';
import { OutputRelay } from './output-relay.ts';

const lutOf = (name: string, level: number): Lut3D => ({
  name,
  size: 65,
  values: Array(3 * 65 ** 3).fill(level),
  domainMin: [0, 0, 0],
  domainMax: [1, 1, 1],
  enabled: true,
  strength: 1,
});

const message = (title: string, lut: Lut3D) => ({
  code: '123456',
  relayId: 'relay-1',
  state: {
    output: {
      ...defaultProgramState,
      cue: { ...defaultProgramState.cue, title },
      masterEffects: { bypass: false, items: [], lut },
    },
    outputChannels: [],
    channelCues: {},
    stageDisplay: true,
  },
});

test('a receiver fetches a LUT once, and shows the next words under its last look meanwhile', async () => {
  const { browser } = await openService();
  const [console, receiver] = [browser(), browser()];
  await console.post('/api/accounts', {
    action: 'create',
    email: 'ruth@example.org',
    name: 'Ruth',
    password: 'Sunday-2026',
  });
  const posts: number[] = [];
  const tables: string[] = [];
  let network = Promise.resolve();
  const relay = new OutputRelay(async (url, init) => {
    if (typeof init?.body === 'string') posts.push(init.body.length);
    else await network.then(() => tables.push('sent'));
    return console.fetch(String(url), init);
  });
  onTestFinished(() => relay.close());
  let seen: ProgramMessage | undefined;
  const fetch: typeof globalThis.fetch = async (url, init) => {
    const reply = await receiver.fetch(String(url), init);
    if (reply.ok && String(url).includes('/tables/')) tables.push('fetched');
    return reply;
  };
  const address = readOutputPageAddress('?code=123456&relay=relay-1');
  onTestFinished(followProgram(address, { storage: createMemoryStore(), fetch }, (heard) => (seen = heard)));
  const shown = () => [seen?.cue.title, seen?.masterEffects.lut?.values[7]];

  const warm = lutOf('Warm', 0.123456);
  relay.send(message('Verse 1', warm));
  await expect.poll(shown).toEqual(['Verse 1', 0.123456]);
  relay.send(message('Verse 2', warm));
  await expect.poll(shown).toEqual(['Verse 2', 0.123456]);
  expect(tables).toEqual(['sent', 'fetched']);

  let arrive = () => {};
  network = new Promise((resolve) => {
    arrive = resolve;
  });
  relay.send(message('Chorus', lutOf('Cool', 0.5)));
  await expect.poll(shown).toEqual(['Chorus', 0.123456]);
  const name = /"sha256":"(\w+)"/.exec(
    await (await receiver.fetch('/api/output-relay?relay=relay-1&code=123456')).text(),
  )?.[1];
  const forged = await console.fetch(`/api/output-relay/tables/${name}?relay=relay-1&code=123456`, {
    method: 'POST',
    body: 'x',
  });
  expect(forged.status).toBe(400);
  arrive();
  await expect.poll(shown).toEqual(['Chorus', 0.5]);
  expect(Math.max(...posts)).toBeLessThan(10_000);
});
