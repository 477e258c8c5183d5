import { expect, test, vi } from 'vitest';
import { openTestShell } from '../../testing/shell.ts';
import { layerOfKind } from '../model/new-layer.ts';
import { setLiveMode, updateLiveLayer } from '../operations/live-layers.ts';
import { VideoDevices } from './video-devices.ts';

const pulpit = { kind: 'videoinput', deviceId: 'pulpit', label: 'Pulpit' };
const hall = { kind: 'videoinput', deviceId: 'hall', label: 'Hall' };
const microphone = { kind: 'audioinput', deviceId: 'mic', label: 'Mic' };

function open(plugged: (typeof pulpit)[], refusal?: string) {
  const { shell } = openTestShell();
  const stop = vi.fn();
  const cameras = Object.assign(new EventTarget(), {
    enumerateDevices: async () => [microphone, ...plugged],
    async getUserMedia() {
      if (refusal) throw new DOMException('No', refusal);
      return { getTracks: () => [{ stop }] };
    },
  });
  return { shell, stop, cameras, devices: new VideoDevices(shell, cameras) };
}

test.each([
  [[pulpit, hall], undefined, '2 video device detected', 'pulpit'],
  [[pulpit], 'NotAllowedError', '1 video device listed; grant camera permission to preview feeds', ''],
  [[], 'NotAllowedError', 'Camera permission was not granted', ''],
  [[], 'NotFoundError', 'No video capture devices found', ''],
])('cameras %#: %o, %s', async (plugged, refusal, sentence, active) => {
  const { shell, stop, devices } = open(plugged, refusal);
  expect(await devices.detectVideoDevices()).toHaveLength(plugged.length);
  expect(shell.state.activity.latest).toBe(sentence);
  expect(shell.state.compositor.activeDeviceId).toBe(active);
  expect(stop).toHaveBeenCalledTimes(refusal ? 0 : 1);
});

test('the category of cameras lists them, and shows none to the audience', async () => {
  const { shell, devices } = open([pulpit, hall]);
  const { liveBackgroundSelection } = shell.state.program;
  await devices.chooseBackgroundCategory('Camera Feed');
  expect(devices.devices.get()).toMatchObject([{ deviceId: 'pulpit' }, { deviceId: 'hall' }]);
  expect(shell.state.program.liveBackgroundSelection).toBe(liveBackgroundSelection);
});

test('a layer gets a camera that no other layer shows', async () => {
  const { shell, devices } = open([pulpit, hall]);
  shell.run(setLiveMode, 'layer');
  shell.run(updateLiveLayer, 'comp-bg', { deviceId: 'pulpit' });
  await devices.pickLayerCamera({ in: 'layer-mode' }, layerOfKind('video-feed', 'comp-feed'));
  expect(shell.state.program.liveLayerDraftLayers[1]?.deviceId).toBe('hall');
  expect(shell.state.activity.latest).toBe('Video Feed: Hall selected');
});

test('a camera that is plugged in is listed', async () => {
  const plugged = [pulpit];
  const { cameras, devices } = open(plugged);
  const end = devices.follow();
  plugged.push(hall);
  cameras.dispatchEvent(new Event('devicechange'));
  await expect.poll(devices.devices.get).toHaveLength(2);
  end();
});
