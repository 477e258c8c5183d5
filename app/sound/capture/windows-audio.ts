/*
 * Manages the helper processes that list, probe and capture audio devices. A listing must come
 * first: it fills the tables of inputs and drivers in which a start looks up the device id to get
 * the helper's arguments. A start opens a Capture and keeps it by token; its sound then leaves by
 * polling reads or by one attached port, not both. ASIO drivers are further kept to one user at a
 * time, by the set of busy ones and the running captures. Helper files pass an integrity check
 * before they run.
 */
import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { helperCommand } from '../../runtime/helper-command.ts';
import { isIntact } from '../../runtime/integrity.ts';
import { isFlag, isWholeWithin } from '../../shared/check.ts';
import type { AsioCapabilities, CaptureBlock, CaptureSession, NativeInputDevice } from '../../shared/native-capture.ts';
import { asRecord } from '../../shared/record.ts';
import { Refusal, refuseUnless } from '../../shared/refusal.ts';
import { Capture } from './capture.ts';
import { isCaptureRate } from './capture-stream.ts';
import {
  type AsioDriver,
  asioCapabilitiesOf,
  asioDevice,
  asioDriversOf,
  type WindowsInput,
  windowsInputsOf,
} from './native-devices.ts';
import { type AudioPort, attachAudioPort } from './windows-audio-port.ts';

const HELPER = 'audio/corvellan-windows-audio.exe';
/** Only where the system has such drivers. */
const ASIO_HELPER = 'audio/corvellan-asio-capture.exe';
const MOST_CAPTURES = 2;
const MIB = 2 ** 20;

const run = promisify(execFile);

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Captures every channel of a device, which the browser can't, by helpers that run beside the host. */
export class WindowsAudio {
  readonly #integrityRoot: string;
  /** Both are replaced when a listing has its answer: a start meanwhile finds the last one. */
  #inputs: readonly WindowsInput[] = [];
  #drivers: readonly AsioDriver[] = [];
  /** By device id: the channels that a driver had when it was last opened. */
  readonly #driverChannels = new Map<string, number>();
  /** Those that are being probed, or show their panel. */
  readonly #busyDrivers = new Set<string>();
  /** By token. One that has failed stays, with its sentence, until it is stopped. */
  readonly #captures = new Map<string, Capture>();
  /** Keeps our listeners, and those of the browser, at their inputs. */
  #holder: ChildProcess | undefined;
  /** Ends the helpers that run for a question. */
  #calls = new AbortController();

  /** Given the runtime folder. */
  constructor(integrityRoot: string) {
    this.#integrityRoot = integrityRoot;
  }

