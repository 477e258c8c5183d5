/*
 * Draws a stage whose one ground is a guest camera that is not connected, and reads the labels of
 * its status elements.
 */
import { expect, test } from 'vitest';
import { draw } from '../../testing/draw.ts';
import { composed, ground } from '../gallery/scenes.ts';
import { Stage } from './stage.tsx';

test('a stage says that its guest is missing, also to those who can’t see it', async () => {
  // A fresh id each run, so no guest can be connected under it.
  const guest = ground({ deviceId: `guest:${crypto.randomUUID()}` });
  draw(
    <div style={{ width: 480, height: 270 }}>
      <Stage program={composed([guest])} />
    </div>,
  );
  const said = () => [...document.querySelectorAll('[role="status"]')].map((it) => it.ariaLabel);
  await expect.poll(said).toEqual(['Guest camera is not connected.']);
});
