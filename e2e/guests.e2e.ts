/*
 * Follows one guest's phone from the invitation to the end of the room, while the desktop streams
 * to a receiving server on the same made-up network. The received film is the main witness: its
 * newest frame is measured for the colour of the guest's camera, its sound for the host's tone and
 * the guest's beeps. Headings on the phone and words on the console tell when a step has taken
 * hold. The steps build on one another, so their order matters.
 */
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

// Small screens: without a graphics card, every point of them is taken from the encoder's time.
const screens = [
  { width: 1024, height: 768 },
  { width: 640, height: 360 },
];
/**
 * Preparation does nothing, because the test itself must hand over the sound and the network
 * before it starts the program.
 */
const desktop = await desktopForTests({ screens, prepare: async () => {} });

/** The share of a film's newest frame that has such a colour. Not a number while there is none. */
const shareOf = (isIt: (red: number, green: number, blue: number) => boolean) => async (film: Film) => {
  const picture = (await film.pictures(16, 9, 'newest')).at(-1);
  // No comparison with NaN holds, so a poll goes on until there is a frame.
  if (!picture) return Number.NaN;
  // Each view runs on to the end of the picture, but just its first three bytes are read, as red,
  // green and blue. With 144 points, a share above 0.7 takes at least 101.
  const points = Array.from({ length: 16 * 9 }, (_, at) => picture.subarray(at * 3));
  return points.filter(([red = 0, green = 0, blue = 0]) => isIt(red, green, blue)).length / points.length;
};
/** The guest's camera, as it comes and with its colour taken out. Under words it steps back. */
const greenOf = shareOf((red, green, blue) => green > 60 && red + blue < 40);
/**
 * Red 95, green 100 and blue 92 differ by 5 + 8 = 13 and count as grey; a strong green does not.
 */
const greyOf = shareOf((red, green, blue) => green > 50 && Math.abs(green - red) + Math.abs(green - blue) < 16);

/** For each fiftieth of a second, whether that pitch sounds in the film. */
async function soundings(film: Film, hertz: number): Promise<readonly boolean[]> {
  const samples = await film.sound();
  const piece = Film.sampleRate / 50;
  const turn = (2 * Math.PI * hertz) / Film.sampleRate;
  // Sine and cosine together find the pitch at whatever phase it starts. For a tone of amplitude
  // 0.1 the result is about 0.05, well over the limit of 0.01.
  const waves = [Math.sin, Math.cos].map((wave) => Float32Array.from({ length: piece }, (_, n) => wave(n * turn)));
  return Array.from({ length: samples.length / piece }, (_, at) => {
    const part = samples.subarray(at * piece, (at + 1) * piece);
    const along = waves.map((wave) => part.reduce((sum, value, n) => sum + value * (wave[n] ?? 0), 0));
    return Math.hypot(...along) / piece > 0.01;
  });
}
/**
 * Sounding pieces are added up, wherever they lie: 200 of them make 4 seconds.
 */
const hostSecondsOf = async (film: Film) => (await soundings(film, HOST_HERTZ)).filter(Boolean).length / 50;
/**
 * Counts beginnings, so a beep that spans several pieces is one. Silent, on, on, silent, on makes
 * 2.
 */
const beepsOf = async (film: Film) =>
  (await soundings(film, BEEP_HERTZ)).filter((is, at, all) => is && !all[at - 1]).length;

