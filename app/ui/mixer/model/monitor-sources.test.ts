import { expect, test } from 'vitest';
import { defaultAudioChannel } from './channel.ts';
import { defaultMixerLayout } from './default-layout.ts';
import { monitorSources } from './monitor-sources.ts';

test('armed and monitored channels are heard: dry only tracks, at the level that their strip would give them', () => {
  const { routing } = defaultMixerLayout(() => 'id');
  const own = [{ pan: -1 }, { mute: true }, {}, { monitor: false }, { name: 'Bus' }, { armed: false }, {}];
  const channels = own.map((fields, index) => defaultAudioChannel(index, { monitor: true, ...fields }));
  const strips = new Map(
    channels
      .slice(0, -1)
      .map(({ id }, at) => [id, { trim: `trim ${at}`, monitor: `tap ${at}`, ...(at < 2 && { controlLevel: 0.4 }) }]),
  );
  expect(monitorSources(channels, strips, routing, true)).toEqual([
    { node: 'trim 0', level: 0.4, pan: -1 },
    { node: 'trim 1', level: 0, pan: 0 },
    { node: 'trim 2', level: 0.82, pan: 0 },
  ]);
  expect(monitorSources(channels, strips, routing, false)).toEqual([0, 1, 2, 4].map((at) => ({ node: `tap ${at}` })));
});
