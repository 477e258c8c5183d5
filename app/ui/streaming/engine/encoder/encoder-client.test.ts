/*
 * Runs the encoder client against a simulated helper and recorder under fake timers, so minutes of
 * broadcasting pass at once. open() wires one client to one helper and collects what the client
 * reports; a test then disturbs the helper, lets time pass and checks the reports and the recorded
 * starts. The health reply given to open() decides which kind of session the client builds, hence
 * the two groups. The last two tests leave the client out and give the transport a hand-written
 * fetch, on real timers.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { EncoderHealthReply, EncoderOutputStatus } from '../../../../shared/encoder-api.ts';
import { SEAL_HEADER } from '../../../../shared/helper-door.ts';
import { normalizeStreamDestination } from '../../model/default-destinations.ts';
import type { Deliveries } from '../../model/delivery.ts';
import { defaultStreamingSettings, type StreamingSettings } from '../../model/streaming-settings.ts';
import { EncoderHelper, TimedRecorder } from '../../testing/encoder-helper.ts';
import { EncoderClient } from './encoder-client.ts';
import { createEncoderTransport } from './transport.ts';

// TimedRecorder.types is shared by the whole file, and some tests narrow it to MP4 or to nothing.
// Setting it before each test keeps that from reaching the next one.
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('MediaRecorder', TimedRecorder);
  TimedRecorder.types = /webm/;
});
afterEach(() => void vi.useRealTimers().unstubAllGlobals());

/**
 * The async form lets promise callbacks run between timers. The client sets its next timer only
 * after a reply was awaited, so a synchronous advance would stall at the first request.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
/**
 * What is given in `own` comes last and wins, so { enabled: false } switches off a destination
 * that is otherwise complete.
 */
const destination = (id: string, own = {}) =>
  normalizeStreamDestination({ id, name: id, enabled: true, streamKey: 'key', ...own }, 0);

/**
 * Without `health` the helper answers with its own default. `outputs` is the helper's live map, so
 * a change made to it shows up in the next status reply.
 */
function open(health?: EncoderHealthReply) {
  const helper = new EncoderHelper(health);
  const { outputs } = helper;
  const client = new EncoderClient(helper.transport);
  onTestFinished(() => client.close());
  // `all` keeps each status in order, while `error` and `deliveries` hold only the latest.
  // Object.assign replaces the whole deliveries object, so a destination that was taken off
  // doesn't linger in it.
  const heard = { all: [] as string[], error: '', deliveries: {} as Deliveries };
  /** Gives why it failed, or nothing. */
  async function start(ids: readonly string[], settings: Partial<StreamingSettings> = {}, ms = 1500) {
    // Not awaited yet, because a start needs the clock to move and would hang. The catch is
    // attached at once, so a failure during pass() is already handled and comes back as its
    // message.
    const started = client
      .start({
        destinations: () => ids.map((id) => destination(id)),
        settings: { ...defaultStreamingSettings, ...settings },
        programStream: { getAudioTracks: () => [] } as unknown as MediaStream,
        onStatus: (message, state) => heard.all.push(`${state}: ${message}`),
        onDeliveries: (deliveries) => Object.assign(heard, { deliveries }),
        onError: (error) => Object.assign(heard, { error }),
      })
      .catch((problem: Error) => problem.message);
    await pass(ms);
    return started;
  }
  // Counts requests, not outputs: one start that carries both a and b is found under either id.
  const startsOf = (id: string) => helper.starts.filter((one) => one.outputs.some((output) => output.id === id));
  // Lays the new fields over the old status, so byte counts and the like stay as they were. It
  // puts a new object in the map, and a list copied earlier still shows the old state.
  const change = (id: string, to: EncoderOutputStatus) => outputs.set(id, { ...outputs.get(id), ...to });
  return { client, helper, heard, start, startsOf, change };
}