test('a phone joins by the link, goes on air, becomes the background, and outlasts the service', async (context) => {
  needs(context, 'root', 'a network namespace');
  const [network, sound] = await Promise.all([openVenueNetwork(), openBoothSound()]);
  onTestFinished(network.close);
  onTestFinished(() => sound.close());
  const [Home, { page: phone, close }] = await Promise.all([
    RtmpServer.open(network.booth),
    openGuestPhone(network.stage, desktop.folder, 3),
  ]);
  onTestFinished(() => Home.close());
  onTestFinished(close);
  const stands = (name: string) => phone.getByRole('heading', { name, exact: true }).waitFor();
  const stream = Home.received(STREAM_KEY);
  // Measures the growing film anew every half second, for up to a minute.
  const watched = (measure: (film: Film) => Promise<number>) =>
    expect.poll(() => measure(stream), { interval: 500, timeout: 60_000 });

  desktop.connectSound(sound);
  desktop.startInside((start) => network.booth.enter(start));
  await desktop.start();
  await desktop.keep({
    ...storedDestinations({ Home }),
    // The encoder holds back some 16 pictures, so at fewer a second each look at the stream comes seconds later.
    'corvellan-halvane-streaming-settings': { fps: 10, keyframeInterval: 1 },
    'corvellan-halvane-live-background': { params: { speed: 0 } },
  });
  await desktop.createAccount();
  const { console, projector } = desktop;
  await goLive(desktop);
  await console.press('Create guest invitation');
  await console.reads('Room ready.');
  const link = await invitationOf(desktop);
  // The phone has a network of its own, where a loopback address would lead back to itself.
  expect(new URL(link).origin).toBe(`https://${network.booth.address}:${desktop.ports.https}`);

  await joinBackstage(desktop, phone, link, 'Anna');
  // The film lags behind. The host's tone marks where in it the guest is backstage.
  sound.play('Microphone', tone(HOST_HERTZ, 0.1));
  await expect.poll(async () => (await heardOn(phone, [HOST_HERTZ]))[0]).toBeGreaterThan(-50);
  await watched(hostSecondsOf).toBeGreaterThan(4);
  // One look is enough, since the wait above has shown that the film reaches into the time
  // backstage.
  expect(await Promise.all([greenOf(stream), beepsOf(stream)])).toEqual([0, 0]);
  // The panel with the guest's controls must not run past the right edge of the window.
  const control = `document.querySelector('[data-panel="streaming-control"]').getBoundingClientRect()`;
  expect(await console.evaluate(`${control}.right <= innerWidth`)).toBe(true);

  await console.press('Replace invitation link');
  await console.reads('Invitation replaced.');
  expect(await invitationOf(desktop)).not.toBe(link);
  await console.press('Reconnect');
  await console.press('Bring on air');
  await stands('On air');
  await watched(greenOf).toBeGreaterThan(0.7);
  await watched(beepsOf).toBeGreaterThan(1);
  // What the film still lacks was heard before.
  desktop.kill('sound');
  // The inner count is taken once: with 12 beeps in the film by now, the poll waits for more than
  // 32.
  await watched(beepsOf).toBeGreaterThan((await beepsOf(stream)) + 20);
  // The guest must hear the host but not their own voice coming back. A missing level of their own
  // counts as 0 and fails.
  await expect
    .poll(() => heardOn(phone, [HOST_HERTZ, BEEP_HERTZ]).then(([host = 0, own = 0]) => host > -50 && own < -50))
    .toBe(true);
  await Promise.all([desktop.photograph('guests'), phone.screenshot({ path: join(pictures, 'guests-phone.png') })]);

  await console.unfold('Picture and sound');
  await console.unfold('Guest color grading');
  await console.fill('Guest color grading Saturation value', '0', 'spinbutton');
  await console.key('Enter');
  await console.press('Snapshot');
  await console.fill('Snapshot name', 'Interview');
  await console.key('Enter');
  await watched(greyOf).toBeGreaterThan(0.7);
  await console.select('Guest layout', 'Guests over program');
  await console.press('Reset all');
  // Laid over the program, the guest fills between 5 and 43 of the 144 points, and in green, so
  // the reset has brought the colour back.
  await watched(greenOf).toSatisfy((share: number) => share > 0.03 && share < 0.3);
  await console.press('Return to camera');
  await stands('Backstage');
  // One press has to restore the whole snapshot: the guest on air, in full size and without
  // colour.
  await console.press('Interview');
  await stands('On air');
  await watched(greyOf).toBeGreaterThan(0.7);
  await console.press('Reset all');
  await watched(greenOf).toBeGreaterThan(0.7);

  await console.press('Take off air');
  await stands('Backstage');
  await watched(greenOf).toBe(0);
  await console.open('Live');
  await console.select('Live background category', 'Guests');
  await console.press('Anna Use as background');
  await desktop.sendProgram();
  // Being the background of a sent program is enough to be on air; nobody has pressed Bring on air
  // since the guest was taken off.
  await stands('On air');
  const projected = new Film(join(desktop.folder, 'projected.png'));
  const onProjector = () => projector.capture(projected.file).then(() => greenOf(projected));
  await expect.poll(onProjector).toBeGreaterThan(0.3);
  await watched(greenOf).toBeGreaterThan(0.3);

  await console.open('Streaming');
  await console.press('Bring on air');
  await console.reads('1 guest on air');
  // Cuts the line without a goodbye from the phone. Once it is back, the guest is brought on air
  // again by hand.
  await network.stage.run('ip', 'link', 'set', 'eth0', 'down');
  await console.reads('Anna lost the line and is off air.');
  await network.stage.run('ip', 'link', 'set', 'eth0', 'up');
  await console.press('Bring on air');
  await console.reads('1 guest on air');
  // The next page takes up the room, and calls again.
  await console.press('Stop');
  await console.reads('Streaming stopped in control panel');
  await console.reload();
  await console.reads('Called again: Anna.');
  // The background alone puts the guest on air after the reload, as the button is pressed further
  // down.
  await stands('On air');
  await expect.poll(onProjector).toBeGreaterThan(0.3);
  await console.press('Bring on air');
  await console.reads('1 guest on air');
  // A stopped process keeps its connections but answers nothing, so the return to the camera has
  // to work without the service.
  desktop.kill('service', 'SIGSTOP');
  await console.press('Return to camera');
  await console.reads('Camera/program on air · guests backstage');
  desktop.kill('service');
  await console.reads('This guest room has ended.');
  await expect.poll(onProjector).toBe(0);
  // The audience must not be shown the notice about a missing guest camera.
  const said = `[...document.querySelectorAll('[role="status"]')].map((it) => it.ariaLabel)`;
  await expect.poll(() => projector.evaluate(said)).not.toContain('Guest camera is not connected.');
  // The snapshot outlives the room, and recalling it has to name the guest who is gone.
  await console.press('Interview');
  await console.reads('Anna: guest is not connected');
}, 480_000);
