/*
 * Turns the bytes of MIDI messages into signals for timecode, clock and machine control, and lets
 * these act on playback when switched on. `hear` hands each message to the decoder, the clock
 * follower and the MMC parser, each behind its own switch, while a timer asks the same decoding
 * state whether the source has gone quiet. Switches change through `set` alone, which works out
 * what they depend on, resets what went off and then evaluates the chase. It runs again when the
 * desk, its link or the forms change, so a lost condition takes its switches down.
 */
import { Endings } from '../../../../shared/endings.ts';
import { keep } from '../../../../shared/keep.ts';
import { previewTimecodeMapping, type TimecodeLockState } from '../../../../shared/lighting/timecode.ts';
import { timelineExtent } from '../../../compositor/model/timeline.ts';
import type { Engine, EngineMaker } from '../../../shell/engines.ts';
import type { Shell } from '../../../shell/shell.ts';
import { Signal } from '../../../shell/signal.ts';
import { CHASE_OFF, TimecodeChasePolicy } from '../../model/timecode/chase-policy.ts';
import type { TimecodeFrame } from '../../model/timecode/frame.ts';
import { TimecodeLockPolicy } from '../../model/timecode/lock-policy.ts';
import { MidiClockFollower, type MidiClockStatus } from '../../model/timecode/midi-clock.ts';
import { gateMmcCommand, MMC_OFF, type MmcMessage, parseMmc } from '../../model/timecode/mmc.ts';
import { MtcDecoder } from '../../model/timecode/mtc-decoder.ts';
import { mediaCommand } from '../../operations/media-command.ts';
import { type LightingConsole, lightingConsole } from '../lighting-console.ts';
import { type PlaybackControls, playbackControls } from './playback-controls.ts';

/** Each starts off, and is never kept. `control` lets MMC move the composition; `chase` lets MTC play the markers. */
export type MonitorSwitches = Readonly<Record<'mtc' | 'transport' | 'mmc' | 'control' | 'chase', boolean>>;

const allOff: MonitorSwitches = { mtc: false, transport: false, mmc: false, control: false, chase: false };
const idleClock: MidiClockStatus = { ticks: 0, clock: 'idle' };

/** Silence sends no message: it is looked for this often. */
const POLL_MS = 250;

/** Hears timecode, clock and machine control. Each reading is a signal of its own, since they tick many times a second. */
export class TimecodeMonitors implements Engine {
  readonly switches = new Signal(allOff);
  readonly frame = new Signal<TimecodeFrame | undefined>(undefined);
  readonly lock = new Signal<TimecodeLockState>('idle');
  readonly clock = new Signal(idleClock);
  readonly mmcMessage = new Signal<MmcMessage | undefined>(undefined);
  readonly mmcText = new Signal(MMC_OFF);
  readonly chaseText = new Signal(CHASE_OFF);
  readonly #shell: Shell;
  readonly #desk: LightingConsole;
  readonly #controls: PlaybackControls;
  readonly #chase = new TimecodeChasePolicy();
  readonly #endings: Endings;
  #decoder = new MtcDecoder();
  #policy = new TimecodeLockPolicy();
  #follower = new MidiClockFollower();
  /**
   * The input for which `control` was last worked out. `set` compares it with the forms to notice
   * that another one was chosen.
   */
  #device: string;
  #polling: ReturnType<typeof setInterval> | undefined;

