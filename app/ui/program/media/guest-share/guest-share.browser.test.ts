import { expect, onTestFinished, test, vi } from 'vitest';
import { randomUuid } from '../../../shell/engine/moment.ts';
import { GuestShare } from './guest-share.ts';
import { addOrQueueIce, describe, flushQueuedIce, newLoopbackPeer } from './loopback-peer.ts';
import type { GuestSurface, LocalGuest } from './messages.ts';

/** A caller whose camera shows one colour. */
function caller(id: string, colour: string): LocalGuest {
  const camera = document.createElement('canvas');
  const context = camera.getContext('2d');
  const timer = setInterval(
    () => context && Object.assign(context, { fillStyle: colour }).fillRect(0, 0, 300, 150),
    50,
  );
  onTestFinished(() => clearInterval(timer));
  const stream = camera.captureStream();
  const video = Object.assign(document.createElement('video'), { muted: true, srcObject: stream });
  video.play().catch(() => {});
  return { id, name: id, stream, video, surface: () => video };
}

/** Of a corner, which stays black unless the picture covers its frame. */
function colourOf(surface: GuestSurface | undefined): string | undefined {
  const context = new OffscreenCanvas(1, 1).getContext('2d');
  if (!surface || !context) return undefined;
  context.drawImage(surface, 0, 0, 4, 4, 0, 0, 1, 1);
  const [red = 0, , blue = 0] = context.getImageData(0, 0, 1, 1).data;
  return (red > 200 && 'red') || (blue > 200 && 'blue') || 'other';
}

/** Two windows on a channel of their own, and the types of the messages between them. */
function openWindows() {
  const name = randomUuid();
  const [console, output] = [new GuestShare(name), new GuestShare(name)];
  const channel = new BroadcastChannel(name);
  const heard: string[] = [];
  channel.onmessage = ({ data }) => heard.push(data.type);
  onTestFinished(() => {
    console.setLocalGuests([]);
    channel.close();
  });
  return { console, output, channel, heard };
}

function fakeUpkeep() {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
}

test('an output shows the console’s guest, loses the picture with them, and finds it when they are back', async () => {
  const { console, output } = openWindows();
  console.setLocalGuests([caller('anna', 'red')]);
  const anna = output.subscribeGuestVideo('anna');
  onTestFinished(anna.release);
  await expect.poll(() => colourOf(anna.surface())).toBe('red');

  const gone = new Promise<void>((resolve) => anna.onInvalidate(resolve));
  console.setLocalGuests([]);
  await gone;
  expect(anna.surface()).toBeUndefined();

  console.setLocalGuests([caller('anna', 'blue')]);
  await expect.poll(() => colourOf(anna.surface())).toBe('blue');
});

test('a window draws its own guest directly, and holds nothing open once all have gone', async () => {
  const anna = caller('anna', 'red');
  const nameless = caller('no.device id', 'red');
  fakeUpkeep();
  const { console } = openWindows();
  const posted = vi.spyOn(console, 'postGuestMessage');
  const [changed, lost] = [vi.fn(), vi.fn()];
  console.subscribeLocalGuests(changed);
  console.setLocalGuests([anna, nameless]);
  expect(console.localGuestsSnapshot()).toEqual([anna]);
  expect(changed).toHaveBeenCalledOnce();

  const [layer, background] = [console.subscribeGuestVideo('anna'), console.subscribeGuestVideo('anna')];
  background.onInvalidate(lost);
  vi.advanceTimersByTime(4000);
  expect(layer.surface()).toBe(anna.video);
  expect(posted).not.toHaveBeenCalled();

  for (const track of anna.stream.getTracks()) track.enabled = false;
  console.setLocalGuests([anna]);
  expect(lost).toHaveBeenCalledOnce();
  console.setLocalGuests([]);
  layer.release();
  layer.release();
  expect(vi.getTimerCount()).toBe(1);
  background.release();
  expect(vi.getTimerCount()).toBe(0);
});

test('an output takes an offer that comes late, and asks anew when its answer fails or is never heard', async () => {
  fakeUpkeep();
  const { output, channel } = openWindows();
  const requests: string[] = [];
  const answer = new Promise<string>((resolve) => {
    channel.onmessage = ({ data: { type, request } }) => {
      if (type === 'request' && !requests.includes(request)) requests.push(request);
      if (type === 'answer') resolve(request);
    };
  });
  const anna = output.subscribeGuestVideo('anna');
  onTestFinished(anna.release);
  const asked = (times: number) => expect.poll(() => requests.length).toBe(times);
  const offer = (sdp: object) => channel.postMessage({ type: 'offer', from: 'console', request: requests.at(-1), sdp });

  await asked(1);
  vi.advanceTimersByTime(6000);
  offer({ type: 'offer', sdp: 'torn' });
  await asked(2);
  vi.advanceTimersByTime(6000);
  const sender = newLoopbackPeer(() => {});
  onTestFinished(() => sender.close());
  sender.addTransceiver('video');
  offer(await describe(sender));
  expect(await answer).toBe(requests[1]);
  vi.advanceTimersByTime(17_000);
  await asked(3);
});

test('receivers share one painting of a guest, which ends when they have fallen silent', async () => {
  const anna = caller('anna', 'red');
  fakeUpkeep();
  const { console, channel, heard } = openWindows();
  console.setLocalGuests([anna]);
  const ask = (own: object) => channel.postMessage({ type: 'request', guest: 'anna', from: 'output', ...own });
  for (const own of [{ request: 'elsewhere', to: 'other' }, {}, { request: '1' }, { request: '1' }, { request: '2' }])
    ask(own);
  await vi.waitUntil(() => heard.filter((type) => type === 'offer').length === 2, { timeout: 30_000, interval: 10 });
  const [upkeep, painting] = [1, 1];
  expect(vi.getTimerCount()).toBe(upkeep + painting);
  // Whatever is done to the computer's clock meanwhile.
  vi.setSystemTime(Date.now() - 3_600_000);
  vi.advanceTimersByTime(17_000);
  expect(vi.getTimerCount()).toBe(upkeep);
});

test('the first 64 candidates wait for their description, in order', async () => {
  const [sender, receiver] = [newLoopbackPeer(() => {}), newLoopbackPeer(() => {})];
  onTestFinished(() => [sender, receiver].forEach((pc) => void pc.close()));
  const candidates = Array.from({ length: 65 }, (_, index) => ({
    candidate: `candidate:${index} 1 udp 1 127.0.0.1 ${22_300 + index} typ host`,
    sdpMLineIndex: 0,
  }));
  const added = vi.spyOn(receiver, 'addIceCandidate').mockResolvedValue();
  const queue: RTCIceCandidateInit[] = [];
  for (const candidate of candidates) await addOrQueueIce(receiver, queue, candidate);
  sender.addTransceiver('video');
  await receiver.setRemoteDescription(await describe(sender));
  await flushQueuedIce(receiver, queue);
  expect(added.mock.calls.flat()).toEqual(candidates.slice(0, 64));
  expect(queue).toEqual([]);
});