  available(): Promise<boolean> {
    return isIntact(this.#integrityRoot, HELPER);
  }

  asioAvailable(): Promise<boolean> {
    return isIntact(this.#integrityRoot, ASIO_HELPER);
  }

  async list(): Promise<readonly NativeInputDevice[]> {
    // Neither kind depends on the other's success: a failure of one still leaves the devices of
    // the other.
    const [windows, asio] = await Promise.allSettled([this.#listWindows(), this.#asioCall(['--list'])]);
    // A failed call empties the drivers, whereas #listWindows leaves the former inputs in place
    // when it fails.
    this.#drivers = asio.status === 'fulfilled' ? asioDriversOf(parsed(asio.value)) : [];
    const drivers = this.#drivers.map((driver) => asioDevice(driver, this.#driverChannels.get(driver.deviceId)));
    // The Windows failure shows only when there is no driver to offer; an ASIO failure isn't
    // reported here.
    if (windows.status === 'rejected' && drivers.length === 0) throw windows.reason;
    return [...(windows.status === 'fulfilled' ? windows.value : []), ...drivers];
  }

  async probeAsio(id: unknown): Promise<AsioCapabilities> {
    const driver = this.#freeDriver(id, 'Stop this ASIO input before checking its driver settings');
    const capabilities = asioCapabilitiesOf(parsed(await this.#occupy(driver, '--probe')));
    this.#driverChannels.set(driver.deviceId, capabilities.channels);
    return capabilities;
  }

  /** Answers when the driver's own panel has closed. */
  async panelAsio(id: unknown): Promise<true> {
    // Two minutes instead of the usual 15 seconds, as a person is using the panel; after that the
    // helper is ended.
    await this.#occupy(this.#freeDriver(id, 'Stop this ASIO input before opening driver settings'), '--panel', 120_000);
    return true;
  }

  async start(id: unknown, options?: unknown): Promise<CaptureSession> {
    if (String(id).startsWith('asio:')) return this.#startAsio(id, options);
    refuseUnless(await this.available(), 'Native Windows capture integrity check failed');
    const input = this.#inputs.find(({ device }) => device.deviceId === id);
    refuseUnless(input !== undefined, 'Selected Windows input unavailable; Detect Inputs again');
    return this.#open(HELPER, input.args);
  }

  read(token: string): CaptureBlock {
    const capture = this.#captures.get(token);
    refuseUnless(capture !== undefined, 'Capture session expired');
    // A read empties the queue, so two readers would each get only part of the sound.
    refuseUnless(!capture.transport, 'Real-time audio transport owns this capture');
    return capture.read();
  }

  attachPort(token: string, port: AudioPort, onError: (text: string) => void, running = true): void {
    const capture = this.#captures.get(token);
    refuseUnless(capture !== undefined && !capture.error, 'Capture session unavailable');
    refuseUnless(!capture.transport, 'Capture already has an audio transport');
    // Stops by token, so a closed port or a failed read also takes the capture out of the map and
    // frees its place.
    const source = { read: () => capture.read(), stop: () => void this.stop(token) };
    capture.transport = attachAudioPort(source, port, onError, running);
  }

  setPortRunning(token: string, running: unknown): true {
    const transport = this.#captures.get(token)?.transport;
    refuseUnless(transport !== undefined && isFlag(running), 'Capture transport unavailable');
    transport.setRunning(running);
    return true;
  }

  stop(token: string): true {
    const capture = this.#captures.get(token);
    // Removed first: should closing the port lead back here through the source's stop, the second
    // call finds nothing and ends.
    this.#captures.delete(token);
    capture?.stop();
    return true;
  }

  /** Ends every helper. It can be used again afterwards. */
  close(): void {
    this.#calls.abort();
    // An aborted signal stays aborted, and calls that used it would fail at once.
    this.#calls = new AbortController();
    for (const token of this.#captures.keys()) this.stop(token);
    this.#holder?.kill();
    this.#holder = undefined;
  }

  async #call(helper: string, args: readonly string[], timeout: number, maxBuffer: number): Promise<string> {
    // The signal is the one of this moment, so close ends the calls begun before it and not later
    // ones. Output beyond `maxBuffer` ends the helper too.
    const options = { timeout, maxBuffer, signal: this.#calls.signal, windowsHide: true };
    return (await run(...helperCommand(join(this.#integrityRoot, helper), args), options)).stdout;
  }

  async #listWindows(): Promise<readonly NativeInputDevice[]> {
    refuseUnless(await this.available(), 'Native Windows capture is not included or failed integrity verification');
    this.#hold();
    // A failed call and an unreadable answer both become undefined, and get the same sentence.
    const listing = await this.#call(HELPER, ['--list'], 20_000, 4 * MIB).then(parsed, () => undefined);
    refuseUnless(listing !== undefined, 'Windows audio discovery failed');
    this.#inputs = windowsInputsOf(listing);
    return this.#inputs.map(({ device }) => device);
  }

  /**
   * The browser is a child of the host's parent, too. Where a system moves nobody, the helper ends by itself; one that was
   * killed starts again with the next listing.
   */
  #hold(): void {
    if (this.#holder) return;
    const [program, args] = helperCommand(join(this.#integrityRoot, HELPER), ['--hold', `${process.ppid}`]);
    // It ends with its standard input, however the host does.
    const holder = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true });
    this.#holder = holder;
    holder.on('error', () => {});
    holder.on('exit', (_, signal) => {
      // One that ended by itself stays in the field, so it isn't started again with each listing.
      // The comparison keeps the late exit of a holder that close has killed from clearing its
      // successor.
      if (signal && this.#holder === holder) this.#holder = undefined;
    });
    holder.stdin.on('error', () => {});
  }

  async #asioCall(args: readonly string[], timeout = 15_000): Promise<string> {
    const isThere = await this.asioAvailable();
    refuseUnless(isThere, 'Optional ASIO capture helper is unavailable or failed integrity verification');
    // The helper's own complaint becomes the refusal, up to 512 characters; after a silent timeout
    // the general sentence stands. The integrity refusal above lies outside this catch and keeps
    // its words.
    return this.#call(ASIO_HELPER, args, timeout, MIB).catch(({ stderr = '' }) => {
      throw new Refusal(String(stderr).trim().slice(0, 512) || 'ASIO driver did not respond');
    });
  }

  /** A driver serves one at a time. */
  #freeDriver(id: unknown, whenCapturing: string): AsioDriver {
    refuseUnless(!this.#busyDrivers.has(String(id)), 'ASIO driver is busy');
    const driver = this.#drivers.find(({ deviceId }) => deviceId === id);
    refuseUnless(driver !== undefined, 'Selected ASIO driver unavailable; Detect Inputs again');
    // A capture that failed but wasn't stopped doesn't block its driver.
    refuseUnless(![...this.#captures.values()].some((one) => one.driver === id && !one.error), whenCapturing);
    return driver;
  }

  #occupy({ deviceId, classId }: AsioDriver, task: string, timeout?: number): Promise<string> {
    this.#busyDrivers.add(deviceId);
    // Also after a failure, or the driver would stay busy for good.
    return this.#asioCall([task, classId], timeout).finally(() => this.#busyDrivers.delete(deviceId));
  }

  async #startAsio(id: unknown, options: unknown): Promise<CaptureSession> {
    refuseUnless(await this.asioAvailable(), 'ASIO capture integrity check failed');
    // Has to come after the wait above. From here until #open has stored the capture nothing is
    // awaited, so two starts at once can't both find the driver free.
    const { deviceId, classId } = this.#freeDriver(id, 'This ASIO driver is already open');
    // A missing rate or buffer goes to the helper as 0, which is let through although other rates
    // begin at 8000.
    const { sampleRate = 0, bufferFrames = 0 } = asRecord(options);
    const isRate = sampleRate === 0 || isCaptureRate(sampleRate);
    refuseUnless(isRate && isWholeWithin(0, 8192)(bufferFrames), 'Invalid ASIO rate or buffer');
    try {
      const session = await this.#open(
        ASIO_HELPER,
        ['--capture', classId, `${sampleRate}`, `${bufferFrames}`],
        deviceId,
      );
      this.#driverChannels.set(deviceId, session.channels);
      return session;
    } catch (problem) {
      // The remembered channels are given up; the next listing says `check channels` again.
      this.#driverChannels.delete(deviceId);
      throw problem;
    }
  }

  async #open(helper: string, args: readonly string[], driver?: string): Promise<CaptureSession> {
    refuseUnless(this.#captures.size < MOST_CAPTURES, 'Stop an unused Windows capture before opening another');
    const capture = new Capture(join(this.#integrityRoot, helper), args, driver);
    // Stored before it has started, so that a capture still starting already takes its place and
    // its driver.
    this.#captures.set(capture.token, capture);
    return capture.started.catch((problem) => {
      this.#captures.delete(capture.token);
      throw problem;
    });
  }
}
