import { expect, test } from 'vitest';
import { defaultAudioChannel } from './channel.ts';
import type { ChannelRoute } from './routing.ts';
import { returnLevels } from './signal-flow.ts';
import { keptRouting, readStoredRouting } from './stored-routing.ts';

test('who was heard through a bus that an earlier version had made a track is heard as then; “Master” off stays off', () => {
  const route = (fields: Partial<ChannelRoute>): ChannelRoute => ({ bus: 'master', group: '', sends: {}, ...fields });
  const half = { level: 0.5, pre: false };
  const channels = {
    singer: route({ masterEnabled: false }),
    click: route({ masterEnabled: false }),
    choir: route({ role: 'track', receives: { singer: half, pastor: half } }),
  };
  const routing = { buses: [], groups: [], channels };
  const strips = ['singer', 'click', 'pastor', 'choir'].map((id) => defaultAudioChannel(0, { id, fader: 1 }));
  const heard = (stored: object) => {
    const levels = returnLevels('', strips, readStoredRouting({ version: 1, ...stored }) ?? routing);
    return ['singer', 'click', 'pastor'].map((id) => levels.get(id));
  };
  expect(heard({ routing })).toEqual([0.5, 0, 1.5]);
  expect(heard(keptRouting(routing))).toEqual([0, 0, 1]);
});