describe('a helper that runs destinations apart', () => {
  test('tries a dead one three times, never again, and leaves the other alone', async () => {
    const { client, helper, heard, start, startsOf } = open();
    // The returned text is the failure, and an empty one lets the start succeed.
    helper.failure = (id) => (id === 'b' ? 'Connection refused' : '');
    expect(await start(['a', 'b'])).toBeUndefined();
    await pass(60_000);
    // A server that still holds the lost connection would refuse them all, were they made at once.
    expect(startsOf('b').length).toBe(3);
    // The fourth and last start falls into this second minute.
    await pass(60_000);
    expect(heard.all).toContain('reconnecting: b: reconnecting (3/3). Other destinations continue.');
    expect(heard.all.at(-1)).toBe('warning: b: refused; disable and re-enable this destination to retry');
    expect(heard.deliveries).toMatchObject({ a: { state: 'sending' }, b: { state: 'failed' } });
    // Whatever this computer does later: another encoder may send there by now.
    vi.setSystemTime(Date.now() + 600_000);
    await pass(120_000);
    // One start for a, which was never touched. Four for b: the first and its three retries, with
    // none added by the leap of the clock.
    expect([startsOf('a').length, startsOf('b').length]).toEqual([1, 4]);

    helper.failure = () => '';
    // Neither call is awaited, so the second comes while the first may still be at work. Taking b
    // off drops its used-up tries, and putting it back begins with fresh ones.
    void client.updateDestinations([destination('a'), destination('b', { enabled: false })]);
    void client.updateDestinations([destination('a'), destination('b')]);
    await pass(500);
    expect(heard.all.at(-1)).toBe('sending: 2 of 2 destination(s) sending; verify platform reception');
  });

  test('keeps the tries for a server that answers, and waits two minutes for each', async () => {
    const { start, heard, change, startsOf } = open();
    await start(['a']);
    const breakOff = () => change('a', { running: false, diagnostic: 'Connection timed out', isServerAway: true });
    breakOff();
    // 100 seconds are less than the two minutes a retry waits for an absent server, so there is
    // still only the first start.
    await pass(100_000);
    expect([startsOf('a').length, heard.deliveries.a?.state]).toEqual([1, 'failed']);
    expect(heard.all.at(-1)).toMatch(/^warning: a: network connection failed.*; it is tried again by itself$/);
    // Word that the server answers again ends the wait early: the second start comes within five
    // seconds.
    change('a', { isServerAway: false });
    await pass(5000);
    expect([startsOf('a').length, heard.deliveries.a]).toEqual([2, { state: 'sending', reason: '' }]);
    breakOff();
    await pass(10_000);
    // The computer learns the time from the network that is back.
    vi.setSystemTime(Date.now() - 3_600_000);
    // 10 and 120 seconds make 130, which is past the two minutes. A wait measured by the wall
    // clock would have an hour more to go after the step back, and the third start would be
    // missing.
    await pass(120_000);
    expect(startsOf('a').length).toBe(3);
  });

  test('counts no try for what the console, its computer or a new encoder did, and tells when the last one is used up', async () => {
    const { client, start, heard, change, helper, startsOf } = open();
    await start(['a']);
    const retries = () => client.diagnostics()[0]?.retries;
    // The spy still calls the real method. It is here for its contexts, which give the test the
    // recorder that was started last.
    const recorders = vi.spyOn(TimedRecorder.prototype, 'start');
    // The computer slept, and the line is gone when it wakes.
    vi.setSystemTime(Date.now() + 600_000);
    const loseLine = () => change('a', { running: false, diagnostic: 'Connection reset by peer' });
    loseLine();
    await pass(5000);
    // Once more, between a question to the encoder and its answer.
    vi.spyOn(helper.outputs, 'values').mockImplementationOnce(() => {
      const before = [...helper.outputs.values()];
      vi.setSystemTime(Date.now() + 600_000);
      loseLine();
      return before.values();
    });
    await pass(5000);
    // An empty map is what a newly started encoder would report: it knows none of the outputs.
    helper.outputs.clear();
    await pass(5000);
    // A new sound server ends the recorder.
    (recorders.mock.contexts.at(-1) as TimedRecorder | undefined)?.onstop?.();
    await pass(5000);
    // Five starts are the first one and one for each of the four disturbances: two sleeps, the
    // emptied encoder and the ended recorder. None of them is counted as a retry.
    expect([heard.deliveries.a, retries(), startsOf('a').length]).toEqual([{ state: 'sending', reason: '' }, 0, 5]);
    await pass(60_000);
    // These breaks come with no excuse, so each costs a try. The third is used up while the stream
    // is sending again, which is when the advice has to appear.
    for (const count of [1, 2, 3]) {
      change('a', { running: false, diagnostic: 'Broken pipe' });
      await pass(5000);
      expect(retries()).toBe(count);
    }
    const advice = 'if its stream breaks off once more, disable and re-enable this destination';
    expect(heard.deliveries.a).toEqual({ state: 'sending', reason: '', advice });
    // The fourth break finds no try left, so the state stays failed instead of returning to
    // sending.
    change('a', { running: false, diagnostic: 'Broken pipe' });
    await pass(5000);
    expect(heard.deliveries.a).toMatchObject({ state: 'failed', advice: expect.stringContaining('to retry') });
  });

  test('a line that stands still for long uses up one try, however often it was tried', async () => {
    const { client, start, heard, change, helper, startsOf } = open();
    await start(['a']);
    for (const count of [1, 2]) {
      helper.failure = () => 'Connection timed out';
      change('a', { running: false, diagnostic: 'Connection timed out' });
      await pass(30_000);
      // First round: the opening start and two refused ones make 3. The line then returns with the
      // 4th, and two more refusals in the second round make 6. Retries stand at 1 and 2, because
      // they count breaks and not attempts.
      expect(startsOf('a').length).toBe(3 * count);
      helper.failure = () => '';
      await pass(90_000);
      expect([heard.deliveries.a?.state, client.diagnostics()[0]?.retries]).toEqual(['sending', count]);
    }
  });

  test('comes back however long the computer was too busy to make a slice', async () => {
    const { client, start, heard, change } = open();
    await start(['a']);
    // A recorder that starts but yields nothing is how a starved computer looks from here. No
    // attempt can succeed, yet ten minutes of this must not use up the tries.
    const recorders = vi.spyOn(TimedRecorder.prototype, 'start').mockImplementation(() => {});
    // Restores the method even when an expectation fails first. Otherwise the tests that follow
    // would record nothing.
    onTestFinished(() => recorders.mockRestore());
    change('a', { running: false, diagnostic: 'Broken pipe' });
    await pass(600_000);
    expect(heard.deliveries.a?.state).not.toBe('sending');
    recorders.mockRestore();
    await pass(90_000);
    expect([heard.deliveries.a?.state, client.diagnostics()[0]?.retries]).toEqual(['sending', 1]);
  });

  test('waits for no silent server: the other is on air at once, and leaves when it is taken off', async () => {
    const { client, helper, heard, start } = open();
    // The helper leaves b's requests unanswered, which is different from refusing them: b stays
    // connecting until its own time limit.
    helper.silent = 'b';
    expect(await start(['a', 'b'])).toBeUndefined();
    expect(heard.deliveries).toMatchObject({ a: { state: 'sending' }, b: { state: 'connecting' } });
    void client.updateDestinations([destination('b')]);
    // No time passes here, only promise callbacks run. So a is removed without waiting for b's
    // open request.
    await pass(0);
    expect([...helper.outputs.keys()]).toEqual(['b']);
    expect(heard.all.at(-1)).toBe('reconnecting: 0 of 1 destination(s) sending; verify platform reception');
    await pass(7000);
    expect(heard.all).toContain('warning: b: timed out');
  });

  test('fails to start when none takes media, and leaves no output behind', async () => {
    const { helper, start } = open();
    helper.failure = () => 'Connection refused';
    expect(await start(['a', 'b'])).toBe('a: refused; b: refused');
    // A failed start has to take back what it asked for, or the helper would keep outputs that no
    // session watches.
    expect(helper.outputs.size).toBe(0);
  });

  test('moves only the destination whose graphics card failed to the processor', async () => {
    const { helper, heard, start, startsOf } = open();
    // b fails only while hardware acceleration is on, so the same destination succeeds once it is
    // asked for without it.
    helper.failure = (id, { hardwareAcceleration }) => (id === 'b' && hardwareAcceleration ? 'h264_nvenc error' : '');
    await start(['a', 'b']);
    // The exact list matters: the move to the processor shows as one message and not as a numbered
    // retry.
    expect(heard.all).toEqual([
      'sending: 1 of 2 destination(s) sending; verify platform reception',
      'reconnecting: b: GPU encoder unavailable; starting the CPU fallback. Other destinations continue.',
      'sending: 2 of 2 destination(s) sending; verify platform reception',
    ]);
    expect([...startsOf('a'), ...startsOf('b')].map((one) => one.hardwareAcceleration)).toEqual([true, true, false]);
  });

  test('starts anew for another bit rate, not for another name, and takes no id twice', async () => {
    const { client, start, startsOf, helper } = open();
    await start(['a', 'b', 'c']);
    // The doubled id is refused for the whole list, before the valid update below.
    await expect(client.updateDestinations([destination('a'), destination('a')])).rejects.toThrow('unique stable IDs');
    void client.updateDestinations([destination('a', { name: 'Hall' }), destination('b', { bitrate: 900 })]);
    await pass(500);
    // A new name leaves a's stream alone, a new bit rate costs b a second start, and c is gone
    // because the list no longer holds it.
    expect([startsOf('a').length, startsOf('b').length, [...helper.outputs.keys()]]).toEqual([1, 2, ['a', 'b']]);
  });

  // Diagnostics can hold several speed figures. The later 0.84x decides although 1.0x stands
  // before it, and 0x is a beginning, not slowness.
  test.each<[string, EncoderOutputStatus, string]>([
    ['is slow', { diagnostic: 'speed=1.0x speed=0.84x' }, 'warning: a: encoder is below real-time speed.'],
    ['has just begun', { diagnostic: 'speed=   0x' }, 'sending: 1 of 1'],
    ['has ended', { running: false }, 'warning: a: refused; disable and re-enable'],
  ])('tells of an output that %s', async (_, status, told) => {
    const { start, heard, change } = open();
    // Without reconnect an ended output goes straight to its final warning, with no retry messages
    // in between.
    await start(['a'], { reconnect: false });
    change('a', status);
    await pass(2000);
    expect(heard.all.at(-1)).toContain(told);
  });

  test('keeps up on a computer that is so busy that each post takes longer than a slice', async () => {
    const { client, start, helper, heard } = open();
    await start(['a']);
    // At 1.2 seconds a post, 60 seconds have room for 50 posts at most. Fewer than 6 slices
    // pending at the end shows that the backlog doesn't grow with time.
    helper.sliceMs = 1200;
    await pass(60_000);
    expect(heard.all.join()).not.toContain('cannot keep up');
    expect(client.diagnostics()[0]?.pendingChunks).toBeLessThan(6);
  });

  test('gives up on a line that falls ten seconds behind, and tries again', async () => {
    const { start, helper, heard } = open();
    await start(['a']);
    helper.sliceMs = 11_000;
    // The check comes before an 11 second post could return, so the warning stems from the backlog
    // and not from a failed post.
    await pass(10_600);
    expect(heard.all).toContain('warning: a: Destination cannot keep up with program media');
    helper.sliceMs = 0;
    await pass(5000);
    expect(heard.deliveries).toEqual({ a: { state: 'sending', reason: '' } });
  });

  // The pattern names the calls that get no answer. Silence on status alone for 8 seconds costs
  // nothing, silence on everything costs one retry, and two minutes of it use up all three.
  test.each([
    ['late with its status cuts nothing', /status/, 8000, 'sending', 0],
    ['gone for a moment costs one retry', /./, 8000, 'sending', 1],
    ['gone for long is given up', /./, 120_000, 'failed', 3],
  ])('and is %s', async (_, calls, ms, state, retries) => {
    const { client, start, helper, heard } = open();
    await start(['a']);
    helper.ignores = calls;
    await pass(ms);
    // This pattern matches only an empty path, so the helper answers everything again.
    helper.ignores = /^$/;
    await pass(5000);
    expect([heard.deliveries.a?.state, client.diagnostics()[0]?.retries]).toEqual([state, retries]);
  });

  test('that is stopped while a destination starts keeps nothing running', async () => {
    const { client, start, helper } = open();
    await start(['a']);
    void client.updateDestinations([destination('a'), destination('b')]);
    // 100 ms is meant to catch b in the middle of its start, where a late reply could still bring
    // it to life after the stop.
    await pass(100);
    await client.stop();
    // The timer count covers what the map can't show: a watch or retry that would wake up after
    // the stop.
    expect([helper.outputs.size, vi.getTimerCount()]).toEqual([0, 0]);
  });
});

