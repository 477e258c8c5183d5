import { Readable } from 'node:stream';
import type { ReadableStream } from 'node:stream/web';
import type { Context, Hono } from 'hono';
import { settings } from '../../app/settings.ts';
import {
  DESTINATION_HEADER,
  type EncoderHealthReply,
  type EncoderSliceReply,
  FINISH_RECORDING_PATH,
} from '../../app/shared/encoder-api.ts';
import { asRecord } from '../../app/shared/record.ts';
import { Refusal, refuseUnless } from '../../app/shared/refusal.ts';
import { consoleOnly, type HelperRun, keyOnly } from '../loopback.ts';
import type { RecordingFinisher } from './finish-recording.ts';
import { readOrders } from './order.ts';
import type { Outputs } from './outputs.ts';

const bodyOf = (c: Context): Promise<unknown> => c.req.json().catch(() => undefined);

/** What the encoder bridge answers. `finish` makes a whole file of a recording. */
export function encoderApp(run: HelperRun, outputs: Outputs, finish: RecordingFinisher): Hono {
  const doing = (work: (c: Context) => Promise<unknown>) => async (c: Context) => {
    await work(c);
    return c.json({ ok: true });
  };

  const health = (): EncoderHealthReply => ({
    ok: true,
    encoderVersion: settings.version,
    encoderReady: outputs.problem === '',
    encoderError: outputs.problem || undefined,
    dynamicOutputs: true,
    inputContainers: ['webm', 'mp4'],
  });

  async function start(c: Context, { alone }: { readonly alone: boolean }): Promise<void> {
    const orders = readOrders(await bodyOf(c));
    if (alone) await outputs.stopAll();
    await Promise.all(orders.map((order) => outputs.start(order)));
  }

  async function take(c: Context) {
    const slice = new Uint8Array(await c.req.arrayBuffer());
    const isAdmitted = await outputs.write(slice, c.req.header(DESTINATION_HEADER));
    return c.json({ ok: true, isAdmitted } satisfies EncoderSliceReply & { ok: true });
  }
  async function finishRecording(c: Context) {
    const { body } = c.req.raw;
    refuseUnless(body !== null, 'Nothing was recorded');
    const format = c.req.header('Content-Type')?.startsWith('video/mp4') ? 'mp4' : 'webm';
    const file = await finish(body as ReadableStream, format);
    const { size } = await file.stat();
    const headers = { 'Content-Type': `video/${format}`, 'Content-Length': String(size) };
    return c.body(Readable.toWeb(file.createReadStream()) as globalThis.ReadableStream, 200, headers);
  }

  const startSession = (c: Context) => start(c, { alone: true });
  const startOne = (c: Context) => start(c, { alone: false });
  const stopSession = () => outputs.stopAll();
  const stopOne = async (c: Context) => outputs.stop(String(asRecord(await bodyOf(c)).id));

  return (
    consoleOnly(run)
      .use(keyOnly(run, (c) => c.json({ error: 'Only the operator’s console may use the encoder.' }, 401)))
      .onError((problem, c) => {
        if (problem instanceof Refusal) return c.json({ error: problem.message }, 409);
        // Only its kind: its words may quote a command line.
        console.error(`${c.req.path} failed: ${problem.name}`);
        return c.json({ error: 'The encoder failed' }, 500);
      })
      .get('/health', (c) => c.json(health()))
      .get('/encoder/status', (c) => c.json({ outputs: outputs.status }))
      .post('/encoder/start', doing(startSession))
      .post('/encoder/stop', doing(stopSession))
      .post('/encoder/output/start', doing(startOne))
      .post('/encoder/output/stop', doing(stopOne))
      .post('/encoder/chunk', take)
      .post(FINISH_RECORDING_PATH, finishRecording)
      // Stops the helper's own sound input. This one opens none.
      .post('/stop', (c) => c.json({ ok: true }))
  );
}
