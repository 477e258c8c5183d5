import { randomBytes } from 'node:crypto';
import type { Ffmpeg } from '../runtime/ffmpeg.ts';
import { orUndo } from '../shared/endings.ts';
import { isCameraId } from '../shared/ptz.ts';
import type { Loose } from '../shared/record.ts';
import { Refusal, refusalCodeOf, refuseUnless } from '../shared/refusal.ts';
import type { PtzCameras } from './ptz-cameras.ts';
import { PtzVideoReader } from './video-reader.ts';

type Options = Ffmpeg & {
  readonly cameras: Pick<PtzCameras, 'videoSource' | 'loginOf' | 'onVideoDisconnect'>;
  /** The self-check: no camera is opened. */
  readonly audit?: boolean;
};

/** A camera that is open or opening. It is in the list for as long as somebody wants it. */
type Feed = { readonly id: string; readonly reader: PtzVideoReader; readonly started: Promise<void> };
type PtzVideoLease = { readonly owner: object; readonly feed: Feed };

const UNAVAILABLE = 'Network video unavailable.';
const ENDED = 'Camera connection ended.';

/** The pictures of network cameras, leased to the windows that show them. A camera is decoded once for all of them. */
export class PtzVideo {
  readonly #options: Options;
  readonly #feeds = new Map<string, Feed>();
  readonly #leases = new Map<string, PtzVideoLease>();
  /** Their video login was refused. Trying on could lock the account in the camera. */
  readonly #blocked = new Set<string>();
  #isVerified = false;
  #isClosed: boolean;

  constructor(options: Options) {
    this.#options = options;
    this.#isClosed = options.audit ?? false;
    options.cameras.onVideoDisconnect = (id) => this.#stop(id);
  }

  async handle(owner: object, { op, id, lease, sequence }: Loose): Promise<Loose> {
    refuseUnless(!this.#isClosed, UNAVAILABLE);
    if (op === 'open') return { lease: await this.#lend(owner, id) };
    const held = this.#leases.get(String(lease));
    refuseUnless(held?.owner === owner, ENDED);
    if (op === 'release') {
      this.#release(String(lease));
      return { ok: true };
    }
    refuseUnless(op === 'frame', 'Invalid video request.');
    const { reader } = held.feed;
    if (reader.error) throw reader.error;
    return { sequence: reader.sequence, frame: sequence === reader.sequence ? null : reader.frame };
  }

  /** Also the leases that are still being made. */
  releaseOwner(owner: object): void {
    for (const [token, lease] of this.#leases) if (lease.owner === owner) this.#release(token);
  }

  /** The camera was connected anew, perhaps with another login. A picture that is fine stays on Program. */
  reset(id: string): void {
    this.#blocked.delete(id);
    if (!this.#feeds.get(id)?.reader.isFineWith(this.#options.cameras.loginOf(id))) this.#stop(id);
  }

  close(): void {
    this.#isClosed = true;
    for (const id of this.#feeds.keys()) this.#stop(id);
  }

  async #lend(owner: object, id: unknown): Promise<string> {
    const leases = [...this.#leases.values()];
    const ofOwner = leases.filter((lease) => lease.owner === owner);
    refuseUnless(isCameraId(id) && ofOwner.length < 16, 'Invalid camera request.');
    const feed = this.#feeds.get(id) ?? this.#open(id);
    const ofFeed = leases.filter((lease) => lease.feed === feed);
    refuseUnless(ofFeed.length < 8, 'This camera is already in use by eight views.');
    const token = randomBytes(24).toString('hex');
    this.#leases.set(token, { owner, feed });
    await orUndo(
      () => feed.started,
      () => this.#release(token),
    );
    refuseUnless(this.#leases.has(token), 'Camera window closed.');
    return token;
  }

  #open(id: string): Feed {
    refuseUnless(this.#feeds.size < 4, 'Up to four network cameras can be open at once.');
    refuseUnless(
      !this.#blocked.has(id),
      'Reconnect this camera in PTZ cameras to retry its video login.',
      'camera-not-connected',
    );
    const reader = new PtzVideoReader((problem) => {
      if (refusalCodeOf(problem) === 'camera-not-connected') this.#blocked.add(id);
    });
    const feed = { id, reader, started: this.#start(id, reader) };
    this.#feeds.set(id, feed);
    return feed;
  }

  async #start(id: string, reader: PtzVideoReader): Promise<void> {
    const { cameras, ffmpeg, verify } = this.#options;
    const isWanted = () => this.#feeds.get(id)?.reader === reader;
    this.#isVerified ||= await verify();
    refuseUnless(this.#isVerified, 'Installed video reader could not be verified.');
    const source = await cameras.videoSource(id);
    refuseUnless(isWanted(), UNAVAILABLE);
    await reader.start(ffmpeg, source);
    if (isWanted()) return;
    reader.close();
    throw new Refusal(ENDED);
  }

  #release(token: string): void {
    const feed = this.#leases.get(token)?.feed;
    this.#leases.delete(token);
    if (feed && ![...this.#leases.values()].some((lease) => lease.feed === feed)) this.#stop(feed.id);
  }

  #stop(id: string): void {
    this.#feeds.get(id)?.reader.close();
    this.#feeds.delete(id);
    for (const [token, { feed }] of this.#leases) if (feed.id === id) this.#leases.delete(token);
  }
}
