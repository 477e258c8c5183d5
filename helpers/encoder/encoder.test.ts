import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { settings } from '../../app/settings.ts';
import { DESTINATION_HEADER, type EncoderOutputStatus } from '../../app/shared/encoder-api.ts';
import { Film } from '../../e2e/peers/film.ts';
import { RtmpServer } from '../../e2e/peers/rtmp-server.ts';
import { newRun } from '../loopback.ts';
import { encoderApp } from './app.ts';
import { hideKey } from './ffmpeg.ts';
import { recordingFinisher } from './finish-recording.ts';
import type { Tools } from './output.ts';
import { OutputLog } from './output-log.ts';
import { Outputs } from './outputs.ts';

/** Another run beside this one reads its films under names with its own. */
const KEY = `sunday-${randomUUID()}`;

/** Three seconds as a browser records them: full range, and not a word about it. */
const recorded = execFileSync('ffmpeg', [
  ...'-v error -f lavfi -i color=0xf04020:s=320x180:r=5:d=3,format=rgb24 -f lavfi -i sine=d=3'.split(' '),
  ...'-vf scale=out_range=pc:out_color_matrix=bt709,format=yuv420p,setparams=range=unknown'.split(' '),
  ...'-c:v libvpx -c:a libopus -f webm -'.split(' '),
]);

