/*
 * Follows a background from its stored form to the layer beneath Program, and from there into a
 * cue. The first table covers the gaps that reading fills, the second which source wins when a
 * selection names several or lacks its own. The last test covers how a cue's own background layer
 * gives way to another.
 */
import { expect, test } from 'vitest';
import { applyBackgroundToCue, videoBackgroundLayer } from '../../library/model/live-background-layer.ts';
import { starterPsalm } from '../../queue/model/starter.ts';
import { defaultBackgroundRemoval } from '../../video/model/background-removal.ts';
import type { CompositeLayer } from './layer.ts';
import { defaultLiveBackground, type LiveBackgroundSelection } from './live-background.ts';
import { programBackgroundLayer, readLiveBackground } from './program-background.ts';
import { starterCompositeLayers } from './starter.ts';

const asset = { key: 'k', name: 'Dawn', url: '/dawn.mp4', contentType: 'video/mp4', size: 1, uploadedAt: '' };

// Each row holds a stored value and the part of the result that matters. Without a mode, the asset
// and the device are kept although the pattern is what gets shown.
test.each<[string, object, object]>([
  [
    'a preset that is gone',
    { presetId: 'gone', params: { speed: 2 } },
    { presetId: defaultLiveBackground.presetId, params: { speed: 2, color1: '#f6c85f' } },
  ],
  ['no mode', { asset, deviceId: 'cam' }, { mode: 'procedural', asset, deviceId: 'cam' }],
  ['no parameters', { presetId: 'space-galaxy-1' }, { params: { color1: '#70a7ff' } }],
])('a stored background with %s can be shown', (_, stored, read) => {
  expect(readLiveBackground(stored)).toMatchObject(read);
});

// A camera without a device falls back to the generated pattern. In the last row a leftover
// `deviceId` doesn't count, because `user-video` with an asset is decided first.
test.each<[Partial<LiveBackgroundSelection>, Partial<CompositeLayer>]>([
  [{ presetId: 'space-galaxy-1' }, { effect: 'Nebula', proceduralShaderStyle: 2 }],
  [
    { mode: 'camera', deviceId: 'cam' },
    { deviceId: 'cam', name: 'Camera Feed' },
  ],
  [{ mode: 'camera' }, { backgroundStyle: 'procedural' }],
  [
    { mode: 'user-video', asset, deviceId: 'cam' },
    { kind: 'background', importedSource: '/dawn.mp4' },
  ],
])('%o lies behind Program as %o', (part, layer) => {
  expect(programBackgroundLayer({ liveBackgroundSelection: { ...defaultLiveBackground, ...part } })).toMatchObject(
    layer,
  );
});

test("a background replaces the picture of a cue's own, or comes to lie beneath its layers", () => {
  // Gives the cue a composition of just this layer, so the result shows directly whether the layer
  // was replaced or joined by another.
  const applied = (layer: CompositeLayer, background = videoBackgroundLayer(asset)) =>
    applyBackgroundToCue(
      { ...starterPsalm, composition: { name: '', layers: [layer], duration: 12, loop: true } },
      background,
    ).composition?.layers;
  const camera = { ...starterCompositeLayers[0], deviceId: 'cam' };
  expect(applied(camera)).toMatchObject([{ id: camera.id, motion: camera.motion, importedSource: '/dawn.mp4' }]);
  // Needs its own line: `toMatchObject` ignores extra fields, so the match above would pass even
  // if the camera's id were still there beside the video.
  expect(applied(camera)?.[0]?.deviceId).toBeUndefined();
  const removal = { ...defaultBackgroundRemoval(), mode: 'chroma' } as const;
  const guest = { ...defaultLiveBackground, mode: 'guest', deviceId: 'guest:noah', removal } as const;
  expect(applied(camera, programBackgroundLayer({ liveBackgroundSelection: guest }))).toMatchObject([
    { id: camera.id, deviceId: 'guest:noah', captureRemoval: removal },
  ]);
  // A background layer that is switched off isn't replaced. It stays as it was, and the new one
  // comes before it with the composition's duration of 12.
  const hidden = { ...camera, enabled: false };
  expect(applied(hidden)).toMatchObject([{ id: 'remote-background-bible-1', duration: 12 }, hidden]);
});
