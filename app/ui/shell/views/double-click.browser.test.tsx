import { useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Button } from '../../kit/index.ts';
import { drawConsole, tabOf } from '../../testing/draw-console.tsx';

const heard = vi.fn();

beforeEach(async () => {
  await page.viewport(1200, 800);
  heard.mockClear();
});

const Take = () => (
  <Button onClick={() => heard('Take')} onDoubleClick={() => heard('Take')}>
    Take
  </Button>
);
const Level = () => <input type="range" defaultValue={0} onChange={() => heard('Level')} />;

/** Opens something else where it stood. */
function Send({ opens: Opened }: { readonly opens: typeof Take }) {
  const [isOpen, setOpen] = useState(false);
  return isOpen ? <Opened /> : <Button onClick={() => setOpen(true)}>Send</Button>;
}

test.each([
  ['button', Take],
  ['slider', Level],
])('a double click leaves the %s alone that its first click has brought there', async (_, opens) => {
  drawConsole([tabOf('live', 'Live', <Send opens={opens} />)]);
  const send = page.getByRole('button', { name: 'Send' });
  await userEvent.dblClick(send, { position: { x: 20, y: 10 } });
  await expect.element(send).not.toBeInTheDocument();
  expect(heard).not.toHaveBeenCalled();
});

/** Wakes under the first press. */
function Next() {
  const [isAwake, setAwake] = useState(false);
  return (
    <div onPointerDown={() => setTimeout(setAwake, 0, true)}>
      <Button disabled={!isAwake} onClick={() => heard('Next')}>
        Next
      </Button>
    </div>
  );
}

test('quick presses of one button all count, also when it wakes under them', async () => {
  drawConsole([tabOf('live', 'Live', <Next />)]);
  await userEvent.tripleClick(page.getByRole('button', { name: 'Next' }), { force: true, delay: 50 });
  expect(heard).toHaveBeenCalledTimes(2);
});
