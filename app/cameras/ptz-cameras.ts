import type { SecretStore } from '../platform/platform.ts';
import { orUndo } from '../shared/endings.ts';
import { type PtzCameraInfo, type PtzCameraList, UNNAMED_CAMERA } from '../shared/ptz.ts';
import type { Loose } from '../shared/record.ts';
import { Refusal, refuseUnless } from '../shared/refusal.ts';
import { idFor, type Login, text, typedEndpoint } from './address.ts';
import { readControls } from './camera-controls.ts';
import { MOST_CAMERAS, type PtzCameraRecord, PtzCameraStore, type PtzCandidate } from './camera-store.ts';
import { OnvifClient } from './onvif/client.ts';
import { discover, type Sighting } from './onvif/discovery.ts';
import { PtzSession } from './ptz-session.ts';
import { streamAddress } from './stream-address.ts';

type Options = {
  readonly directory: string;
  readonly secrets: SecretStore;
  /** The self-check: saved cameras are listed, and none is contacted. */
  readonly audit?: boolean;
  readonly discover?: () => Promise<readonly Sighting[]>;
  readonly allowLoopback?: boolean;
};

export type VideoSource = { readonly url: string; readonly auth: Login };

const BETWEEN_SCANS_MS = 4000;
const NO_CONNECTION = 'Camera could not connect. Check its ONVIF login, network connection, and camera permissions.';
const NOT_SAVED = 'Camera is no longer saved.';
const NOT_CONNECTED = 'Connect this camera in PTZ cameras first.';

/** Network cameras that pan, tilt and zoom: finds them, keeps them, and connects them. */
export class PtzCameras {
  /** False while the operator works in another program: the end of a move might never be heard. */
  motionAllowed = true;
  onVideoDisconnect: (id: string) => void = () => {};
  readonly #options: Options;
  readonly #store: PtzCameraStore;
  readonly #candidates = new Map<string, PtzCandidate>();
  readonly #sessions = new Map<string, PtzSession>();
  readonly #connecting = new Set<string>();
  /** The operator has disconnected these: no picture connects them again. */
  readonly #videoDisabled = new Set<string>();
  #loaded: Promise<void> | undefined;
  #scanning: Promise<void> | undefined;
  #scanAt = Number.NEGATIVE_INFINITY;
  /** A picture asks for the keyring once, not with each of its attempts. */
  #hasPictureAsked = false;
  #isClosed: boolean;

  constructor(options: Options) {
    this.#options = options;
    this.#store = new PtzCameraStore(options.directory, options.secrets);
    this.#isClosed = options.audit ?? false;
  }

