import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { SecretStore } from '../../platform/platform.ts';
import { idFor } from '../address.ts';
import { PtzCameras } from '../ptz-cameras.ts';
import { cameraLogin, OnvifCamera } from './onvif-camera.ts';

const identity = 'urn:uuid:pulpit';

/** A camera on this computer that every search finds, and hosts that keep their store in one folder. */
export async function openCameras() {
  const camera = new OnvifCamera();
  await once(camera.server.listen(0), 'listening');
  const directory = mkdtempSync(join(tmpdir(), 'cameras-'));
  onTestFinished(() => {
    camera.close();
    rmSync(directory, { recursive: true });
  });
  const world = { hosts: ['127.0.0.1'], isLocked: false, searches: 0 };
  const secrets: SecretStore = {
    isSecure: async () => true,
    seal: async (text) => Buffer.from(text).toString('hex'),
    unseal: async (sealed) => (world.isLocked ? undefined : Buffer.from(sealed, 'hex').toString()),
  };
  async function discover() {
    world.searches += 1;
    const { port } = camera.server.address() as AddressInfo;
    const addresses = world.hosts.map((host) => `http://${host}:${port}/onvif/device_service`);
    return addresses.map((url) => ({ url, name: 'Network camera', identity }));
  }
  const start = () => new PtzCameras({ directory, secrets, discover, allowLoopback: true });
  const [cameras, id] = [start(), idFor(identity)];
  await cameras.handle({ op: 'scan' });
  const ask = (op: string, fields = {}) => cameras.handle({ op, id, ...fields });
  const connect = (fields = {}) => ask('connect', { ...cameraLogin, remember: true, ...fields });
  return { camera, cameras, id, ask, connect, start, world, file: join(directory, 'ptz-cameras.v1.json') };
}
