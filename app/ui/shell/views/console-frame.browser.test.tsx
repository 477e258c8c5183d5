import { beforeEach, expect, test, vi } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import { startPlaces } from '../../compositor/views/start-places.ts';
import { Button, Row, TextField } from '../../kit/index.ts';
import { drawConsole, tabOf } from '../../testing/draw-console.tsx';
import type { Area } from '../area.ts';
import { createMemoryStore } from '../engine/memory-storage.ts';
import { TABS_KEY } from '../model/tabs.ts';
import { toggleFloatingPanels, toggleMinimizedPanel } from '../operations/panels.ts';
import { changeWorkspace } from '../operations/workspace.ts';
import { WindowPanel } from './window-panel.tsx';

beforeEach(() => page.viewport(1200, 800));

const button = (name: string) => page.getByRole('button', { name, exact: true });
const tabs = () =>
  page
    .getByRole('tab')
    .elements()
    .map((tab) => tab.textContent);
const threeTabs = [tabOf('live', 'Live'), tabOf('library', 'Library'), tabOf('lighting', 'Lighting Control')];
const key = `${TABS_KEY}:ruth@church.test`;

test.each([
  [
    ['live', 'nonsense'],
    ['Library', 'Lighting Control'],
  ],
  [{ live: true }, ['Live', 'Library', 'Lighting Control']],
  [['live', 'library', 'lighting'], ['Live']],
  [
    ['live', 'library', 'compositor', 'ai', 'audio', 'streaming', 'lighting', 'screens'],
    ['Live', 'Library', 'Lighting Control'],
  ],
])('hidden tabs stored as %j', async (stored, shown) => {
  drawConsole(threeTabs, createMemoryStore({ [key]: stored }));
  await expect.element(page.getByRole('tab', { selected: true })).toHaveTextContent(shown[0] ?? '');
  expect(tabs()).toEqual(shown);
});

test('a tab is hidden once that is stored, and the last one stays', async () => {
  const storage = createMemoryStore();
  const shell = drawConsole(threeTabs, storage);
  await button('Tabs').click();
  await page.getByRole('checkbox', { name: 'Live' }).click();
  await expect.poll(() => shell.state.workspace.active).toBe('library');
  expect(storage.get(key)).toEqual(['live']);
  await button('Only this tab').click();
  await expect.element(page.getByRole('checkbox', { name: 'Library' })).toBeDisabled();

  vi.spyOn(storage, 'set').mockRejectedValue(new Error('Quota exceeded'));
  await button('Show all tabs').click();
  await expect.element(page.getByText('Tab preferences could not be saved')).toBeVisible();
  expect(tabs()).toEqual(['Library']);
});

test('monitors stand on top for their workspaces and their panel; the lighting desk has the bar to itself', async () => {
  const monitors: Area = {
    name: 'monitors',
    controls: () => <p>Take Live</p>,
    dock: { workspaces: ['live'], panel: 'live-preview', view: () => <p>Program</p> },
  };
  const shell = drawConsole([...threeTabs, monitors]);
  await expect.element(page.getByText('Program')).toBeVisible();
  shell.run(toggleMinimizedPanel, 'live-preview');
  await expect.element(page.getByText('Program')).not.toBeVisible();

  await page.getByRole('tab', { name: 'Lighting Control' }).click();
  await expect.element(page.getByRole('heading', { level: 1 })).toHaveTextContent('Lighting workspace');
  await expect.element(page.getByText('Take Live')).not.toBeInTheDocument();
  await expect.element(page.getByRole('link', { name: 'User manual' })).toBeVisible();

  shell.run((state) => changeWorkspace(state, { active: 'audio' }));
  expect(shell.state.workspace.active).toBe('live');
});

test.each([1440, 1024])(
  'tabs and the controls of the service stay where they are, in a window of %i',
  async (width) => {
    await page.viewport(width, 700);
    const monitors: Area = {
      name: 'monitors',
      bar: () => <p style={{ height: 34 }}>Sunday Service</p>,
      controls: () => <Button>Take Live</Button>,
      dock: {
        workspaces: ['live'],
        panel: 'live-preview',
        view: () => <p style={{ width: 740, height: 330 }}>Program</p>,
      },
    };
    drawConsole([...threeTabs, monitors]);
    await expect.element(page.getByText('Program')).toBeVisible();
    const placesOf = (what: Locator) => what.elements().map((one) => one.getBoundingClientRect().toJSON());
    const [tabPlaces, takePlace] = [placesOf(page.getByRole('tab')), placesOf(page.getByText('Take Live'))];

    await page.getByRole('tab', { name: 'Library' }).click();
    await expect.element(page.getByText('Program')).not.toBeVisible();
    expect(placesOf(page.getByText('Take Live'))).toEqual(takePlace);
    expect(placesOf(page.getByRole('tab'))).toEqual(tabPlaces);
    await page.getByRole('tab', { name: 'Lighting Control' }).click();
    expect(placesOf(page.getByRole('tab'))).toEqual(tabPlaces);
  },
);

