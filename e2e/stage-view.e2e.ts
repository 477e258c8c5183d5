import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { consoleStorageKey } from '../app/ui/lighting/model/storage-keys.ts';
import { smallRig } from '../app/ui/lighting/testing/rig.ts';
import { operator } from './desktop.ts';
import { desktopForTests } from './fixture.ts';
import { until } from './patience.ts';

const desktop = await desktopForTests({
  async prepare(desktop) {
    await desktop.start();
    const workspace = { section: 'Programmer', selected: ['Wash'], programmer: { Wash: { red: 1 } } };
    await desktop.keep({ [consoleStorageKey(operator.email)]: JSON.stringify({ ...smallRig(), workspace }) });
    await desktop.createAccount();
  },
});

const AREA = `document.querySelector('[aria-label="3D stage room"]')`;
const told = (name: string) => desktop.console.evaluate<string | undefined>(`${AREA}?.dataset.${name}`);

type Place = { readonly x: number; readonly y: number };

/** Where the light's label is tied, in the page. */
const labelPlace = () =>
  desktop.console.evaluate<Place>(`{
    const [x, y] = document.querySelector('[data-stage-fixture="Wash"]').style.translate.split(' ').map(parseFloat);
    const { left, top } = ${AREA}.getBoundingClientRect();
    ({ x: Math.round(left + x), y: Math.round(top + y) });
  }`);

/** Red pixels in a strip beneath the light, down to the end of the view. Only the spot on the stage is this bright. */
async function redWhereItLands(): Promise<number> {
  const file = join(desktop.folder, 'stage.png');
  await desktop.console.capture(file);
  const { x, y } = await labelPlace();
  const pixels = execFileSync('convert', [file, '-crop', `80x120+${x - 40}+${y + 30}`, '-depth', '8', 'rgb:-']);
  return pixels.filter((red, at) => at % 3 === 0 && red > 200 && pixels.readUInt8(at + 1) < 90).length;
}

async function pointAt({ x, y }: Place): Promise<void> {
  const edges = '[screenX + (outerWidth - innerWidth) / 2, screenY + outerHeight - innerHeight]';
  const [left, top] = await desktop.console.evaluate<[number, number]>(edges);
  await desktop.screens.movePointer(Math.round(left + x), Math.round(top + y));
}

const numberIn = (label: string) =>
  desktop.console.evaluate<number>(
    `[...document.querySelectorAll('label')].find((it) => it.textContent === ${JSON.stringify(label)})?.control.valueAsNumber`,
  );

test('a red light that is pushed up colours the stage where its beam lands', async () => {
  const desk = desktop.console;
  await desk.open('Lighting Control');
  await desk.open('Live Console');
  await expect.poll(() => told('ready')).toBe('true');
  await desk.evaluate(`${AREA}.scrollIntoView({ block: 'end' })`);
  expect(await redWhereItLands()).toBe(0);
  await desk.open('Programmer');
  await desk.slide('Lighting intensity', 100);
  await desk.open('Live Console');
  await expect.poll(() => told('ready')).toBe('true');
  await desk.evaluate(`${AREA}.scrollIntoView({ block: 'end' })`);
  await expect.poll(redWhereItLands).toBeGreaterThan(30);
  await desktop.photograph('stage-view');
});

test('a truss that is dragged carries its light; Escape puts both back; both are there after a restart', async () => {
  const { screens } = desktop;
  const desk = desktop.console;
  await desk.unfoldAlone('Build room and stage');
  await desk.press('Add truss');
  await desk.press('Apply room layout');
  await desk.unfoldAlone('Place and aim lights Wash');
  await desk.select('Fixture mounting stand', 'Truss 1');
  await desk.press('Apply light placement');
  await desk.select('3D element to move', 'Truss 1');
  await desk.press('Top view');
  await desk.flip('Move lights in 3D');
  await expect.poll(() => told('transformElement')).toMatch(/^object:/);
  await desk.evaluate(`${AREA}.scrollIntoView({ block: 'end' })`);

  const start = await labelPlace();
  // The label stands aside while there are arrows. From above, the red one points to the right.
  const arrow = { x: start.x - 85 + 35, y: start.y - 30 };
  async function pull(): Promise<void> {
    let wobble = 0;
    await until('the red arrow to be under the pointer', async () => {
      wobble = 1 - wobble;
      await pointAt({ x: arrow.x + wobble, y: arrow.y });
      return (await told('transformAxis')) === 'X';
    });
    await screens.operate('mousedown', '1');
    await pointAt({ x: arrow.x + 60, y: arrow.y });
    await expect.poll(async () => (await labelPlace()).x - start.x).toBeGreaterThan(50);
  }
  await pull();
  await screens.operate('key', 'Escape');
  await expect.poll(labelPlace).toEqual(start);
  await screens.operate('mouseup', '1');
  await expect.poll(() => told('transformAxis')).toBe('');
  expect(await numberIn('Fixture left / right (m)')).toBe(0);

  await pull();
  await desktop.photograph('stage-view-drag');
  await screens.operate('mouseup', '1');
  await expect.poll(() => numberIn('Fixture left / right (m)')).toBeGreaterThan(1);
  const moved = await numberIn('Fixture left / right (m)');
  await desk.press('Save');
  await desk.reads('Lighting workspace saved');

  await desktop.quit();
  await desktop.start();
  await desktop.console.open('Lighting Control');
  await desktop.console.unfoldAlone('Build room and stage');
  await desktop.console.unfold('Truss 1');
  await expect.poll(() => numberIn('Truss 1 x (m)')).toBe(moved);
  expect(await numberIn('Fixture left / right (m)')).toBe(moved);
});
