import type { Agent } from 'node:http';
import { Cam } from 'onvif';
import { asRecord, type Loose } from '../../shared/record.ts';
import type { Login } from '../address.ts';
import { impatientAgent, REQUEST_MS } from './impatient-agent.ts';

export type Range = { readonly min: number; readonly max: number };
export type VelocitySpace = { readonly uri: string; readonly xRange: Range; readonly yRange: Range };

export type MediaProfile = {
  readonly token: string;
  readonly video?: { readonly encoding: string; readonly width?: number; readonly height?: number };
  readonly ptz?: { readonly token: string; readonly node: string; readonly panTilt: boolean; readonly zoom: boolean };
};

export type PtzNode = {
  readonly token: string;
  readonly panTilt?: VelocitySpace;
  readonly zoom?: VelocitySpace;
  readonly home: boolean;
  readonly mostPresets: number;
};

export type Velocity = {
  readonly panTilt?: { readonly x: number; readonly y: number; readonly space?: string };
  readonly zoom?: { readonly x: number; readonly space?: string };
};

/** The camera has not answered at all, not even to refuse. */
export class Silence extends Error {}

type Done = (problem: unknown, reply?: unknown) => void;

/** The library writes its values into requests as they are. */
const xml = (value: string): string => value.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);

/** It gives a list of one as that one, and numerals as numbers. */
const first = (value: unknown): unknown => [value].flat()[0];
const tokenOf = (element: unknown): string => String(asRecord(asRecord(element).$).token ?? '');
const numberOr = <T>(value: unknown, otherwise: T): number | T => (typeof value === 'number' ? value : otherwise);

/** One camera, spoken to at one address whatever others it advertises. The only place that knows the library's ways. */
export class OnvifClient {
  /** Moves and presets concern this media profile. */
  profileToken = '';
  readonly #cam: Cam;
  readonly #agent: Agent;
  #isClosed = false;

