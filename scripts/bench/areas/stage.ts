import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { newLightingShow } from '../../../app/shared/lighting/show.ts';
import { defaultStageRoom, type RoomObject, type StageRoom } from '../../../app/shared/lighting/stage-room.ts';
import { RigModel } from '../../../app/ui/fixtures/engine/stage/rig-model.ts';
import { RoomModel } from '../../../app/ui/fixtures/engine/stage/room-model.ts';
import { addRoomObject, withObject } from '../../../app/ui/fixtures/model/stage/room-edits.ts';
import { consoleStorageKey } from '../../../app/ui/lighting/model/storage-keys.ts';
import { light } from '../../../app/ui/lighting/testing/rig.ts';
import { Desktop, operator } from '../../../e2e/desktop.ts';
import type { Page } from '../../../e2e/door.ts';
import { until } from '../../../e2e/patience.ts';
import { print } from '../measure.mjs';

const SECONDS = 5;
const kinds: readonly RoomObject['kind'][] = ['seating', 'truss', 'box'];

/** Seating, trusses and boxes spread over the hall, and a scene that takes a minute to bring all lights up. */
function hall(lights: number, objects: number) {
  let stageRoom: StageRoom = defaultStageRoom;
  for (let index = 0; index < objects; index += 1) {
    const kind = kinds[index % kinds.length] ?? 'box';
    const place = { x: ((index * 2.3) % 8) - 4, y: kind === 'truss' ? 6 : 0, z: 7 + ((index * 1.7) % 13) };
    stageRoom = withObject(addRoomObject(stageRoom, kind, String(index)), `room-${index}`, place);
  }
  const fixtures = Array.from({ length: lights }, (_, index) => ({
    ...light(`light-${index}`, 'generic-3', 1 + 3 * (index % 128)),
    ...{ universe: 1 + Math.floor(index / 128), x: (index % 12) / 11, y: (index % 5) / 4 },
  }));
  const lookAt = (intensity: number) =>
    Object.fromEntries(fixtures.map(({ id }, index) => [id, { intensity, red: 1, blue: index % 2 }]));
  const scenes = [
    { id: 'half', name: 'Half', fadeMs: 0, favorite: false, look: lookAt(0.5) },
    { id: 'rise', name: 'Rise', fadeMs: 60_000, favorite: false, look: lookAt(1) },
  ];
  return { ...newLightingShow(), stageRoom, fixtures, scenes };
}

/** How often a page calls a method of its canvases. */
const callsPerSecond = (page: Page, context: string, method: string) =>
  page.evaluate<number>(`new Promise((resolve) => {
    const { prototype } = ${context};
    const own = prototype.${method};
    const frames = new Set();
    prototype.${method} = function (...given) {
      frames.add(document.timeline.currentTime);
      return own.apply(this, given);
    };
    setTimeout(() => {
      prototype.${method} = own;
      resolve(frames.size / ${SECONDS});
    }, ${SECONDS * 1000});
  })`);

function beamsOfLargestRoom(): void {
  const show = hall(512, 128);
  const rig = new RigModel(show.fixtures, new RoomModel(show.stageRoom));
  const times = Array.from({ length: 21 }, (_, frame) => {
    const look = Object.fromEntries(
      show.fixtures.map(({ id }, index) => [id, { intensity: 1, tilt: 0.5 + ((index + frame) % 20) / 80 }]),
    );
    const stage = { show, look, master: 1, groupMasters: {}, blackout: false };
    const began = performance.now();
    rig.update({ ...stage, selected: [], simulation: false, beams: true, group: '*' }, []);
    return performance.now() - began;
  });
  print('Beams of 512 lights among 128 objects, median ms', times.sort((a, b) => a - b)[10] ?? 0, 'at most 40');
}

export async function measure(): Promise<void> {
  beamsOfLargestRoom();
  const desktop = await Desktop.open(mkdtempSync(join(tmpdir(), 'bench-stage-')));
  try {
    await desktop.start();
    await desktop.keep({ [consoleStorageKey(operator.email)]: JSON.stringify(hall(24, 9)) });
    await desktop.createAccount();
    await desktop.sendProgram();
    const { console: desk, projector } = desktop;
    const backgroundRate = () => callsPerSecond(projector, 'CanvasRenderingContext2D', 'drawImage');
    const stageRate = () => callsPerSecond(desk, 'WebGL2RenderingContext', 'fenceSync');
    async function watch(scene: string): Promise<void> {
      await desk.open('Programmer');
      await desk.press(scene);
      await desk.open('Live Console');
      await until('the room', () => desk.evaluate<boolean>(`document.querySelector('[data-ready]') !== null`));
      await desk.evaluate(`document.querySelector('[data-ready]').scrollIntoView({ block: 'end' })`);
      await wait(3000);
    }

    await desk.open('Lighting Control');
    await desk.flip('Lighting engine / Output On when ready');
    await watch('Half');
    print('A steady look, frames a second', await stageRate(), 'none');
    await watch('Rise');
    const [beside, drawn] = await Promise.all([backgroundRate(), stageRate()]);
    await desk.flip('Stage lighting simulation');
    await wait(8000);
    await desktop.photograph('stage-simulation');
    await desk.open('Diagnostics');
    await wait(2000);
    print('24 lights fading, frames a second', drawn, '');
    print('  a moving background, of its rate without the view', beside / (await backgroundRate()), 'at least 0.60');
  } finally {
    await desktop.close();
    rmSync(desktop.folder, { recursive: true, force: true });
  }
}
