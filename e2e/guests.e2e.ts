import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { pictures } from './desktop.ts';
import { desktopForTests } from './fixture.ts';
import { Film } from './peers/film.ts';
import { BEEP_HERTZ, heardOn, invitationOf, joinBackstage, openGuestPhone } from './peers/guest-phone.ts';
import { needs } from './peers/needs.ts';
import { openVenueNetwork } from './peers/network.ts';
import { RtmpServer } from './peers/rtmp-server.ts';
import { openBoothSound, tone } from './peers/sound-server.ts';
import { goLive, STREAM_KEY, storedDestinations } from './stream-booth.ts';

const HOST_HERTZ = 2500;

const desktop = await desktopForTests({ prepare: async () => {} });

/** The share of its newest picture that is as green as the guest's camera. */
async function greenOf(film: Film): Promise<number> {
  const picture = (await film.pictures(16, 9)).at(-1);
  if (!picture) return Number.NaN;
  const isGreen = (value: number, at: number) =>
    at % 3 === 1 && value > 100 && (picture[at - 1] ?? 0) + (picture[at + 1] ?? 0) < 40;
  return picture.filter(isGreen).length / (16 * 9);
}

/** How often that pitch sets in, in the last three seconds. */
async function beepsOf(film: Film): Promise<number> {
  const samples = (await film.sound()).slice(-3 * Film.sampleRate);
  const piece = Film.sampleRate / 50;
  const turn = (2 * Math.PI * BEEP_HERTZ) / Film.sampleRate;
  const sounds = Array.from({ length: samples.length / piece }, (_, at) => {
    const part = samples.subarray(at * piece, (at + 1) * piece);
    const along = (wave: (angle: number) => number) => part.reduce((sum, value, n) => sum + value * wave(n * turn), 0);
    return Math.hypot(along(Math.sin), along(Math.cos)) / piece > 0.01;
  });
  return sounds.filter((is, at) => is && !sounds[at - 1]).length;
}

test('a phone joins by the link, goes on air, becomes the background, and outlasts the service', async (context) => {
  needs(context, 'root', 'a network namespace');
  const [network, sound] = await Promise.all([openVenueNetwork(), openBoothSound()]);
  onTestFinished(network.close);
  onTestFinished(() => sound.close());
  const [Home, { page: phone, close }] = await Promise.all([
    RtmpServer.open(network.booth),
    openGuestPhone(network.stage, desktop.folder, 4),
  ]);
  onTestFinished(() => Home.close());
  onTestFinished(close);
  const stands = (name: string) => phone.getByRole('heading', { name, exact: true }).waitFor();
  const stream = Home.received(STREAM_KEY);
  // Each look decodes the whole film, and takes that time from the encoder.
  const watched = (measure: (film: Film) => Promise<number>) =>
    expect.poll(() => measure(stream), { interval: 1500, timeout: 60_000 });

  sound.play('Microphone', tone(HOST_HERTZ, 0.1));
  desktop.connectSound(sound);
  desktop.startInside((start) => network.booth.enter(start));
  await desktop.start();
  await desktop.keep({
    ...storedDestinations({ Home }),
    'corvellan-halvane-streaming-settings': { fps: 5 },
    'corvellan-halvane-live-background': { params: { speed: 0 } },
  });
  await desktop.createAccount();
  const { console, projector } = desktop;
  await goLive(desktop);
  await console.press('Create guest invitation');
  await console.reads('Room ready.');
  const link = await invitationOf(desktop);
  expect(new URL(link).origin).toBe(`https://${network.booth.address}:${desktop.ports.https}`);

  await joinBackstage(desktop, phone, link, 'Anna');
  await expect.poll(async () => (await heardOn(phone, [HOST_HERTZ]))[0]).toBeGreaterThan(-50);
  await watched(greenOf).toBe(0);
  await watched(beepsOf).toBe(0);

  await console.press('Replace invitation link');
  await console.reads('Invitation replaced.');
  await console.press('Reconnect');
  await console.press('Bring on air');
  await stands('On air');
  await watched(greenOf).toBeGreaterThan(0.7);
  await watched(beepsOf).toBeGreaterThan(1);
  await expect
    .poll(() => heardOn(phone, [HOST_HERTZ, BEEP_HERTZ]).then(([host = 0, own = 0]) => host > -50 && own < -50))
    .toBe(true);
  await Promise.all([desktop.photograph('guests'), phone.screenshot({ path: join(pictures, 'guests-phone.png') })]);

  await console.press('Snapshot');
  await console.fill('Snapshot name', 'Interview');
  await console.key('Enter');
  await console.press('Return to camera');
  await stands('Backstage');
  await console.press('Interview');
  await stands('On air');

  await console.press('Take off air');
  await stands('Backstage');
  await watched(greenOf).toBe(0);
  await console.open('Live');
  await console.select('Live background category', 'Guests');
  await console.press('Anna Use as background');
  await desktop.sendProgram();
  await stands('On air');
  const projected = new Film(join(desktop.folder, 'projected.png'));
  const onProjector = () => projector.capture(projected.file).then(() => greenOf(projected));
  await expect.poll(onProjector).toBeGreaterThan(0.3);
  await watched(greenOf).toBeGreaterThan(0.3);

  await console.open('Streaming');
  await console.press('Bring on air');
  await console.reads('1 guest on air');
  desktop.kill('service', 'SIGSTOP');
  await console.press('Return to camera');
  await console.reads('Camera/program on air · guests backstage');
  desktop.kill('service');
  await console.reads('This guest room has ended.');
  await expect.poll(onProjector).toBe(0);
  const said = `[...document.querySelectorAll('[role="status"]')].map((it) => it.ariaLabel)`;
  await expect.poll(() => projector.evaluate(said)).toContain('Guest camera is not connected.');
  await console.press('Interview');
  await console.reads('Anna: guest is not connected');
}, 300_000);
