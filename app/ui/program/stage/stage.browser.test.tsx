/*
 * Draws whole stages in a real browser and checks what the operator would read: where lines break,
 * who sings them, which faces are loaded and what stays when a program can't be drawn. Each test
 * goes through show, which mounts a stage of a given width and waits until its words have settled;
 * the cleanup after each test unmounts them all.
 */
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { songPage } from '../../queue/model/song-lines.ts';
import { starterPsalm, starterSong } from '../../queue/model/starter.ts';
import { defaultProgramState, type ProgramState } from '../model/program-state.ts';
import { Stage } from './stage.tsx';

const song: ProgramState = { ...defaultProgramState, cue: songPage(starterSong, 0, 4) };
const opened: Root[] = [];

afterEach(() => {
  // Taking the roots out of the list matters as much as unmounting them: a later test reads the
  // first entry as its own root.
  for (const root of opened.splice(0)) root.unmount();
  document.body.replaceChildren();
});

async function show(program: ProgramState, width: number): Promise<HTMLElement> {
  const place = document.createElement('div');
  Object.assign(place.style, { position: 'absolute', left: '0', top: '0', width: `${width}px`, aspectRatio: '16 / 9' });
  document.body.append(place);
  const root = createRoot(place);
  opened.push(root);
  root.render(<Stage program={program} />);
  // Words first, then the faces they ask for, then two frames, so that a layout made anew for a
  // loaded face is done before anything is measured.
  await expect.poll(() => place.querySelector('p')).not.toBeNull();
  await document.fonts.ready;
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  return place;
}

/** Each row of words, with its place as a share of the picture's width. */
function rowsIn(place: HTMLElement): readonly { readonly text: string | null; readonly place: readonly number[] }[] {
  return [...place.querySelectorAll('p > span')].map((row) => {
    // A range around the contents measures the words themselves, not the box of their span, which
    // may be wider.
    const words = document.createRange();
    words.selectNodeContents(row);
    const { left, right, bottom } = words.getBoundingClientRect();
    // The place sits at the window's left top corner, so edges need no offset. An edge at 960 of
    // 1920 and one at 150 of 300 both give 0.5.
    return { text: row.textContent, place: [left, right, bottom].map((edge) => edge / place.clientWidth) };
  });
}

test('a small monitor breaks the lines where the projector does, and has them in the same places', async () => {
  const content = 'What a friend we have in Jesus, all our sins and griefs to bear!\nPraise Him!';
  const longLine = { ...song, cue: { ...song.cue, content } };
  const projector = rowsIn(await show(longLine, 1920));
  const monitor = rowsIn(await show(longLine, 300));
  // Two written lines must become four rows, else the test would compare no line that was broken.
  expect(projector).toHaveLength(4);
  expect(monitor.map(({ text }) => text)).toEqual(projector.map(({ text }) => text));
  for (const [index, { place }] of projector.entries()) {
    // Two digits allow a difference below 0.005, which is 1.5 pixels on the monitor of 300.
    for (const [edge, at] of place.entries()) expect(monitor[index]?.place[edge]).toBeCloseTo(at, 2);
  }
});

test('a sign before each line says who sings it', async () => {
  const content = '#Lead\nPraise Him above\n#Crowd\nYe heavenly host\n#Music\nAmen';
  const place = await show({ ...song, cue: { ...song.cue, content } }, 640);
  const signs = [...place.querySelectorAll('p')].map((line) => line.querySelector('svg')?.getAttribute('aria-label'));
  expect(signs).toEqual([undefined, 'Lead', 'Crowd', 'Music']);
});

test('the faces for slanted and foreign words are there before the words come', async () => {
  await show(song, 640);
  await expect.poll(() => [...document.fonts].filter(({ status }) => status !== 'loaded')).toEqual([]);
});

test('a Program that can’t be drawn leaves the last picture, and the next one shows', async () => {
  const place = await show(song, 640);
  const [root] = opened;
  // Rendered synchronously, so the next line can already read the result.
  const next = (program: ProgramState) => flushSync(() => root?.render(<Stage program={program} />));
  const torn = { ...song, cue: { ...song.cue, content: null as unknown as string } };

  next(torn);
  expect(place.textContent).toContain('Perfect submission');
  next({ ...song, cue: starterPsalm });
  expect(place.textContent).toContain('Yahweh is my shepherd');
  // Torn a second time, to show that the picture kept is the latest good one and not the first.
  next(torn);
  expect(place.textContent).toContain('Yahweh is my shepherd');
});
