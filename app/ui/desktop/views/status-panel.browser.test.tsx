/*
 * Checks how troubles show in the foot of the page, next to a drawn console. The tests report
 * troubles through the engine of the opened production, as a part of the program would, and then
 * look at what can be seen and pressed.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { openedProduction } from '../../shell/engine/production.ts';
import { troubles } from '../../shell/engine/troubles.ts';
import type { Trouble } from '../../shell/model/trouble.ts';
import { changeWorkspace } from '../../shell/operations/workspace.ts';
import { ServicesContext } from '../../shell/views/use-services.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import { draw } from '../../testing/draw.ts';
import { drawConsole, tabOf } from '../../testing/draw-console.tsx';
import { StatusPanel } from './status-panel.tsx';

const button = (name: string) => page.getByRole('button', { name });
const troubleIn = (panel: string, sentence: string, tone: Trouble['tone'] = 'warn'): Trouble => ({
  sentence,
  tone,
  place: { workspace: 'streaming', panel },
});

/**
 * Draws console and status panel separately. They are joined through openedProduction alone, from
 * which the panel takes the troubles that tell reports.
 */
function open() {
  const stream = <WindowPanel id="streaming-health" label="Health Monitor" title="Health" />;
  const shell = drawConsole([tabOf('live', 'Live'), tabOf('streaming', 'Streaming', stream)]);
  draw(
    <div style={{ position: 'fixed', inset: 'auto 0 0' }}>
      <ServicesContext value={{ storage: createMemoryStore(), fetch, bridge: undefined }}>
        <StatusPanel backgroundCount={5} />
      </ServicesContext>
    </div>,
  );
  // A new list replaces the one told before under "stream", so an empty one ends the trouble.
  const tell = (list: readonly Trouble[]) => openedProduction.get()?.engines.get(troubles).tell('stream', list);
  return { shell, tell };
}

test('a trouble stands in every workspace until it is over, and leads to its panel, though tab and panel were put away', async () => {
  const { shell, tell } = open();
  // Both the tab and the panel are put away, so the press on the trouble has to bring back both
  // before the heading can be seen.
  shell.run((state) => changeWorkspace(state, { hiddenTabs: ['streaming'], hiddenWindows: ['streaming-health'] }));
  tell([troubleIn('streaming-health', 'YouTube gets no stream')]);
  // Hides the connection status only. The bar with the troubles is drawn apart from it and has to
  // stay.
  await button('Hide status').click();
  await expect.element(page.getByRole('status').filter({ hasText: 'YouTube' })).toBeInTheDocument();
  await button('YouTube gets no stream').click();
  await expect.element(page.getByRole('heading', { name: 'Health' })).toBeVisible();

  tell([]);
  await expect.element(button('YouTube gets no stream')).not.toBeInTheDocument();
});

test('in a small window the red ones come first, the rest stand behind the count, and nothing else moves', async () => {
  // Too narrow for five troubles side by side, which is what brings in the count.
  await page.viewport(1024, 700);
  const { tell } = open();
  // toJSON turns the rectangles into plain objects, so that toEqual compares positions and sizes.
  const foot = () =>
    ['Maintenance', 'Hide status'].map((name) => button(name).element().getBoundingClientRect().toJSON());
  const before = foot();
  const ambers = ['one', 'two', 'three', 'four'].map((name) => troubleIn('streaming-control', `Amber ${name}`));
  // The red one is told last and must still be in sight, so the tone decides and not the order of
  // arrival.
  tell([...ambers, troubleIn('streaming-control', 'Red', 'error')]);
  await expect.element(button('Red')).toBeVisible();
  await expect.element(button('Amber one')).toBeVisible();
  expect(button('Amber four').elements()).toEqual([]);
  expect(foot()).toEqual(before);
  // The count takes in all of them, those in sight too: four ambers and one red.
  await button('5 troubles').click();
  await expect.element(page.getByRole('menuitem', { name: 'Amber four' })).toBeVisible();
});
