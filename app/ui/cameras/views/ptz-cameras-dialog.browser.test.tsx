import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { PtzCameraInfo } from '../../../shared/ptz.ts';
import type { Loose } from '../../../shared/record.ts';
import { CameraSelect } from '../../program/views/camera-select.tsx';
import { drawConsole, tabOf } from '../../testing/draw-console.tsx';
import { demoCamera } from '../model/demo-camera.ts';
import { noCameras } from '../model/ptz-dialog.ts';
import PtzCamerasButton from './ptz-cameras-button.tsx';

afterEach(() => void vi.unstubAllGlobals());

const button = (name: string) => page.getByRole('button', { name, exact: true });
const sees = (words: string) => expect.element(page.getByText(words)).toBeVisible();

async function open(): Promise<void> {
  await page.viewport(1024, 700);
  const view = (
    <>
      <PtzCamerasButton />
      <CameraSelect name="Cameras" none="None" value="" onChoose={() => {}} />
    </>
  );
  drawConsole([tabOf('live', 'Live', view)]);
  await button('PTZ cameras').click();
}

/** A host with one camera. Gives what it was asked, but for lists. */
async function openWithHost(refusal?: string): Promise<Loose[]> {
  let cameras: PtzCameraInfo[] = [{ ...demoCamera, id: 'a'.repeat(24), name: 'Balcony' }];
  const asked: Loose[] = [];
  async function ptz(request: Loose) {
    if (request.op !== 'list') asked.push(request);
    if (request.op === 'move' && refusal) throw new Error(refusal);
    if (request.op === 'remove') cameras = [];
    return { ...noCameras, cameras };
  }
  vi.stubGlobal('corvellanDesktop', { ptz });
  await open();
  await page.getByRole('button', { name: /^Balcony/ }).click();
  return asked;
}

async function holdByKey(name: string): Promise<void> {
  await expect.element(button(name)).toBeEnabled();
  button(name).element().focus();
  await userEvent.keyboard('{Space>}');
}

test('the demo camera works in a plain browser, by keys too', async () => {
  await open();
  await sees('available in the installed desktop app');
  await button('Try a demo camera').click();
  await holdByKey('Zoom in');
  await sees('Demo: zooming / no camera is moving.');
  await userEvent.keyboard('{/Space}');
  await sees('Demo movement stopped.');
  await page.getByLabelText('Name this shot').fill(' Band ');
  await userEvent.keyboard('{Enter}');
  await button('Band').click();
  await sees('Demo shot: Band');
  await userEvent.keyboard('{Escape}');
  await expect.element(button('PTZ cameras')).toHaveFocus();
});

test.each([
  ['the window loses the focus', async () => void window.dispatchEvent(new Event('blur'))],
  ['the dialog closes', () => userEvent.keyboard('{Escape}')],
  ['the focus goes on', () => userEvent.keyboard('{Tab}')],
])('a hold is told again and again, until %s', async (_, happen) => {
  const asked = await openWithHost();
  await holdByKey('Up left');
  await expect.poll(() => asked.length).toBeGreaterThan(1);
  expect(asked[0]).toMatchObject({ op: 'move', begin: true, pan: -0.3, tilt: 0.3, zoom: 0 });
  expect(asked[1]).toEqual({ ...asked[0], begin: false });
  await happen();
  await expect.poll(() => asked.at(-1)?.op).toBe('stop');
  await userEvent.keyboard('{/Space}');
});

test('the service goes on around the cameras', async () => {
  await openWithHost();
  await button('Tabs').click();
  await expect.element(button('Show all tabs')).toBeVisible();
  await expect.element(button('Up left')).toBeVisible();
});

test('a refused move ends the hold, and says why', async () => {
  const asked = await openWithHost('Reconnect this camera first.');
  await holdByKey('Left');
  await sees('Reconnect this camera first.');
  expect(asked.map(({ op }) => op)).toEqual(['move', 'stop']);
  await userEvent.keyboard('{/Space}');
});

test('that the cameras can’t be listed is told until they can', async () => {
  let isDown = true;
  vi.stubGlobal('corvellanDesktop', {
    async ptz() {
      if (isDown) throw new Error('The host is starting.');
      return { ...noCameras, cameras: [demoCamera] };
    },
  });
  await open();
  await sees('The host is starting.');
  isDown = false;
  await expect.poll(() => page.getByText('The host is starting.').query()).toBeNull();
});

test('a camera stands in the lists of cameras until it is removed', async () => {
  await openWithHost();
  const listed = () => document.querySelector('[aria-label="Cameras"]')?.textContent;
  expect(listed()).toContain('Balcony (network)');
  await page.getByText('Camera settings').click();
  await button('Remove camera').click();
  await button('Yes').click();
  await expect.poll(listed).toBe('None');
});