describe('a helper with one session for all', () => {
  // None of these replies has dynamicOutputs, so the client picks the single session. The version
  // is checked before the format, which is why the first row fails although its browser records
  // WebM.
  test.each<[EncoderHealthReply, RegExp, string | undefined]>([
    [{}, /webm/, 'Update the Corvellan desktop encoder before streaming.'],
    [{ encoderVersion: '1' }, /mp4/, 'This browser sends MP4'],
    [{ encoderVersion: '1' }, /none/, 'This browser cannot encode a supported program format.'],
  ])('that says %j, and a browser that records %s, can’t stream', async (health, types, told) => {
    TimedRecorder.types = types;
    expect(await open(health).start(['a'])).toContain(told);
  });

  test('takes MP4 where it says so, and no changes on air', async () => {
    TimedRecorder.types = /mp4/;
    const { client, start, helper } = open({ encoderVersion: '1', inputContainers: ['mp4'] });
    await start(['a', 'b']);
    // Even an empty list is refused, since this session can't change any output while it runs.
    await expect(client.updateDestinations([])).rejects.toThrow('Existing destinations are still sending.');
    // The array must have exactly one entry: both destinations travel in the same start.
    expect(helper.starts).toMatchObject([{ inputFormat: 'mp4', outputs: [{ id: 'a' }, { id: 'b' }] }]);
  });

  test('is stopped when no slice is taken in time', async () => {
    const { start, helper } = open({ encoderVersion: '1' });
    // Only the first recorder is mute. The 15 seconds passed below are just enough for the limit
    // on the first slice.
    vi.spyOn(TimedRecorder.prototype, 'start').mockImplementationOnce(() => {});
    expect(await start(['a'], {}, 15_000)).toBe('Program video did not reach the encoder within 15 seconds');
    expect(helper.outputs.size).toBe(0);
  });

  // Four is the three allowed retries and the trouble that finds none left. Without reconnect the
  // first trouble is the last.
  test.each([
    [true, 4, 'Automatic reconnect attempts exhausted.'],
    [false, 1, 'Check the destination key, encoder and connection.'],
  ])(
    'with reconnect %s, gives up at trouble number %i, however long ago the others were',
    async (reconnect, troubles, advice) => {
      const { start, heard, change, helper } = open({ encoderVersion: '1' });
      await start(['a', 'b'], { reconnect });
      for (let count = 0; count < troubles; count += 1) {
        // Each earlier trouble must have been mended silently, and the quiet minute after it earns
        // no try back.
        expect(heard.error).toBe('');
        // Only b ends while a keeps running, yet the session counts it as trouble for all. It
        // compares names, which equal the ids here.
        change('b', { running: false });
        await pass(60_000);
      }
      expect(heard.error).toBe(`One or more selected encoder outputs stopped. ${advice}`);
      expect(helper.outputs.size).toBe(0);
    },
  );
});

