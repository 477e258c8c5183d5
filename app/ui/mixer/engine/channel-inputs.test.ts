/*
 * Recalls a scene with one quick and one slow device on a real router, with a bare object in place
 * of the mixer. The quick microphone is there long before the slow one, and the test checks that
 * neither is connected until the scene's mute is in the state.
 */
import { expect, test } from 'vitest';
import { openTestProduction } from '../../testing/production.ts';
import { defaultAudioChannel } from '../model/channel.ts';
import { defaultAudioMaster } from '../model/master.ts';
import { changeMixer } from '../operations/change-mixer.ts';
import { recallAudioScene } from './channel-inputs.ts';
import { MixerInputRouter } from './input-router.ts';
import type { Mixer } from './mixer.ts';
import type { MixerInput } from './mixer-input.ts';

test('a microphone that a scene mutes isn’t heard while the scene waits for another one', async () => {
  const { shell } = openTestProduction([]);
  const channels = [defaultAudioChannel(0), defaultAudioChannel(1)] as const;
  shell.run(changeMixer, { channels });
  const heard: string[] = [];
  const microphone = (name: string): MixerInput => ({
    // Both microphones note the mute of the first channel at the moment of their connection. For
    // the slow one, this tells whether the scene had been taken by then, not whether its own strip
    // is muted.
    connect: () => heard.push(`${name}, ${shell.state.mixer.channels[0]?.mute ? 'muted' : 'open'}`),
    disconnect: () => {},
    count: 2,
    alive: true,
    close: () => {},
  });
  let answer = (_: MixerInput) => {};
  const slow = new Promise<MixerInput>((resolve) => {
    answer = resolve;
  });
  const world = {
    openDevice: async (id: string) => (id === 'slow' ? slow : microphone(id)),
    mayOpen: () => true,
    changed: () => {},
  };
  const router = new MixerInputRouter({} as AudioContext, world);
  const strips = new Map(channels.map(({ id }) => [id, { patch: {} }]));
  const mixer = { graph: { router, strips }, reconcileMixerGraph: () => {} } as unknown as Mixer;
  const recalled = recallAudioScene(shell, mixer, {
    ...{ id: 'sermon', name: 'Sermon', createdAt: '', master: defaultAudioMaster },
    channels: [
      { ...channels[0], inputSource: 'device:lapel', mute: true },
      { ...channels[1], inputSource: 'device:slow' },
    ],
  });
  // Here the lapel is open and the slow device still pending: connecting now would add "lapel,
  // open".
  await expect.poll(() => router.get('device:lapel')).toBeDefined();
  answer(microphone('slow'));
  await recalled;
  expect(new Set(heard)).toEqual(new Set(['lapel, muted', 'slow, muted']));
});