async function open(tools: (certificate: string) => Partial<Tools> = () => ({})) {
  const server = await RtmpServer.open();
  const secure = await server.secure();
  const usual = { ffmpeg: 'ffmpeg', trustedCertificates: '', idleMs: 60_000, flushMs: 120_000, callMs: 30_000 };
  const outputs = new Outputs({ ...usual, ...tools(secure.certificate) });
  onTestFinished(async () => {
    await outputs.stopAll();
    await server.close();
  });
  const run = newRun('encoder', 7000, String);
  const folder = mkdtempSync(join(tmpdir(), 'encoder-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const app = encoderApp(run, outputs, recordingFinisher('ffmpeg', folder));
  function request(path: string, body?: BodyInit, more = {}) {
    const headers = {
      Host: '127.0.0.1:7000',
      Origin: settings.serviceOrigin,
      Authorization: `Bearer ${run.key}`,
      ...more,
    };
    return app.request(path, { method: body ? 'POST' : 'GET', body, headers });
  }
  const ask = async (...asked: Parameters<typeof request>) => (await request(...asked)).json();
  const output = (id: string, url: string, own = {}) => ({ id, name: id, rtmpUrl: `${url}/${KEY}${id}`, ...own });
  return {
    server,
    secure,
    folder,
    request,
    ask,
    output,
    start: (id: string, url: string) =>
      ask('/encoder/output/start', JSON.stringify({ fps: 5, outputs: [output(id, url)] })),
    send: (id: string, slice = recorded) => ask('/encoder/chunk', slice, { [DESTINATION_HEADER]: id }),
    status: async (): Promise<EncoderOutputStatus[]> => (await ask('/encoder/status')).outputs,
  };
}

test('one recording reaches each server in its size and rate, by RTMP and RTMPS, in true colours', async () => {
  const { server, secure, ask, output } = await open((trustedCertificates) => ({ trustedCertificates }));
  const outputs = [
    output('a', server.url, { resolution: '720p', videoBitrate: 0 }),
    output('b', secure.url, { resolution: '1080p', videoBitrate: 4500 }),
  ];
  const format = { fps: 5, keyframeInterval: 1, videoBitrate: 1200, audioBitrate: 0, audioSampleRate: 96_000 };
  await ask('/encoder/start', JSON.stringify({ ...format, hardwareAcceleration: true, outputs }));
  expect(await ask('/encoder/chunk', recorded)).toEqual({ ok: true, isAdmitted: true });
  const commandLines = execFileSync('ps', ['-Ao', 'args'], { encoding: 'utf8' });
  expect(commandLines).toContain(server.url);
  expect(commandLines).not.toContain(KEY);
  await ask('/encoder/stop', '{}');

  for (const [id, height, bitrate] of [['a', 720, 1200] as const, ['b', 1080, 4500] as const]) {
    const film = server.received(KEY + id);
    await expect.poll(async () => (await film.frames()).length).toBe(15);
    expect(await film.tracks()).toMatchObject({
      video: { codec_name: 'h264', height, color_range: 'tv', color_space: 'bt709' },
      audio: { codec_name: 'aac', sample_rate: '48000', channels: 2 },
    });
    expect((await film.frames()).flatMap(({ isKey }, at) => (isKey ? [at] : []))).toEqual([0, 5, 10]);
    // The encoder signs its work.
    expect(readFileSync(film.file, 'latin1')).toContain(` bitrate=${bitrate} `);
    // Nothing moves in it, and the rate is kept all the same.
    const bytes = (await film.frames()).reduce((sum, frame) => sum + frame.bytes, 0);
    expect((8 * bytes) / 3000 / bitrate).toBeCloseTo(0.95, 1);
    const [color = []] = await film.pictures(16, 9);
    for (const [at, meant] of [0xf0, 0x40, 0x20].entries()) expect(Math.abs((color[at] ?? 0) - meant)).toBeLessThan(5);
  }
}, 240_000);

test.each([
  [
    'video/mp4',
    '-c:v libx264 -bf 0 -c:a libopus -strict -2 -movflags frag_keyframe+empty_moov+default_base_moof -f mp4',
    'aac',
  ],
  ['video/webm', '-c:v libvpx -c:a libopus -f webm', 'opus'],
])('a recording of the type %s gets its length, and nothing of it stays behind', async (type, format, codec) => {
  const { folder, request } = await open();
  const source = '-v error -f lavfi -i testsrc=s=320x180:r=5:d=3 -f lavfi -i sine=d=3';
  const live = execFileSync('ffmpeg', [...`${source} ${format} -`.split(' ')]);
  const reply = await request('/recording/finish', live, { 'Content-Type': type });
  expect(reply.headers.get('Content-Type')).toBe(type);
  const finished = Buffer.from(await reply.arrayBuffer());
  expect(readdirSync(folder)).toEqual([]);
  const film = new Film(join(folder, 'finished'));
  writeFileSync(film.file, finished);
  expect(await film.length()).toBeCloseTo(3, 1);
  expect((await film.frames()).length).toBe(15);
  expect(await film.tracks()).toMatchObject({ audio: { codec_name: codec } });
  expect((await request('/recording/finish', 'no film', { 'Content-Type': type })).status).toBe(409);
});

test('where a busy browser has dropped sound, the recording is silent for as long', async () => {
  const { folder, request } = await open();
  const source = '-v error -f lavfi -i testsrc=s=320x180:r=5:d=9 -f lavfi -i sine=d=9 -af aselect=lt(t\\,2)+gt(t\\,5)';
  const format = '-c:v libx264 -bf 0 -c:a libopus -strict -2 -movflags frag_keyframe+empty_moov -f mp4 -';
  const live = execFileSync('ffmpeg', `${source} ${format}`.split(' '));
  const reply = await request('/recording/finish', live, { 'Content-Type': 'video/mp4' });
  const file = join(folder, 'finished');
  writeFileSync(file, Buffer.from(await reply.arrayBuffer()));
  // As a player that goes by the sound alone.
  const heard = execFileSync('ffmpeg', ['-v', 'error', '-i', file, ...'-ac 1 -ar 8000 -f u8 -'.split(' ')]);
  expect(heard.length / 8000).toBeCloseTo(9, 0);
});

test('a first picture that leaves the encoder long after the sound still arrives, and viewers are few behind', async () => {
  const { server, ask, output, send } = await open();
  // The encoder holds back between ten and twenty pictures.
  const slow = '-v error -f lavfi -i color=s=16x36:r=1:d=90 -f lavfi -i sine=d=90 -c:v libvpx -c:a libopus -f webm -';
  await ask('/encoder/output/start', JSON.stringify({ fps: 1, hasAudio: true, outputs: [output('a', server.url)] }));
  await send('a', execFileSync('ffmpeg', slow.split(' ')));
  await expect.poll(async () => (await server.received(`${KEY}a`).frames()).length).toBeGreaterThan(70);
});

test('the sound of a slower sound card has no hole and stays in tune, though its time stamps wobble', async () => {
  const { folder, request } = await open();
  const roomy = { maxBuffer: 2 ** 24 };
  const sound = '-v error -f lavfi -i sine=d=240 -af asetpts=PTS*1.0005+(random(0)-0.5)*0.01/TB';
  const format = '-c:a libopus -strict -2 -movflags frag_keyframe+empty_moov -frag_duration 1000000 -f mp4 -';
  const live = execFileSync('ffmpeg', `${sound} ${format}`.split(' '), roomy);
  const reply = await request('/recording/finish', live, { 'Content-Type': 'video/mp4' });
  const file = join(folder, 'finished');
  writeFileSync(file, Buffer.from(await reply.arrayBuffer()));
  const samples = execFileSync('ffmpeg', ['-v', 'error', '-i', file, ...'-ar 8000 -f f32le -'.split(' ')], roomy);
  const heard = new Float32Array(new Uint8Array(samples).buffer);
  const waves: number[] = [];
  for (let at = 8000; at < 239 * 8000; at += 1) {
    const [before = 0, now = 0] = [heard[at - 1], heard[at]];
    if (before < 0 && now >= 0) waves.push(at - now / (now - before));
  }
  // Of 440 Hz: each a twentieth of a second.
  const spans = waves.slice(22).map((end, at) => (end - (waves[at] ?? 0)) / 400);
  expect(spans.filter((span) => Math.abs(span - 1) > 0.001)).toEqual([]);
  // Four minutes of sound cost a busy computer more than one.
}, 300_000);

test('an output that fails says why, without its key, and leaves the others alone', async () => {
  const { server, secure, start, send, status } = await open();
  await Promise.all([
    start('well', server.url),
    start('dead', 'rtmps://127.0.0.1:1/live'),
    start('forged', secure.url),
  ]);
  const refusal = (id: string) => expect.poll(async () => (await send(id)).error);
  await refusal('dead').toMatch(/^network connection failed/);
  await refusal('forged').toMatch(/^secure connection failed/);
  expect(await send('well')).toEqual({ ok: true, isAdmitted: true });
  expect(await status()).toMatchObject([
    { id: 'well', running: true, bytesReceived: recorded.length },
    { id: 'dead', running: false, exitCode: 1, diagnostic: expect.stringContaining('Connection refused') },
    { id: 'forged', running: false },
  ]);
  expect(JSON.stringify(await status())).not.toContain(KEY);
});

test('an output counts as sending only once its server has let it in', async () => {
  const { start, send, status } = await open(() => ({ callMs: 100 }));
  const silent = createServer((caller) => caller.on('error', () => {}).resume()).listen(0, '127.0.0.1');
  onTestFinished(() => void silent.close());
  await once(silent, 'listening');
  await start('a', `rtmp://127.0.0.1:${(silent.address() as AddressInfo).port}/live`);
  expect((await send('a')).error).toMatch(/^network connection failed/);
  expect(await status()).toMatchObject([{ running: false }]);
});

test('an output tells when its server is away, and when it is back', async () => {
  const { server, start, send, status } = await open();
  await server.stop();
  await start('a', server.url);
  await send('a');
  await expect.poll(status).toMatchObject([{ running: false, isServerAway: true }]);
  await server.start();
  await expect.poll(async () => (await status())[0]?.isServerAway).toBeUndefined();
});

test('an output that gets no more slices ends by itself, and a new start is a new beginning', async () => {
  const { server, start, status } = await open(() => ({ idleMs: 50 }));
  await start('left', server.url);
  await expect.poll(status).toMatchObject([{ running: false }]);
  const startAnew = async () => {
    await start('left', server.url);
    return status();
  };
  // That one ends as soon: a busy computer looks too late.
  await expect.poll(startAnew).toMatchObject([{ running: true, diagnostic: '' }]);
});

test.each(['file:///tmp/live', '/tmp/live', 'http://127.0.0.1/live', 'rtmp://127.0.0.1/live swfUrl=x', '-y'])(
  'nothing is sent to %s',
  async (url) => {
    const { start, status } = await open(() => ({ ffmpeg: 'true' }));
    expect(await start('a', url)).toEqual({ error: 'invalid RTMP URL' });
    expect(await status()).toEqual([]);
  },
);

test.each([
  ['rtmp://a.example/live/', 'se-cret'],
  ['rtmps://a.example:443/app/', 'se-cret?sig=a/b='],
  ['rtmp://a.example/live/stage/', 'se/cret'],
])('behind %s, %s is the key', (address, key) => {
  expect(hideKey(address + key)).toEqual({
    target: ['-fpre', '/dev/fd/3', address],
    preset: `rtmp_playpath=${key}\n`,
  });
});

test('without ffmpeg it says so before anybody goes live', async () => {
  const { ask } = await open(() => ({ ffmpeg: 'no-such-program' }));
  await expect
    .poll(() => ask('/health'))
    .toMatchObject({ ok: true, encoderReady: false, encoderError: expect.stringContaining('FFMPEG_PATH') });
});

test('a key stays out of the log when a server quotes it, and when it comes in two pieces', () => {
  const log = new OutputLog('rtmp://user:hush@example.org/live/se.cret?sig=abc123');
  log.add('Server error: no stream se.c');
  expect(log.text).toBe('');
  log.add('ret?sig=abc123 for hush\nframe=  1 speed=1x\rframe=  2 speed=1x\r');
  expect(log.text).toBe('Server error: no stream ***?***=*** for ***\nframe=  2 speed=1x');
});
