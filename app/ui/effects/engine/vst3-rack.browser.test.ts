/*
 * Runs the rack against a scripted host and checks what survives when plug-ins fail, are bypassed
 * or are removed. A test takes its rack, keeper and host from open(), gives the chain a reason to
 * run with attach() or prepareEditor(), then changes host.failure or host.knob. It judges by the
 * stored chains, the warnings, the trouble text and the operations asked.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { Refusal } from '../../../shared/refusal.ts';
import type { Vst3Chains, Vst3Insert } from '../../../shared/vst3-chains.ts';
import type { Vst3Bridge } from '../../../shared/vst3-request.ts';
import { Signal } from '../../shell/signal.ts';
import { playBlocksOf } from '../../testing/plugin-line.ts';
import { offlineContext } from '../testing/render.ts';
import { Vst3Library } from './vst3-library.ts';
import { Vst3Rack } from './vst3-rack.ts';

const RATE = 48_000;
const LATENCY = 480;

const limiter: Vst3Insert = { path: '/limiter.vst3', classId: '1'.repeat(32), name: 'Limiter', bypass: false };
const missing: Vst3Insert = { ...limiter, path: '/missing.vst3' };

const dead = new Refusal('Stopped', 'plugins-stopped');
/**
 * Compared by identity below: while it is set even a load is refused, whereas another failure is
 * cleared by the next load that succeeds.
 */
const withoutHost = new Refusal('Gone', 'host-gone');

/** A page can start no process: this host only notes what it is asked, and has one knob. */
function open() {
  type Host = { asked: string[]; running: readonly Vst3Insert[]; knob: number; failure?: Refusal | undefined };
  const host: Host = { asked: [], running: [], knob: 0 };
  type Request = { op: string; plugins?: readonly Vst3Insert[]; port?: object };
  const answer = async ({ op, plugins, port }: Request): Promise<unknown> => {
    // A line for blocks isn't noted in asked. It echoes the sound unchanged until host.failure is
    // set; from then on a block throws it.
    if (port) {
      return playBlocksOf(port, async ({ pcm }) => {
        if (host.failure) throw host.failure;
        return pcm;
      });
    }
    host.asked.push(op);
    if (host.failure === withoutHost) throw withoutHost;
    if (op === 'status' || op === 'scan') return { plugins: [limiter], errors: [], scanning: false };
    if (plugins?.some(({ path }) => path === missing.path)) throw new Refusal('Not installed');
    // A load revives the host: it takes the knob from the first plug-in's stored state, or 0
    // without one, and clears the failure. The check below therefore hits only requests that carry
    // no plug-ins.
    if (plugins)
      Object.assign(host, { running: plugins, knob: plugins[0]?.state?.component?.[0] ?? 0, failure: undefined });
    if (host.failure) throw host.failure;
    return op === 'state'
      ? host.running.map((one) => ({ ...one, state: { component: [host.knob] } }))
      : { latency: LATENCY };
  };
  const chains = new Signal<Vst3Chains>({});
  const warnings: string[] = [];
  const rack = new Vst3Rack(new Vst3Library(answer as Vst3Bridge), {
    get: chains.get,
    subscribe: chains.subscribe,
    set: (id, chain) => chains.set({ [id]: chain }),
    warn: (_, sentence) => warnings.push(sentence),
  });
  onTestFinished(() => rack.close());
  const context = offlineContext(1, RATE);
  const input = new GainNode(context);
  const attach = () => rack.attach(context, 'voice', input).connect(context.destination);
  return { host, chains, warnings, rack, context, input, attach };
}

