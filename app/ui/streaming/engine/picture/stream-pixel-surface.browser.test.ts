/*
 * The stream's canvas is tested by the pixels that come out of it, in a real browser. `open`
 * starts a surface on a test shell and gives ways to read its colours, while `plugInCameras` puts
 * painted canvases in the place of real cameras. A test changes the state through the shell and
 * then polls, because the surface paints on its own timer and a change shows only with a later
 * frame. Where something must not appear even briefly, an interval collects what is seen on the
 * way. The feed's line breaks are tested without a surface, on a canvas of their own.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { DIRECT_CAMERA, FOLLOW_MAIN } from '../../../outputs/model/channels.ts';
import { ensureStreamOutputChannel, setStreamingProgramSource } from '../../../outputs/operations/channels.ts';
import { chooseGuestBackground } from '../../../program/operations/background.ts';
import { toggleBlackout } from '../../../program/operations/overrides.ts';
import { openTestShell } from '../../../testing/shell.ts';
import { newMasterEffect } from '../../../video/model/effect-catalog.ts';
import { updateStreamingSettings } from '../../operations/change-streaming.ts';
import { type GuestCall, noGuestRoom } from '../guests/guest-room-sight.ts';
import { drawLibraryFeed } from './library-feed.ts';
import { StreamPixelSurface } from './stream-pixel-surface.ts';

/**
 * The surface asks for `guests` at each painting, so a test may change the object it passed in and
 * see the result.
 */
function open(guests = noGuestRoom) {
  const { shell } = openTestShell();
  shell.run(ensureStreamOutputChannel);
  shell.run(updateStreamingSettings, { fps: 10 });
  const surface = new StreamPixelSurface(shell, () => guests);
  // A watcher that does nothing, but without one the surface has no timer and paints nothing.
  surface.watch(() => {});
  onTestFinished(() => surface.close());
  // Four numbers for each pixel: red, green, blue, alpha. Hence `at % 4 === 1` picks the greens.
  // Row 1004 is where the feed's last line has its middle on a picture 1080 high: 0.93 × 1080 =
  // 1004.4.
  const pixels = (x: number, y: number, width = 1, height = 1) => [
    ...(surface.canvas.getContext('2d')?.getImageData(x, y, width, height).data ?? []),
  ];
  /** The colour of a corner, each part as on or off. */
  const corner = () =>
    pixels(4, 4)
      .map((value) => Number(value > 127))
      .join('');
  /** By the green of its pale letters: neither camera has any, and the background never as much. */
  const showsFeed = () => pixels(760, 1004, 400).some((value, at) => at % 4 === 1 && value > 200);
  return { shell, pixels, corner, showsFeed };
}

/** A red one, and a blue one that is open for long before its first frame comes. */
function plugInCameras(): void {
  const timers: ReturnType<typeof setInterval>[] = [];
  const opened = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async (wish) => {
    // The chosen device's id is somewhere in the wish. Whatever doesn't mention red gets the blue
    // camera.
    const fillStyle = JSON.stringify(wish).includes('red') ? 'red' : 'blue';
    const camera = document.createElement('canvas');
    const brush = camera.getContext('2d');
    // The stream is handed over at once, but the blue canvas stays unpainted for 1.5 seconds. That
    // is the gap in which the surface has to go on showing what it had.
    const firstAt = performance.now() + (fillStyle === 'red' ? 0 : 1500);
    const paint = () => {
      if (brush && performance.now() >= firstAt) Object.assign(brush, { fillStyle }).fillRect(0, 0, 300, 150);
    };
    // Painted over and over, since a captured canvas gives new frames only when something is drawn
    // on it.
    timers.push(setInterval(paint, 50));
    return camera.captureStream();
  });
  onTestFinished(() => {
    timers.forEach(clearInterval);
    opened.mockRestore();
  });
}

// The corner reads as red, green, blue and alpha: '1001' is the red camera, '0111' the same
// inverted to cyan, and '0001' the black of a blackout.
test('Program stays until the camera has a picture, which fills the stream, with the words over it and master effects over both', async () => {
  plugInCameras();
  const { shell, pixels, corner, showsFeed } = open();
  shell.run(setStreamingProgramSource, FOLLOW_MAIN);
  shell.run(setStreamingProgramSource, DIRECT_CAMERA);
  const isDark = () =>
    pixels(960, 4)
      .slice(0, 3)
      .every((value) => value === 0);
  // Program has to be visible first. Otherwise its staying on, checked right after the camera is
  // chosen, would prove nothing.
  await expect.poll(isDark).toBe(false);
  shell.run(updateStreamingSettings, { cameraDeviceId: 'red' });
  expect(isDark()).toBe(false);
  await expect.poll(corner).toBe('1001');
  expect(showsFeed()).toBe(false);
  shell.run(updateStreamingSettings, { receiveLibraryFeed: true });
  await expect.poll(showsFeed).toBe(true);
  // Program’s own picture has the words already.
  shell.run(setStreamingProgramSource, FOLLOW_MAIN);
  await expect.poll(showsFeed).toBe(false);
  shell.run(setStreamingProgramSource, DIRECT_CAMERA);
  await expect.poll(showsFeed).toBe(true);
  const programMasterEffects = { bypass: false, items: [newMasterEffect('invert', 'invert')] };
  shell.run((state) => ({ state: { ...state, program: { ...state.program, programMasterEffects } } }));
  await expect.poll(corner).toBe('0111');
  // The pale letters have turned dark with the rest.
  expect(pixels(760, 1004, 400).some((value, at) => at % 4 === 1 && value < 60)).toBe(true);
  shell.run(toggleBlackout);
  await expect.poll(corner).toBe('0001');
  expect(showsFeed()).toBe(false);
});

