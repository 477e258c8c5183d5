/*
 * Sets up what a test needs around a real `Companion`: a temporary folder, the companion behind
 * its routes, and a UDP receiver for its DMX packets. Requests go to the app in memory with the
 * headers of a console, and a heartbeat keeps that console present until `fallSilent`. Each helper
 * registers its own cleanup with the running test, so they have to be called from within one.
 */
import { randomInt } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { settings } from '../../../app/settings.ts';
import type { CompanionStatus, DmxRoute } from '../../../app/shared/lighting/companion-status.ts';
import type { DmxProtocol } from '../../../app/shared/lighting/dmx-protocols.ts';
import type { LightingEngineCommand } from '../../../app/shared/lighting/protocol.ts';
import type { LightingShow } from '../../../app/shared/lighting/show.ts';
import { newRun } from '../../loopback.ts';
import { companionApp } from '../app.ts';
import { Companion, type CompanionOptions } from '../companion.ts';
import { bindSocket } from '../network/sockets.ts';
import { dmxWires } from '../network/wires.ts';

export function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'companion-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

/** A companion behind its routes, and a console that reads its status as often as a real one. */
export async function openCompanion(options?: Partial<CompanionOptions>) {
  // The options come last, so a test can replace any default, including the folder.
  const companion = new Companion({
    folder: newFolder(),
    oscPort: 0,
    serial: undefined,
    simulation: false,
    ...options,
  });
  const run = newRun('lighting', 7000, String);
  const app = companionApp(run, companion);
  const door = { Host: '127.0.0.1:7000', Origin: settings.serviceOrigin };

  // A test can pass another `client` to act as a second console, or another `bearer` to try a
  // different key.
  const ask = async (path: string, body?: unknown, { client = 'first', bearer = run.key } = {}) => {
    const response = await app.request(path, {
      headers: { ...door, Authorization: `Bearer ${bearer}`, 'X-Corvellan-Client': client },
      ...(body !== undefined && { method: 'POST', body: JSON.stringify(body) }),
    });
    return { code: response.status, text: await response.text() };
  };
  // Expects the empty answer of a plain success. For a route that returns data, or for a refusal,
  // use `ask`.
  const order = async (path: string, body: unknown = {}) =>
    expect(await ask(path, body)).toEqual({ code: 200, text: '{}' });
  const status = async (client = 'first'): Promise<CompanionStatus> =>
    JSON.parse((await ask('/status', undefined, { client })).text);

  // These requests use the default client, so they keep only the console "first" alive.
  const heartbeat = setInterval(() => ask('/status'), 400);
  const fallSilent = () => clearInterval(heartbeat);
  onTestFinished(() => {
    fallSilent();
    return companion.close();
  });

  // Asks again until the companion agrees, so a refusal at first doesn't fail the test at once.
  const arm = () => expect.poll(() => ask('/arm', { confirm: true })).toEqual({ code: 200, text: '{}' });
  // The show must be there before commands can refer to it. Arming comes last, so output begins
  // with the finished look.
  async function play(show: LightingShow, ...commands: readonly LightingEngineCommand[]): Promise<void> {
    await order('/show', show);
    for (const command of commands) await order('/command', command);
    await arm();
  }
  return { companion, ask, order, status, arm, play, fallSilent };
}

/** A receiver at a loopback address of its own, since the protocols' ports are fixed. */
export async function openReceiver(protocol: DmxProtocol, more?: Partial<DmxRoute>) {
  const destination = `127.${randomInt(1, 255)}.${randomInt(1, 255)}.${randomInt(1, 255)}`;
  const socket = await bindSocket(destination, dmxWires[protocol].port, { shared: true });
  // The caller gets this same array, which grows as packets arrive, so tests should poll it.
  const packets: Buffer[] = [];
  socket.on('message', (packet) => packets.push(packet));
  onTestFinished(() => void socket.close());
  const route = { universe: 1, protocol, address: 258, interface: '127.0.0.1', destination, priority: 100, ...more };
  return { route, packets };
}