test('an encoder that holds a slice for long, and answers else, has a server that takes nothing', async () => {
  vi.useRealTimers();
  const door = { address: 'http://127.0.0.1:7000', key: 'key', seal: 'seal' };
  let answers = true;
  // In the first half only the chunk times out and other paths answer, so the encoder is alive and
  // its server is at fault. In the second half nothing but the door answers, and the same timeout
  // means the encoder is gone.
  const transport = createEncoderTransport(async (address) => {
    if (address === '/api/helpers/encoder') return Response.json({ door });
    if (!answers || String(address).endsWith('/chunk')) throw new DOMException('', 'TimeoutError');
    return Response.json({}, { headers: { [SEAL_HEADER]: door.seal } });
  });
  await expect(transport('/encoder/chunk', { body: '' })).rejects.toThrow('the server takes nothing any more');
  answers = false;
  await expect(transport('/encoder/chunk', { body: '' })).rejects.toThrow('Local encoder unavailable');
});

test('what the encoder is asked reaches nobody else: a question is repeated, an order never, and no key comes back', async () => {
  vi.useRealTimers();
  const asked: string[] = [];
  // Holds an address, a key and far more text than a message should carry, to test redaction and
  // shortening together.
  const error = `no rtmps://example.org/live/key for FB-123 ${'x'.repeat(500)}`;
  const door = { address: 'http://127.0.0.1:7000', key: 'key', seal: 'seal' };
  /** Who holds the port: it changes hands when the encoder has ended. */
  let seal = 'a stranger’s';
  const transport = createEncoderTransport(async (address, init) => {
    // Returns before anything is recorded, so `asked` lists only calls to the encoder itself.
    if (address === '/api/helpers/encoder') return Response.json({ door });
    const { pathname } = new URL(String(address));
    asked.push(`${pathname} ${new Headers(init?.headers).get('Authorization')}`);
    const isRefused = pathname === '/refused';
    return Response.json(isRefused ? { error } : {}, {
      status: isRefused ? 403 : 200,
      headers: { [SEAL_HEADER]: seal },
    });
  });
  // A reply with the wrong seal counts as no reply. /a has a body and is an order, which might
  // have been carried out, so it is not sent again; /b has none and is asked twice.
  await expect(transport('/a', { body: '' })).rejects.toThrow('Local encoder unavailable');
  await expect(transport('/b')).rejects.toThrow('Local encoder unavailable');
  seal = door.seal;
  await transport('/c');
  // The redacted text before the x's is 45 characters long, and with 195 of them makes 240.
  // Cutting first would have left 197, so this also proves that redaction comes before the cut.
  await expect(transport('/refused', { body: '' })).rejects.toThrow(
    /^Local encoder returned HTTP 403: no \[destination redacted\] for \[key redacted\] x{195}$/,
  );
  expect(asked).toEqual(['/a', '/b', '/b', '/c', '/refused'].map((path) => `${path} Bearer key`));
});
