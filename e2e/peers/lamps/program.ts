// Runs in the stage's namespace.
import { execFileSync } from 'node:child_process';
import { serveCalls } from '../inside.ts';
import { openHue } from './hue.ts';
import type { Lamp } from './lamp.ts';
import { openLifx } from './lifx.ts';
import { openTuya, type TuyaBulb } from './tuya.ts';
import { openTuyaCloud, type TuyaProject } from './tuya-cloud.ts';
import { openWled } from './wled.ts';

const lamps = new Map<string, Lamp>();

const address = (change: 'add' | 'delete', ip: string) =>
  void execFileSync('ip', ['address', change, `${ip}/24`, 'dev', 'eth0']);

async function install(ip: string, open: () => Promise<Lamp>): Promise<void> {
  address('add', ip);
  lamps.set(ip, await open());
}

const calls = {
  wled: (ip: string, mac: string, name: string) => install(ip, () => openWled(ip, mac, name)),
  lifx: (ip: string, id: string, label: string) => install(ip, () => openLifx(ip, id, label)),
  tuya: (bulb: TuyaBulb) => install(bulb.ip, () => openTuya(bulb)),
  tuyaCloud: (ip: string, project: TuyaProject) => install(ip, () => openTuyaCloud(ip, project)),
  hue: (ip: string) => install(ip, () => openHue(ip)),

  state: (ip: string) => lamps.get(ip)?.state,
  change: (ip: string, state: object) => void Object.assign(lamps.get(ip)?.state ?? {}, state),
  /** Since the last time that it was asked. */
  heard: (ip: string) => lamps.get(ip)?.heard.splice(0),
  /** Nothing answers at its address, and nobody is told. */
  unplug: (ip: string) => address('delete', ip),
  plugIn: (ip: string) => address('add', ip),
};

export type LampCalls = typeof calls;
serveCalls(calls);