  constructor(shell: Shell, desk: LightingConsole, controls: PlaybackControls) {
    this.#shell = shell;
    this.#desk = desk;
    this.#controls = controls;
    // Has to be filled in before the subscriptions below, because `set` compares it with the
    // device in the forms and would otherwise see a change.
    this.#device = controls.forms.get().device;
    this.#endings = new Endings(
      [desk.state, desk.link.state, controls.forms].map((one) => one.subscribe(() => this.set({}))),
    );
  }

  /**
   * True while the link has no client. The kind of the engine is a separate condition, which
   * `#runChase` checks before it sends.
   */
  get isSimulationOnly(): boolean {
    return this.#desk.link.state.get().client === undefined;
  }

  /** A switch goes off with whatever it depends on, and stays off. */
  set(change: Partial<MonitorSwitches>): void {
    const before = this.switches.get();
    // With the engine disabled the change is ignored and everything goes off. As the result is
    // stored, enabling the engine again brings no switch back.
    const wanted = this.#desk.state.get().engineEnabled ? { ...before, ...change } : allOff;
    const { device } = this.#controls.forms.get();
    // Choosing another input withdraws `control` once: the new device is remembered right after,
    // so the operator can grant it again for that input.
    const control = wanted.control && wanted.mmc && device === this.#device;
    this.#device = device;
    // With mtc and chase on, `{ mtc: false }` also stores chase as false. A later `{ mtc: true }`
    // then starts from that false and leaves the chase off.
    const now = keep(before, { ...wanted, control, chase: wanted.chase && wanted.mtc && this.isSimulationOnly });
    // Stored before `#switched`, which changes the forms that this class listens to: should `set`
    // run again from there, it already finds the new switches.
    this.switches.set(now);
    if (now !== before) this.#switched(before, now);
    this.#runChase();
  }

  switchOff(): void {
    this.set(allOff);
  }

  /** A message of the chosen input. */
  hear(bytes: readonly number[], now: number): void {
    const { mtc, transport, mmc } = this.switches.get();
    // With mtc off the decoder sees no bytes at all. With it on, a message that yields no frame
    // leaves frame and lock as they are. `#runChase` reads both signals, so they are set first.
    const frame = mtc && this.#decoder.push(bytes, now);
    if (frame) {
      this.frame.set(frame);
      this.lock.set(this.#policy.observe(frame));
      this.#runChase();
    }
    // `now` must be on the clock of performance.now(), since `#poll` passes that to the same
    // follower.
    if (transport) this.#showClock(this.#follower.push(bytes, now));
    const message = mmc && parseMmc(bytes);
    if (message) this.#obey(message);
  }

  close(): void {
    this.#endings.end();
    clearInterval(this.#polling);
  }

  #switched(before: MonitorSwitches, { mtc, transport, mmc, control }: MonitorSwitches): void {
    // A fresh decoder and policy keep the next run from building on half-received or old timecode.
    if (before.mtc && !mtc) {
      this.#decoder = new MtcDecoder();
      this.#policy = new TimecodeLockPolicy();
      this.frame.set(undefined);
      this.lock.set('idle');
      this.#controls.forms.change({ mtcPreview: false });
    }
    if (!transport) {
      this.#follower = new MidiClockFollower();
      this.clock.set(idleClock);
    }
    if (!mmc) this.mmcMessage.set(undefined);
    if (control !== before.control) {
      this.mmcText.set(control ? 'Safe MMC composition commands enabled for this session' : MMC_OFF);
    }
    // Every change of a switch restarts the timer, so clearing first prevents a second one from
    // running beside it. It stays off unless mtc or transport is on.
    clearInterval(this.#polling);
    if (mtc || transport) this.#polling = setInterval(() => this.#poll(), POLL_MS);
  }

  #poll(): void {
    const now = performance.now();
    this.lock.set(this.#policy.status(now));
    this.#showClock(this.#follower.status(now));
    this.#runChase();
  }

  #showClock(status: MidiClockStatus): void {
    this.clock.set(keep(this.clock.get(), status));
  }

  /**
   * The message and the gate's reason are shown even if no command comes out of it, so MMC can be
   * watched with `control` off.
   */
  #obey(message: MmcMessage): void {
    const duration = timelineExtent(this.#shell.state.compositor);
    const { command, reason } = gateMmcCommand(this.switches.get().control, this.#device, message, duration);
    this.mmcMessage.set(message);
    this.mmcText.set(reason);
    if (command) this.#shell.run(mediaCommand, command);
  }

  #runChase(): void {
    const desk = this.#desk;
    const [{ chase }, lock] = [this.switches.get(), this.lock.get()];
    const { mtcOffset } = this.#controls.forms.get();
    const { target } = previewTimecodeMapping(chase, this.frame.get()?.position, lock, mtcOffset, 0);
    // Evaluated with the chase off too, since the policy may still have a release to give after
    // the switch has gone off.
    const { command, reason } = this.#chase.evaluate(chase, this.isSimulationOnly, lock, target, desk.show.timeline);
    this.chaseText.set(reason);
    // Not even its last release may reach real lights.
    if (command && desk.state.get().engineEnabled && desk.engine.kind.get() === 'simulation')
      desk.sendPlayback(command);
  }
}

export const timecodeMonitors: EngineMaker<TimecodeMonitors> = (shell, _, engines) =>
  new TimecodeMonitors(shell, engines.get(lightingConsole), engines.get(playbackControls));
