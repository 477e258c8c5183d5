import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CompanionStatus } from '../../../shared/lighting/companion-status.ts';
import { wheel } from '../../../shared/lighting/testing/shows.ts';
import { troubles } from '../../shell/engine/troubles.ts';
import { openTestProduction } from '../../testing/production.ts';
import { light, smallRig } from '../testing/rig.ts';
import { lightingConsole } from './lighting-console.ts';
import { tellOfDarkLights } from './tell-of-dark-lights.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const route = {
  protocol: 'sacn',
  address: 1,
  interface: '127.0.0.1',
  destination: '127.0.0.2',
  priority: 100,
} as const;
const status = (change: Partial<CompanionStatus>): CompanionStatus => ({
  version: 1,
  armed: true,
  interfaces: ['127.0.0.1'],
  routes: [{ ...route, universe: 1 }],
  artnetNodes: [],
  ...change,
});

function open() {
  const { engines } = openTestProduction([{ name: 'lights', start: tellOfDarkLights }]);
  const desk = engines.get(lightingConsole);
  const { fixtures, ...rig } = smallRig();
  desk.commitShow({ ...rig, fixtures: [...fixtures, { ...light('Spot', 'generic-dimmer', 1), universe: 3 }] });
  return {
    desk,
    hear: (change: Partial<CompanionStatus>) => desk.link.status.set(status(change)),
    told: () =>
      engines
        .get(troubles)
        .standing.get()
        .map(({ sentence }) => sentence),
  };
}

test('a universe with lights that nothing carries is named until it has a way', () => {
  const { hear, told } = open();
  hear({});
  expect(told()).toEqual(['Universe 3 has no way out']);
  hear({ routes: [1, 3].map((universe) => ({ ...route, universe })) });
  expect(told()).toEqual([]);
});

test.each([
  ['as it begins', '127.0.0.1', '127.0.0.1', true],
  ['to this computer by its other address', '192.168.1.5', '192.168.1.5', true],
  ['by multicast, from the loopback', '127.0.0.1', '239.255.0.1', true],
  ['to a node', '192.168.1.5', '192.168.1.50', false],
  ['to a receiver here that has an address of its own', '127.0.0.1', '127.0.0.2', false],
])('a route %s: whether it is told that no light hears it', (_, from, destination, isTold) => {
  const { hear, told } = open();
  const interfaces = ['127.0.0.1', '192.168.1.5'];
  const only = { ...route, interface: from, destination, universe: 3 };
  hear({ interfaces, routes: [{ ...route, universe: 1 }, only] });
  expect(told()).toEqual(isTold ? ['Universe 3 reaches only this computer: add a route to its lights'] : []);
  hear({ interfaces, routes: [{ ...route, universe: 1 }, only, { ...route, universe: 3 }] });
  expect(told()).toEqual([]);
});

test('masters that keep the stage dark are named, one at a time', () => {
  const { desk, hear, told } = open();
  desk.startEngine();
  hear({ routes: [1, 3].map((universe) => ({ ...route, universe })) });
  desk.setMaster(0);
  expect(told()).toEqual(['The lights’ grand master is at 0']);
  desk.setBlackout(true);
  expect(told()).toEqual(['The lights are blacked out']);
  desk.setBlackout(false);
  desk.setMaster(0.01);
  expect(told()).toEqual([]);
});

test('a light with named choices is named while it keeps the others dark; its profile alone is no matter', () => {
  const { desk, hear, told } = open();
  const profiles = [...desk.show.profiles, wheel];
  const carried = { routes: [1, 3].map((universe) => ({ ...route, universe })) };
  desk.commitShow({ ...desk.show, profiles });
  hear(carried);
  expect(told()).toEqual([]);
  desk.commitShow({ ...desk.show, fixtures: [...desk.show.fixtures, light('Gobo', wheel.id, 100)] });
  expect(told()).toEqual([expect.stringContaining('Gobo has named choices')]);
});

test('output that ended unasked is told with its reason, but not while it comes back by itself, nor after Output Off', () => {
  const { desk, hear, told } = open();
  const routes = [1, 3].map((universe) => ({ ...route, universe }));
  hear({ routes });
  hear({ routes, armed: false });
  vi.advanceTimersByTime(2000);
  hear({ routes });
  vi.advanceTimersByTime(5000);
  expect(told()).toEqual([]);

  hear({ routes, armed: false, error: 'The network card is gone' });
  vi.advanceTimersByTime(3000);
  expect(told()).toEqual(['DMX output ended: The network card is gone']);
  desk.link.status.set(undefined);
  expect(told()).toEqual(['The lighting companion doesn’t answer']);
  hear({ routes, missing: ['The cable is out'] });
  expect(told()).toEqual([]);
  vi.advanceTimersByTime(3000);
  hear({ routes, missing: ['The cable is out'] });
  expect(told()).toEqual(['The cable is out']);
  hear({ routes, armed: false });
  desk.chooseOutput(false);
  expect(told()).toEqual(['DMX output is off']);
});