  async handle(request: Loose): Promise<PtzCameraList | { readonly ok: true }> {
    const { op } = request;
    const id = text(request.id);
    refuseUnless(typeof op === 'string', 'Invalid PTZ request.');
    await this.#load();
    if (op === 'list') return this.#list();
    refuseUnless(!this.#isClosed, 'PTZ control unavailable.');
    if (op === 'manual') return this.#manual(text(request.address, 1024));
    if (op === 'move') return this.#move(id, request);
    if (op === 'scan') await this.#scan();
    else if (op === 'connect') await this.#connect(id, request);
    else if (op === 'stop') await this.#sessions.get(id)?.stop();
    else await this.#change(this.#saved(id), request);
    return this.#list();
  }

  /** Connects a camera whose login is remembered by itself: its picture comes back after a new start. */
  async videoSource(id: string): Promise<VideoSource> {
    await this.#load();
    refuseUnless(
      !this.#isClosed && !this.#videoDisabled.has(id),
      'Reconnect this camera in PTZ cameras.',
      'camera-not-connected',
    );
    const { secret } = this.#saved(id);
    if (!this.#sessions.has(id)) {
      refuseUnless(secret !== undefined, NOT_CONNECTED, 'camera-not-connected');
      const how = this.#hasPictureAsked ? 'unasked' : 'asking';
      this.#hasPictureAsked = true;
      const login = await this.#store.unseal(secret, how);
      refuseUnless(login !== undefined, NOT_CONNECTED, 'camera-not-connected');
      await this.#scan();
      await this.#connect(id, {});
    }
    // A failed one will do: a stop that went unheard while the cable was out must not keep the picture away.
    const session = this.#sessions.get(id);
    refuseUnless(session !== undefined, 'Reconnect this camera first.', 'camera-not-connected');
    const { hostname } = new URL(this.#saved(id).url);
    return { url: await streamAddress(session.client, session.controls.profiles, hostname), auth: session.auth };
  }

  /** By which the camera is connected. */
  loginOf(id: string): Login | undefined {
    return this.#sessions.get(id)?.auth;
  }

  async endHolds(): Promise<void> {
    const held = [...this.#sessions.values()].filter(({ isHeld }) => isHeld);
    await Promise.all(held.map((session) => session.stop()));
  }

  async close(): Promise<void> {
    this.#isClosed = true;
    await Promise.all([...this.#sessions.keys()].map((id) => this.#endSession(id)));
  }

  #load(): Promise<void> {
    this.#loaded ??= this.#store.load(this.#options.allowLoopback ?? false);
    return this.#loaded;
  }

  async #list(): Promise<PtzCameraList> {
    const secureStorage = await this.#options.secrets.isSecure();
    const { records, loadError } = this.#store;
    const unsaved = [...this.#candidates.values()].filter(({ id }) => !records.has(id));
    return {
      cameras: [...records.values()].map((record) => infoOf(record, this.#sessions.get(record.id))),
      discovered: unsaved.map(({ id, name }) => ({ id, name })),
      secureStorage,
      error: loadError,
    };
  }

  #saved(id: string): PtzCameraRecord {
    const record = this.#store.records.get(id);
    refuseUnless(record !== undefined, NOT_SAVED, 'camera-not-connected');
    return record;
  }

  #live(id: string): PtzSession {
    const session = this.#sessions.get(id);
    refuseUnless(session?.failed === false, 'Reconnect this camera first.');
    return session;
  }

  async #endSession(id: string): Promise<void> {
    const session = this.#sessions.get(id);
    this.#sessions.delete(id);
    await session?.close();
  }

  async #move(id: string, request: Loose): Promise<{ readonly ok: true }> {
    const session = this.#live(id);
    refuseUnless(this.motionAllowed, 'Return to Corvellan to control the camera.');
    await session.move(request);
    return { ok: true };
  }

  async #change(record: PtzCameraRecord, request: Loose): Promise<void> {
    const { id } = record;
    switch (request.op) {
      case 'rename':
        refuseUnless(text(request.name) !== '', 'Give this camera a name.');
        return this.#store.put({ ...record, name: text(request.name) });
      case 'video':
        return this.#store.put({ ...record, videoDeviceId: text(request.deviceId, 512) });
      case 'remove':
        this.#store.remove(id);
        return this.#disconnect(id);
      case 'disconnect':
        return this.#disconnect(id);
      default:
        return this.#live(id).act(request);
    }
  }

  #disconnect(id: string): Promise<void> {
    this.#videoDisabled.add(id);
    this.onVideoDisconnect(id);
    return this.#endSession(id);
  }