test('a bar with more to say than the monitors are high leaves a small window its workspace', async () => {
  await page.viewport(1024, 700);
  const monitors: Area = {
    name: 'monitors',
    bar: () => <p style={{ height: 400 }}>Sunday Service</p>,
    dock: {
      workspaces: ['live'],
      panel: 'live-preview',
      view: () => <p style={{ width: 740, height: 330 }}>Program</p>,
    },
  };
  drawConsole([...threeTabs, monitors]);
  await expect.element(page.getByText('Program')).toBeVisible();
  const workspace = page.getByRole('main').element().getBoundingClientRect();
  expect(workspace.height).toBeGreaterThan(300);
  expect(page.getByText('Last action').element().getBoundingClientRect().bottom).toBeLessThan(workspace.top);
});

const panels = (
  <Row grow style={{ alignItems: 'stretch' }}>
    <WindowPanel
      id="compositor-tools"
      label="Add Layer"
      floatsAt={startPlaces.tools}
      title="Tools"
      data-testid="tools"
      style={{ flex: 1 }}
    >
      <TextField label="Name" />
    </WindowPanel>
    <WindowPanel
      id="compositor-timeline"
      label="Timeline"
      floatsAt={startPlaces.timeline}
      title="Tracks"
      data-testid="tracks"
      style={{ flex: 1 }}
    />
  </Row>
);
const box = (id: string) => page.getByTestId(id).element().getBoundingClientRect();

/** Pulls it to a point of the window. */
const pull = (grip: Locator, x: number, y: number) =>
  grip.dropTo(page.elementLocator(document.documentElement), { targetPosition: { x, y }, force: true });

test('a panel is folded with what was typed, put away and brought back', async () => {
  drawConsole([tabOf('compositor', 'Compositor', panels)]);
  await page.getByLabelText('Name').fill('Opener');
  await button('Minimize Add Layer').click();
  expect(box('tools').height).toBeLessThan(45);
  await button('Expand Add Layer').click();
  await expect.element(page.getByLabelText('Name')).toHaveValue('Opener');

  await button('Minimize Add Layer').click();
  await button('Hide Add Layer').click();
  await button('Show Add Layer').click();
  await expect.element(page.getByLabelText('Name')).toBeVisible();
  // The one that is hidden from the start.
  await button('Show User Uploads').click();
  await expect.element(page.getByRole('region', { name: 'Hidden windows' })).not.toBeInTheDocument();
});

test('panels are resized, floated, kept within reach and docked again', async () => {
  const shell = drawConsole([tabOf('compositor', 'Compositor', panels)]);
  await expect.element(page.getByText('Tools')).toBeVisible();
  const docked = box('tools');
  await pull(button('Resize Add Layer from right'), 20, 400);
  expect(box('tools')).toMatchObject({ width: 220, height: docked.height });
  await userEvent.dblClick(button('Resize Add Layer from right'));
  await pull(page.getByText('Tools'), 600, 600);
  expect(box('tools')).toEqual(docked);

  shell.run(toggleFloatingPanels);
  await pull(page.getByText('Tools'), 2, 2);
  expect(box('tools')).toMatchObject({ left: 8, top: 8 });
  await pull(page.getByText('Tracks'), 1100, 798);
  expect(box('tracks').top).toBe(752);
  expect(shell.state.workspace.panelLayout.map(({ zIndex }) => zIndex)).toEqual(['41', '42']);

  shell.run(toggleFloatingPanels);
  await expect.poll(() => box('tools')).toEqual(docked);
  expect(shell.state.workspace.panelLayout).toEqual([]);
});

test('floating panels begin below the bar, however high it is', async () => {
  const tall: Area = { name: 'tall', bar: () => <p style={{ height: 240 }}>Sunday Service</p> };
  const shell = drawConsole([tabOf('compositor', 'Compositor', panels), tall]);
  shell.run(toggleFloatingPanels);
  await expect.element(page.getByText('Tools')).toBeVisible();
  expect(box('tools').top).toBeGreaterThan(page.getByText('Sunday Service').element().getBoundingClientRect().bottom);
  expect(box('tracks').top).toBeGreaterThan(box('tools').bottom);
  expect(box('tracks').bottom).toBeLessThan(800);
});
