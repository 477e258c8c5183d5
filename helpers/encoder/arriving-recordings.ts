import type { FileHandle } from 'node:fs/promises';
import { type ReadableStream, TransformStream, type WritableStreamDefaultWriter } from 'node:stream/web';
import { refuseUnless } from '../../app/shared/refusal.ts';
import { Alarm } from '../../app/shared/waiting.ts';
import type { RecordingFinisher, RecordingFormat } from './finish-recording.ts';

/** A page that has gone sends nothing more. One that waits for a slow disk does within that time. */
const PATIENCE_MS = 120_000;

type Arriving = {
  readonly input: WritableStreamDefaultWriter<Uint8Array>;
  readonly file: Promise<FileHandle>;
  readonly alarm: Alarm;
};

/** Recordings that come part by part, by the name that the console gave them. */
export class ArrivingRecordings {
  readonly #finish: RecordingFinisher;
  readonly #arriving = new Map<string, Arriving>();

  constructor(finish: RecordingFinisher) {
    this.#finish = finish;
  }

  /** Done once it is on its way, so that no more comes than can be written. */
  async take(name: string, part: Uint8Array, format: RecordingFormat): Promise<void> {
    const { input, alarm } = this.#arriving.get(name) ?? this.#begin(name, format);
    alarm.set(PATIENCE_MS, () => {
      this.#arriving.delete(name);
      void input.abort(new Error('The rest of the recording never came')).catch(() => {});
    });
    await input.write(part);
  }

  /** Nothing more comes. */
  async end(name: string): Promise<FileHandle> {
    const arriving = this.#arriving.get(name);
    refuseUnless(arriving !== undefined, 'Nothing was recorded');
    this.#arriving.delete(name);
    arriving.alarm.stop();
    await arriving.input.close();
    return arriving.file;
  }

  #begin(name: string, format: RecordingFormat): Arriving {
    const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
    const file = this.#finish(readable as ReadableStream, format);
    const arriving = { input: writable.getWriter(), file, alarm: new Alarm() };
    this.#arriving.set(name, arriving);
    // Whoever sends the next part hears of it.
    file.catch((problem) => arriving.input.abort(problem).catch(() => {}));
    arriving.input.closed.catch(() => {});
    return arriving;
  }
}