// Blue is chosen while red is on, and has no frame for 1.5 seconds. Looking every 20 ms, several
// times per frame at 10 a second, would catch a black or Program picture in between.
test('a direct camera stays until the next one has a picture', async () => {
  plugInCameras();
  const { shell, corner } = open();
  shell.run(setStreamingProgramSource, DIRECT_CAMERA);
  shell.run(updateStreamingSettings, { cameraDeviceId: 'red' });
  await expect.poll(corner).toBe('1001');
  shell.run(updateStreamingSettings, { cameraDeviceId: 'blue' });
  const seen = new Set<string>();
  const looking = setInterval(() => seen.add(corner()), 20);
  await expect.poll(corner).toBe('0011');
  clearInterval(looking);
  expect([...seen].filter((one) => one !== '1001' && one !== '0011')).toEqual([]);
});

test('the words on Program come with the camera, and are never laid over other words', async () => {
  plugInCameras();
  const { shell, corner, showsFeed } = open();
  shell.run(updateStreamingSettings, { receiveLibraryFeed: true, cameraDeviceId: 'blue' });
  const tooEarly = new Set<boolean>();
  // `showsFeed` is read only while the corner is not yet blue, so `tooEarly` holds what was seen
  // before the camera came. One `true` in it means that the words ran ahead.
  const looking = setInterval(() => corner() !== '0011' && tooEarly.add(showsFeed()), 20);
  shell.run(setStreamingProgramSource, DIRECT_CAMERA);
  await expect.poll(() => corner() === '0011' && showsFeed()).toBe(true);
  clearInterval(looking);
  expect(tooEarly).not.toContain(true);
});

test('a moving background goes on in a window that gets no frames', async () => {
  // The callback is never called, so only a painter that runs on a timer can go on.
  const frames = vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(0);
  onTestFinished(() => frames.mockRestore());
  const { pixels } = open();
  const seen = new Set<string>();
  // Each poll adds one row of pixels as text, and the set keeps only differing ones. More than
  // five means that the picture really moved.
  await expect.poll(() => seen.add(pixels(0, 40, 1920).join()).size).toBeGreaterThan(5);
});

test.each([
  ['breaks between words', 'Grace '.repeat(30), (row: string) => /^Grace( Grace)*$/.test(row)],
  ['breaks a word that is wider than the picture', 'W'.repeat(80), (row: string) => row.length < 80],
])('the feed %s', (_, line, isSound) => {
  const brush = new OffscreenCanvas(1920, 1080).getContext('2d');
  if (!brush) throw new Error('No canvas');
  // The spy still writes; it only notes the texts.
  const written = vi.spyOn(brush, 'fillText');
  const look = { color: '#fff', font: 'serif', bold: true, italic: false, uppercase: false };
  // A blank line must leave no trace, not even its title: 'Nothing' among the rows would fail the
  // check for whole words.
  drawLibraryFeed(brush, { ...look, title: 'Nothing', lines: [' '] });
  drawLibraryFeed(brush, { ...look, title: 'Title', lines: [line] });
  const rows = written.mock.calls.map(([text]) => text);
  // The title is written after the rows, so it is the last call, and `pop` leaves the rows alone.
  expect(rows.pop()).toBe('Title');
  expect(rows.length).toBeGreaterThan(1);
  expect(rows.every(isSound)).toBe(true);
});

/**
 * The captured canvas gives a live track, so the guest counts as there, but the video element is
 * never given the stream. The tile therefore stays plain, with its dark ground.
 */
const guestOnAir = (name: string): GuestCall => ({
  member: { id: name.toLowerCase(), name, generation: 1 },
  state: 'connected',
  isReady: true,
  live: true,
  backgroundLive: false,
  hasCamera: true,
  video: document.createElement('video'),
  stream: document.createElement('canvas').captureStream(),
  surface: undefined,
  colors: {},
});

test('a guest on air has a tile, but not in a blackout, nor a second one as the background, unless another hides that', async () => {
  const guests = { ...noGuestRoom, calls: [guestOnAir('Anna')] };
  const { shell, pixels } = open(guests);
  // The tile's ground, #08101c, in decimal numbers.
  const hasTile = () => expect.poll(() => pixels(40, 40).join() === '8,16,28,255');
  shell.run(setStreamingProgramSource, FOLLOW_MAIN);
  await hasTile().toBe(true);
  shell.run(toggleBlackout);
  await hasTile().toBe(false);
  shell.run(toggleBlackout);
  await hasTile().toBe(true);
  shell.run(chooseGuestBackground, 'anna', 'Anna');
  await hasTile().toBe(false);

  // With Ben's opaque tile in the grid, Anna's picture behind it would be covered, so she gets a
  // tile again. Two guests make two columns of 960 pixels, and the white name on the right one
  // gives the reds above 200.
  guests.calls = [...guests.calls, guestOnAir('Ben')];
  /** By the name on the right one. */
  const hasTwoTiles = () => pixels(960, 960, 400, 80).some((value, at) => at % 4 === 0 && value > 200);
  await expect.poll(hasTwoTiles).toBe(true);
});