test('a chain that has died is as late as the rack tells the mixer, and lets a project be saved', async () => {
  const { host, warnings, rack, context, input, attach } = open();
  attach();
  await rack.add('voice', limiter);
  host.failure = dead;
  const step = new ConstantSourceNode(context);
  step.connect(input);
  step.start(0.5);
  // The rendering outruns messages: it halts again and again, until the processor has heard of the chain and a block has failed.
  for (let halt = 1; halt < 10; halt += 1) {
    void context.suspend(halt * 0.05).then(async () => {
      // Waits up to 100 ms at the first halt and 8.1 s at the ninth, less once a warning has come.
      // A timeout is swallowed, so the rendering resumes either way.
      await vi.waitUntil(() => warnings.length > 0, halt ** 2 * 100).catch(() => {});
      await context.resume();
    });
  }
  const heard = (await context.startRendering()).getChannelData(0);
  expect(warnings).toEqual(['Stopped']);
  expect(Math.round(rack.latency('voice') * RATE)).toBe(4096 + LATENCY);
  // The step enters at sample 24,000 and must come out at 28,576: the sound stays 4096 + 480
  // samples late though the chain has died.
  expect(heard.findIndex((sample) => sample > 0.5)).toBe(RATE / 2 + 4096 + LATENCY);

  await rack.state();
  expect(rack.chainOf('voice')).toHaveLength(1);
  await rack.reload('voice');
  expect(rack.troubleOf('voice')).toBe('');
});

test('what was turned outlasts a bypass, which loads nothing, and the end of the sound', async () => {
  const { host, rack, attach } = open();
  attach();
  await rack.add('voice', limiter);
  // This refusal carries no code to say that the chain has stopped, so state() rejects instead of
  // resolving as it does for a dead one.
  host.failure = new Refusal('Busy');
  await expect(rack.state()).rejects.toThrow('VST3 state unavailable; snapshot canceled');
  host.failure = undefined;
  host.knob = 7;
  host.asked = [];
  rack.bypass('voice', 0, true);
  await expect.poll(() => host.asked).toEqual(['bypass']);
  expect(rack.latency('voice')).toBeGreaterThan(0);
  rack.detach('voice');
  // The state is asked for before the close, which is how the knob's 7 gets stored.
  await expect.poll(() => host.asked).toEqual(['bypass', 'state', 'close']);
  expect(rack.chainOf('voice')[0]?.state).toEqual({ component: [7] });
});

test('a chain that dies while no sound runs is told, holds no save up, and comes back with a project', async () => {
  const { host, warnings, rack } = open();
  rack.prepareEditor('voice');
  await rack.add('voice', limiter);
  host.failure = dead;
  await rack.state();
  expect(warnings).toEqual(['Stopped']);
  // The editor still holds the chain, so restore() follows it with a retry, and that load clears
  // the host's failure.
  expect(await rack.restore(() => 'Voice')).toEqual([]);
  expect([rack.troubleOf('voice'), host.failure]).toEqual(['', undefined]);
});

test('plug-ins that died with the host come back with the next one, as they were stored', async () => {
  const { host, warnings, rack } = open();
  rack.prepareEditor('voice');
  await rack.add('voice', limiter);
  host.knob = 7;
  await rack.state();
  host.failure = withoutHost;
  await rack.state();
  expect(rack.troubleOf('voice')).toBe('The plugins are starting again, with the desktop program');
  // The next host starts with knob 0 and knows no chain. The poll ends once the 7 stored by the
  // first state() has been loaded again, without the test asking for it.
  Object.assign(host, { knob: 0, failure: new Refusal('No such chain', 'plugins-gone') });
  await expect.poll(() => [rack.troubleOf('voice'), host.knob]).toEqual(['', 7]);
  expect(warnings).toHaveLength(1);
});

test('a chain that can’t be loaded by hand changes nothing; from a project it is dry, warns, and is kept', async () => {
  const { chains, rack, attach } = open();
  chains.set({ voice: [missing] });
  // Nothing is attached yet, so restore() only compares the stored plug-ins with the host's list,
  // and this one isn't on it.
  expect(await rack.restore(() => 'Voice')).toEqual([expect.stringContaining('Voice: plugins bypassed')]);
  attach();
  await rack.configure('voice', [limiter]);
  await expect(rack.add('voice', missing)).rejects.toThrow('Not installed');
  expect([rack.chainOf('voice').length, rack.troubleOf('voice')]).toEqual([1, '']);

  chains.set({ voice: [missing, missing] });
  expect(await rack.restore(() => 'Voice')).toEqual(['Voice: plugins bypassed (Not installed)']);
  await rack.state();
  expect([chains.get(), rack.latency('voice')]).toEqual([{ voice: [missing, missing] }, 0]);
  // The plug-in that remains can't be loaded either, yet the removal holds, since remove() stores
  // the shorter list before it follows.
  await rack.remove('voice', 0);
  expect(rack.chainOf('voice')).toHaveLength(1);
});