  async #scan(): Promise<void> {
    if (!this.#scanning && performance.now() - this.#scanAt >= BETWEEN_SCANS_MS) {
      this.#scanAt = performance.now();
      this.#scanning = this.#search().finally(() => {
        this.#scanning = undefined;
      });
    }
    await this.#scanning;
  }

  async #search(): Promise<void> {
    const sightings = await (this.#options.discover ?? discover)().catch(() => {
      throw new Refusal(
        'Camera search could not finish. Check your Wi-Fi or Ethernet connection and Local Network permission.',
      );
    });
    // A new address that can't be saved is seen again by the next search.
    await Promise.allSettled(sightings.map((sighting) => this.#note(sighting, sightings)));
  }

  async #note(sighting: Sighting, all: readonly Sighting[]): Promise<void> {
    const { url, identity } = sighting;
    const id = idFor(identity || url);
    const saved = this.#store.records.get(id);
    // Somebody has typed its address before: it goes by that.
    if (!saved && this.#knownAt(url)?.id === idFor(url)) return;
    this.#candidates.set(id, { id, ...sighting });
    // One that answers at two addresses, as by cable and by Wi-Fi, stays at its own.
    if (!saved || all.some((other) => other.identity === identity && other.url === saved.url)) return;
    // Anybody on the network can answer in a camera's name, and would get its login and its place on Program.
    if (await this.#sessions.get(id)?.isThere()) return;
    // Anew: meanwhile it may have been renamed or removed.
    const camera = this.#store.records.get(id);
    if (camera) this.#store.put({ ...camera, url });
    await this.#endSession(id);
  }

  async #manual(typed: string): Promise<PtzCameraList> {
    const url = await typedEndpoint(typed, this.#options.allowLoopback ?? false).catch(() => {
      throw new Refusal('Could not find that local camera address. Use its camera address or ONVIF service URL.');
    });
    // What was typed for that camera before, and isn't saved, was a mistake.
    const before = this.#knownAt(url);
    if (before && before.identity === undefined && !this.#store.records.has(before.id)) {
      this.#candidates.delete(before.id);
    }
    // Found by a search it goes by an identity of its own, which nobody types.
    const known = this.#knownAt(url);
    const id = known?.id ?? idFor(url);
    if (!known) this.#candidates.set(id, { id, url, name: UNNAMED_CAMERA });
    return { ...(await this.#list()), id };
  }

  #knownAt(url: string): PtzCandidate | undefined {
    const { host } = new URL(url);
    const all = [...this.#store.records.values(), ...this.#candidates.values()];
    return all.find((camera) => new URL(camera.url).host === host);
  }

  #connectable(id: string): PtzCandidate & Partial<PtzCameraRecord> {
    const { records } = this.#store;
    const camera = records.get(id) ?? this.#candidates.get(id);
    refuseUnless(!this.#isClosed, 'PTZ connection unavailable.');
    refuseUnless(camera !== undefined, 'Find cameras first, then select one.');
    refuseUnless(records.has(id) || records.size < MOST_CAMERAS, 'Up to 16 PTZ cameras can be saved.');
    return camera;
  }

  async #connect(id: string, request: Loose): Promise<void> {
    this.#connectable(id);
    if (this.#sessions.get(id)?.failed === false) return;
    refuseUnless(!this.#connecting.has(id), 'Camera is already connecting.');
    refuseUnless(this.#connecting.size < 2, 'Wait for the other camera to connect.');
    this.#connecting.add(id);
    try {
      await this.#endSession(id);
      await this.#openSession(id, request);
    } catch (problem) {
      throw problem instanceof Refusal ? problem : new Refusal(NO_CONNECTION, 'camera-not-connected');
    } finally {
      this.#connecting.delete(id);
    }
  }

  async #openSession(id: string, request: Loose): Promise<void> {
    const wasSaved = this.#store.records.has(id);
    const { url, secret: remembered } = this.#connectable(id);
    const auth = await this.#loginFor(request, remembered);
    const client = new OnvifClient(url, auth);
    const open = async (): Promise<void> => {
      const controls = await readControls(client);
      const remembers = (request.remember ?? !!remembered) && (await this.#options.secrets.isSecure());
      const secret = remembers ? await this.#store.seal(auth) : undefined;
      // Anew: meanwhile it may have been renamed or removed, and others saved.
      const camera = wasSaved ? this.#saved(id) : this.#connectable(id);
      refuseUnless(!this.#isClosed, NO_CONNECTION, 'camera-not-connected');
      const name = text(request.name) || (camera.name === UNNAMED_CAMERA ? controls.model : camera.name);
      this.#store.put({ videoDeviceId: '', ...camera, name: name || 'PTZ camera', secret });
      this.#sessions.set(id, new PtzSession(client, auth, controls));
      this.#videoDisabled.delete(id);
    };
    await orUndo(open, () => client.close());
  }

  async #loginFor({ username, password }: Loose, remembered: string | undefined): Promise<Login> {
    if (username !== undefined || !remembered) {
      return { username: text(username, 160), password: String(password ?? '').slice(0, 1024) };
    }
    const login = await this.#store.unseal(remembered, 'asking');
    refuseUnless(
      login !== undefined,
      'The saved login is locked. Unlock your keyring, or type the login again.',
      'camera-not-connected',
    );
    return login;
  }
}

function infoOf({ id, name, videoDeviceId, secret }: PtzCameraRecord, session: PtzSession | undefined): PtzCameraInfo {
  return {
    id,
    name,
    connected: session?.failed === false,
    videoDeviceId,
    remembered: secret !== undefined,
    capabilities: session?.controls.capabilities ?? {},
    presets: session?.presets ?? [],
    model: session?.controls.model ?? '',
    warning: session?.warning ?? '',
  };
}
