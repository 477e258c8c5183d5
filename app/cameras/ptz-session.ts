import { inTurn } from '../shared/in-turn.ts';
import type { PtzPreset } from '../shared/ptz.ts';
import type { Loose } from '../shared/record.ts';
import { Refusal, refuseUnless } from '../shared/refusal.ts';
import { Alarm } from '../shared/waiting.ts';
import { type Login, text } from './address.ts';
import { type CameraControls, cleanPresets, velocity } from './camera-controls.ts';
import type { OnvifClient, Velocity } from './onvif/client.ts';

/** A held control is told again more than three times within this. */
const LEASE_MS = 650;

const UNSAFE =
  'Continuous movement is unavailable because this camera requires a longer movement timeout. Use its saved shots.';
const ACTION_FAILED = 'That camera action could not finish. Check its connection and supported controls.';

/** A connected camera. It gets its commands one at a time, and moves only while somebody keeps asking. */
export class PtzSession {
  readonly client: OnvifClient;
  readonly auth: Login;
  readonly controls: CameraControls;
  presets: readonly PtzPreset[];
  warning: string;
  /** A move or a stop has failed: nobody knows where the camera points until it is connected again. */
  failed = false;
  readonly #queue = inTurn();
  /** The gesture that may move the camera. */
  #motion: string | undefined;
  #movePending = false;
  readonly #lease = new Alarm();

  constructor(client: OnvifClient, auth: Login, controls: CameraControls) {
    this.client = client;
    this.auth = auth;
    this.controls = controls;
    this.presets = controls.presets;
    this.warning = controls.timeoutMs === undefined ? UNSAFE : '';
  }

  /** Somebody holds a control, and the camera turns until they let go. */
  get isHeld(): boolean {
    return this.#motion !== undefined;
  }

  async move(request: Loose): Promise<void> {
    const { gesture, begin } = request;
    refuseUnless(typeof gesture === 'string' && /^[\w-]{8,80}$/.test(gesture), 'Invalid control gesture.');
    const speeds = this.#velocityOf(request);
    if (begin === true) this.#motion = gesture;
    if (this.#motion !== gesture) return;
    this.#lease.set(LEASE_MS, () => void this.stop());
    const { timeoutMs } = this.controls;
    if (this.#movePending || timeoutMs === undefined) return;
    this.#movePending = true;
    try {
      await this.#queue(async () => this.#motion === gesture && this.client.continuousMove(speeds, timeoutMs));
    } catch {
      this.failed = true;
      await this.stop();
      throw new Refusal('Camera movement failed. Check its connection.');
    } finally {
      this.#movePending = false;
    }
  }

  /** Never fails: a stop that wasn't confirmed becomes the warning. */
  async stop(): Promise<void> {
    this.#lease.stop();
    this.#motion = undefined;
    try {
      await this.#queue(() => this.client.stop());
      this.warning = '';
    } catch {
      this.failed = true;
      this.warning = 'Stop could not be confirmed. Check the camera connection.';
    }
  }

  /** Whether the camera that was connected still stands at its address: a router may have given that to another. */
  async isThere(): Promise<boolean> {
    const { serial } = this.controls;
    const about = await this.client.deviceInformation().catch(() => undefined);
    return serial !== '' && text(about?.serialNumber) === serial;
  }

  /** Goes home, goes to a preset, or saves one. */
  async act(request: Loose): Promise<void> {
    await this.stop();
    await this.#queue(() => this.#perform(request)).catch(() => {
      throw new Refusal(ACTION_FAILED);
    });
  }

  async close(): Promise<void> {
    await this.stop();
    this.client.close();
  }

  async #perform(request: Loose): Promise<void> {
    const { client, presets } = this;
    const { capabilities } = this.controls;
    if (request.op === 'home' && capabilities.home) return client.gotoHome();
    refuseUnless(capabilities.presets, ACTION_FAILED);
    const preset = presets.find(({ token }) => token === request.token);
    if (request.op === 'preset-go' && preset) return client.gotoPreset(preset.token);
    const name = text(request.name, 60);
    const isNew = presets.every((other) => other.name.toLowerCase() !== name.toLowerCase());
    refuseUnless(request.op === 'preset-save' && name !== '' && isNew, ACTION_FAILED);
    await client.setPreset(name);
    this.presets = cleanPresets(await client.presets());
  }

  #velocityOf(request: Loose): Velocity {
    const { node, capabilities } = this.controls;
    const x = velocity(request.pan, node?.panTilt?.xRange);
    const y = velocity(request.tilt, node?.panTilt?.yRange);
    const zoom = velocity(request.zoom, node?.zoom?.xRange);
    const isSupported = (capabilities.panTilt || (!x && !y)) && (capabilities.zoom || !zoom);
    refuseUnless(isSupported, 'This movement is not supported by the camera.');
    return {
      ...(capabilities.panTilt && { panTilt: { x, y, space: node?.panTilt?.uri } }),
      ...(capabilities.zoom && { zoom: { x: zoom, space: node?.zoom?.uri } }),
    };
  }
}
