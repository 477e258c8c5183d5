// A companion behind its routes, run in the booth's namespace.
import TuyaDevice from 'tuyapi/index.js';
import { settings } from '../../../app/settings.ts';
import { serveCalls } from '../../../e2e/peers/inside.ts';
import type { TuyaBulb } from '../../../e2e/peers/lamps/tuya.ts';
import { newRun } from '../../loopback.ts';
import { companionApp } from '../app.ts';
import { Companion } from '../companion.ts';
import { tuyaCloud } from '../smart/tuya/cloud.ts';

/**
 * Only the "eu" region is redirected, to an address on the private test network. The other regions
 * keep their usual origins.
 */
const cloud = { ...tuyaCloud, eu: 'http://10.77.0.40' };
const options = { folder: '.', oscPort: 0, serial: undefined, simulation: false, hueHardware: true, cloud };
const run = newRun('lighting', 7000, String);
const app = companionApp(run, new Companion(options));
const door = { Host: '127.0.0.1:7000', Origin: settings.serviceOrigin };

let client = 0;
let heartbeat: NodeJS.Timeout | undefined;

/**
 * Calls the routes in memory, without a listening port. `client` is read at each call, so after
 * `newConsole` the running heartbeat also speaks as the new console.
 */
async function ask(path: string, body?: object) {
  const response = await app.request(path, {
    headers: { ...door, Authorization: `Bearer ${run.key}`, 'X-Corvellan-Client': String(client) },
    ...(body && { method: 'POST', body: JSON.stringify(body) }),
  });
  return { code: response.status, text: await response.text() };
}

const calls = {
  ask,
  /** Goes on as another console. It keeps its lease until `fallSilent`. */
  newConsole() {
    client += 1;
    // A second console takes over the running timer instead of adding one. After `fallSilent` the
    // variable is undefined, so the next console starts a fresh timer.
    heartbeat ??= setInterval(() => ask('/status'), 400);
  },
  fallSilent() {
    clearInterval(heartbeat);
    heartbeat = undefined;
  },
  /** The library's client as it comes, which a test bulb has to satisfy. */
  async drivePlainly({ id, ip, key, version }: TuyaBulb, data: object) {
    const device = new TuyaDevice({ id, ip, key, version, issueGetOnConnect: false });
    await device.connect();
    await device.set({ multiple: true, data });
    const read = await device.get({ schema: true });
    device.disconnect();
    return read;
  },
};

/**
 * Lets `openVenue` type its calls through a type import, which doesn't run this program in the
 * test's own process.
 */
export type BoothCalls = typeof calls;
serveCalls(calls);
