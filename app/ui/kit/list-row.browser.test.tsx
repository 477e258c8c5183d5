import { expect, test } from 'vitest';
import { cdp, page } from 'vitest/browser';
import { draw } from '../testing/draw.ts';
import { Button, List, ListRow } from './index.ts';

/** Presses at once, as a busy computer sees it: the pointer was never over the row before. */
async function press({ left, top, width, height }: DOMRect): Promise<void> {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight);
  const scale = frame.width / innerWidth;
  const at = { x: frame.x + (left + width / 2) * scale, y: frame.y + (top + height / 2) * scale };
  const session = cdp();
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    await session.send('Input.dispatchMouseEvent', { type, ...at, button: 'left', clickCount: 1 });
  }
}

test('a quick click counts where the row’s actions come under the pointer in the middle of it', async () => {
  const clicks: string[] = [];
  // The test before may have left the pointer where the row will stand.
  await cdp().send('Input.dispatchMouseEvent', { type: 'mouseMoved', x: -1, y: -1 });
  draw(
    <List>
      <ListRow
        title="Psalm 23"
        onClick={() => clicks.push('row')}
        actions={<Button onClick={() => clicks.push('action')}>Select</Button>}
      />
    </List>,
  );
  await press(page.getByRole('button', { name: 'Select' }).element().getBoundingClientRect());
  await expect.poll(() => clicks).toEqual(['row']);
});

test('the hover text tells a title that is cut off', async () => {
  const title = 'A hymn whose name is longer than the row that it stands in';
  draw(
    <div style={{ width: 120 }}>
      <List>
        <ListRow title={title} />
      </List>
    </div>,
  );
  await page.getByText(title).hover();
  await expect.element(page.getByTitle(title)).toBeVisible();
});
