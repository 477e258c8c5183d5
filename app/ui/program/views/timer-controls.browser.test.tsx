/*
 * Types into the real date field of a browser, because its parts for month, day, year and time
 * report values while the date is still incomplete.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { draw } from '../../testing/draw.ts';
import { defaultTimer, type TimerState } from '../model/timer.ts';
import { TimerControls } from './timer-controls.tsx';

/**
 * Holds the timer as a parent would, so that each reported change comes back into the field.
 */
function Clock({ onChange }: { readonly onChange: (timer: TimerState) => void }) {
  const [timer, setTimer] = useState<TimerState>({ ...defaultTimer(), mode: 'target', targetAt: Date.now() });
  const change = (next: TimerState) => {
    setTimer(next);
    onChange(next);
  };
  return <TimerControls countdown timer={timer} onChange={change} />;
}

test('a target date is typed part by part, and never one of the year 2', async () => {
  const change = vi.fn<(timer: TimerState) => void>();
  draw(<Clock onChange={change} />);
  await page.getByLabelText('Target date and time').click({ position: { x: 12, y: 12 } });
  await userEvent.keyboard('12252031{Tab}1030p');
  // Every date reported on the way counts, not only the last.
  const targets = change.mock.calls.map(([{ targetAt }]) => targetAt);
  expect(targets.at(-1)).toBe(new Date('2031-12-25T22:30').getTime());
  expect(Math.min(...targets)).toBeGreaterThan(0);
});
