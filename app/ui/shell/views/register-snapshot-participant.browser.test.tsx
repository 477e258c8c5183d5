/*
 * Draws a lamp view inside React's `Activity` and checks, through a real registry, that one
 * registration serves the latest colour, also once the view is hidden, and ends when the view is
 * removed.
 */
import { Activity } from 'react';
import { expect, test, vi } from 'vitest';
import { draw } from '../../testing/draw.ts';
import { SnapshotRegistry } from '../engine/snapshot-registry.ts';
import { registerSnapshotParticipant } from './register-snapshot-participant.ts';

const registry = new SnapshotRegistry(['lamp']);

function Lamp({ color }: { readonly color: string }) {
  registerSnapshotParticipant(registry, 'lamp', {
    capture: () => color,
    validate: () => {},
    restore: () => [`${color} restored`],
  });
  return null;
}

test('a view takes part with its latest state, also while its workspace is hidden', async () => {
  const register = vi.spyOn(registry, 'register');
  const show = (color: string, mode: 'visible' | 'hidden') => (
    <Activity mode={mode}>
      <Lamp color={color} />
    </Activity>
  );
  const redraw = draw(show('red', 'visible'));
  await expect.poll(() => register.mock.calls.length).toBe(1);
  redraw(show('blue', 'visible'));
  redraw(show('green', 'hidden'));
  // Green comes with the same redraw that hides the view. React may render a hidden tree later
  // than a visible one, hence the poll.
  await expect.poll(() => registry.capture('ruth', 'Lamps').sections.lamp).toBe('green');
  expect(await registry.recall(registry.capture('ruth', 'Lamps'), 'ruth')).toEqual(['green restored']);
  // Still one call: the redraws changed neither the registry nor the key, on which registering
  // depends.
  expect(register).toHaveBeenCalledTimes(1);

  redraw(<p>Gone</p>);
  await vi.waitFor(() => expect(() => registry.ready()).toThrow('lamp workspace is unavailable'), 30_000);
});
