import type { EncoderHealthReply, EncoderOutput, EncoderOutputStatus } from '../../../shared/encoder-api.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { EncoderTransport } from '../engine/encoder/transport.ts';

/** Gives a slice in each of its periods, by the test's clock. */
export class TimedRecorder extends EventTarget {
  static types = /webm/;
  static isTypeSupported = (type: string) => TimedRecorder.types.test(type);
  state = 'inactive';
  ondataavailable?: (event: { data: Blob }) => void;
  onstop?: () => void;
  #timer: ReturnType<typeof setInterval> | undefined;

  start(ms: number) {
    this.state = 'recording';
    this.#timer = setInterval(() => this.ondataavailable?.({ data: new Blob(['slice']) }), ms);
  }

  stop() {
    this.state = 'inactive';
    clearInterval(this.#timer);
    queueMicrotask(() => this.dispatchEvent(new Event('stop')));
  }
}

type Start = { outputs: EncoderOutput[]; hardwareAcceleration: boolean; inputFormat: string };

/** The troubles that a real helper can't be brought into: a graphics card, a line that hangs, an older version. */
export class EncoderHelper {
  readonly starts: Start[] = [];
  readonly outputs = new Map<string, EncoderOutputStatus>();
  /** How long it takes for a post of slices. */
  sliceMs = 0;
  /** The output whose server answers nothing. */
  silent = '';
  /** The calls that get no answer. */
  ignores = /^$/;
  /** The log with which a new output ends at once. */
  failure = (_id: string, _start: Start) => '';
  readonly #health: EncoderHealthReply;
  #asked = 0;

  constructor(health: EncoderHealthReply = { ok: true, encoderVersion: '1', dynamicOutputs: true }) {
    this.#health = health;
  }

  readonly transport: EncoderTransport = async (path, post) => {
    const { outputs } = this;
    if (this.ignores.test(path)) throw new Refusal('Local encoder unavailable');
    if (path === '/health') return this.#health;
    if (path === '/encoder/status') return { outputs: [...outputs.values()] };
    if (path === '/encoder/chunk') {
      if (this.sliceMs > 0) await new Promise((resolve) => setTimeout(resolve, this.sliceMs));
      const id = post?.headers?.['X-Corvellan-Destination'];
      if (id === this.silent) {
        // The first slice was too short to call anybody.
        if (this.#asked++ === 0) return { isAdmitted: false };
        await new Promise((resolve) => setTimeout(resolve, 7000));
        throw new Refusal('Local encoder returned HTTP 409: timed out');
      }
      const takers = [...outputs].filter(([own, { running }]) => running && (id ?? own) === own);
      if (takers.length === 0) throw new Refusal('refused');
      for (const [own, one] of takers) outputs.set(own, { ...one, bytesReceived: (one.bytesReceived ?? 0) + 5 });
      return {};
    }
    const body = JSON.parse(String(post?.body));
    if (path === '/encoder/stop') outputs.clear();
    if (path === '/encoder/output/stop') outputs.delete(body.id);
    if (path.endsWith('start')) this.starts.push(body);
    for (const { id, name } of body.outputs ?? []) {
      const diagnostic = this.failure(id, body);
      outputs.set(id, { id, name, running: !diagnostic, diagnostic });
    }
    return {};
  };
}