  constructor(address: string, { username, password }: Login) {
    const { protocol, hostname, port, pathname, search } = new URL(address);
    const useSecure = protocol === 'https:';
    this.#agent = impatientAgent(useSecure);
    const place = { hostname, port: Number(port), path: pathname + search, useSecure, preserveAddress: true };
    const cam = new Cam({ ...place, username, password, agent: this.#agent, autoconnect: false });
    // In the envelope alone: a Digest header wants both as they were typed. Cameras hash a password as UTF-8.
    const signing = {
      username: { value: xml(username) },
      password: { value: Buffer.from(password).toString('latin1') },
    };
    cam._envelopeHeader = cam._envelopeHeader.bind(Object.create(cam, signing));
    this.#cam = cam;
  }

  /** Step by step: the library's own `connect` hides a refused login, and never ends for some devices. */
  async connect(): Promise<{ readonly hasPtz: boolean; readonly profiles: readonly MediaProfile[] }> {
    const cam = this.#cam;
    await this.#ask((done) => cam.getSystemDateAndTime(done));
    await this.#ask((done) => cam.getServices(false, done)).catch(() => this.#ask((done) => cam.getCapabilities(done)));
    const { media, media2, ptz } = asRecord(cam.uri);
    Object.assign(cam, { media2Support: !media && !!media2 });
    const profiles = media || media2 ? await this.#ask((done) => cam.getProfiles(done)) : [];
    return { hasPtz: !!ptz, profiles: [profiles].flat().map(readProfile) };
  }

  async deviceInformation(): Promise<Loose> {
    return asRecord(await this.#ask((done) => this.#cam.getDeviceInformation(done)));
  }

  async nodes(): Promise<readonly PtzNode[]> {
    const nodes = asRecord(await this.#ask((done) => this.#cam.getNodes(done)));
    return Object.entries(nodes).map(([token, node]) => readNode(token, asRecord(node)));
  }

  async presets(): Promise<readonly { readonly token: string; readonly name: unknown }[]> {
    // Its result goes by names, and loses those that are the same.
    await this.#ask((done) => this.#cam.getPresets(this.#profile, done));
    return Object.entries(asRecord(this.#cam.presets)).map(([token, it]) => ({ token, name: asRecord(it).name }));
  }

  /** How long a move may be told to last, as ISO 8601 durations. */
  async timeoutRange(configuration: string): Promise<{ readonly min: string; readonly max: string }> {
    const options = await this.#ask((done) => this.#cam.getConfigurationOptions(xml(configuration), done));
    const { min, max } = asRecord(asRecord(options).ptzTimeout);
    return { min: String(first(min)), max: String(first(max)) };
  }

  async continuousMove({ panTilt, zoom }: Velocity, timeout: number): Promise<void> {
    const move = {
      ...this.#profile,
      ...(panTilt ? { x: panTilt.x, y: panTilt.y } : { onlySendZoom: true }),
      ...(zoom ? { zoom: zoom.x } : { onlySendPanTilt: true }),
      timeout,
    };
    // Added apart: the library declares them as numbers.
    if (panTilt?.space) Object.assign(move, { xyspace: xml(panTilt.space) });
    if (zoom?.space) Object.assign(move, { zoomspace: xml(zoom.space) });
    await this.#ask((done) => this.#cam.continuousMove(move, done));
  }

  async stop(): Promise<void> {
    await this.#ask((done) => this.#cam.stop({ ...this.#profile, panTilt: true, zoom: true }, done));
  }

  async gotoHome(): Promise<void> {
    await this.#ask((done) => this.#cam.gotoHomePosition(this.#profile, done));
  }

  async gotoPreset(token: string): Promise<void> {
    await this.#ask((done) => this.#cam.gotoPreset({ ...this.#profile, preset: xml(token) }, done));
  }

  async setPreset(name: string): Promise<void> {
    await this.#ask((done) => this.#cam.setPreset({ ...this.#profile, presetName: xml(name) }, done));
  }

  async streamUri(profile: string): Promise<string> {
    // The library asks the second media service for "RtspUnicast" when it is told UDP.
    const protocol = asRecord(this.#cam).media2Support ? 'UDP' : 'RTSP';
    const wish = { profileToken: xml(profile), stream: 'RTP-Unicast', protocol } as const;
    return String(asRecord(await this.#ask((done) => this.#cam.getStreamUri(wish, done))).uri ?? '').trim();
  }

  close(): void {
    this.#isClosed = true;
    this.#agent.destroy();
  }

  get #profile() {
    return { profileToken: xml(this.profileToken) };
  }

  /** With a deadline of its own: after a reply that was cut off, the library never calls back. */
  #ask(request: (done: Done) => void): Promise<unknown> {
    if (this.#isClosed) return Promise.reject(new Silence());
    let deadline: NodeJS.Timeout | undefined;
    return new Promise((resolve, reject) => {
      deadline = setTimeout(() => reject(new Silence()), REQUEST_MS);
      request((problem, reply) => {
        if (problem) reject(asRecord(problem).code ? new Silence() : problem);
        else resolve(reply);
      });
    }).finally(() => clearTimeout(deadline));
  }
}

function readProfile(profile: unknown): MediaProfile {
  const { videoEncoderConfiguration, PTZConfiguration } = asRecord(profile);
  const { encoding, resolution } = asRecord(videoEncoderConfiguration);
  const { width, height } = asRecord(resolution);
  const ptz = asRecord(PTZConfiguration);
  return {
    token: tokenOf(profile),
    ...(!!videoEncoderConfiguration && {
      video: { encoding: String(encoding), width: numberOr(width, undefined), height: numberOr(height, undefined) },
    }),
    ...(!!PTZConfiguration && {
      ptz: {
        token: tokenOf(ptz),
        node: String(ptz.nodeToken),
        panTilt: !!ptz.defaultContinuousPanTiltVelocitySpace,
        zoom: !!ptz.defaultContinuousZoomVelocitySpace,
      },
    }),
  };
}

function readNode(token: string, { supportedPTZSpaces, homeSupported, maximumNumberOfPresets }: Loose): PtzNode {
  const spaces = asRecord(supportedPTZSpaces);
  return {
    token,
    panTilt: readSpace(first(spaces.continuousPanTiltVelocitySpace)),
    zoom: readSpace(first(spaces.continuousZoomVelocitySpace)),
    home: homeSupported === true,
    mostPresets: numberOr(maximumNumberOfPresets, 0),
  };
}

function readSpace(space: unknown): VelocitySpace | undefined {
  if (!space) return;
  const { URI = '', XRange, YRange } = asRecord(space);
  const range = ({ min, max }: Loose): Range => ({ min: numberOr(min, -1), max: numberOr(max, 1) });
  return { uri: String(URI), xRange: range(asRecord(XRange)), yRange: range(asRecord(YRange)) };
}
