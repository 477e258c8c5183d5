import { Endings } from '../../../shared/endings.ts';
import { keep } from '../../../shared/keep.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { keepRunning } from '../../mixer/engine/keep-running.ts';
import { silentLevels } from '../../mixer/engine/levels.ts';
import { type Mixer, mixerEngine } from '../../mixer/engine/mixer.ts';
import { usualInput } from '../../mixer/model/devices.ts';
import { changeMixer } from '../../mixer/operations/change-mixer.ts';
import { isLiveTrack } from '../../shell/engine/live-track.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { Turns } from '../../shell/engine/turns.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import { Signal } from '../../shell/signal.ts';
import type { State } from '../../state.ts';
import { type StreamAudioSource, streamAudioContextOptions, streamAudioSourceOf } from '../model/stream-audio.ts';
import { changeStreaming, updateStreamingSettings } from '../operations/change-streaming.ts';
import { streamPipelineInUse } from '../operations/in-use.ts';
import { GuestReturnBuses } from './guests/return-buses.ts';
import { type StreamStereoInsertRack, streamStereoRack } from './stereo-rack.ts';
import {
  applyStreamAudioSettings,
  createStreamAudioProcessor,
  readLevels,
  STREAM_METER_MS,
  type StreamAudioProcessor,
  setStreamAudioSource,
} from './stream-audio-processor.ts';

const connectedStatus = {
  'stereo-input': 'Stereo input connected',
  'master-bus': 'Multitrack master bus connected',
} as const;

const CONNECTING = 'Connecting audio input; current feed continues...';
/** An input that is open would be given out again as it is: it is closed first. */
const OPENING_ANEW = 'Opening the audio input anew: it is silent until then...';

const deviceFields = { 'stereo-input': 'stereoDeviceId', 'master-bus': 'inputDeviceId' } as const;

const chosenSource = ({ streaming }: State): StreamAudioSource => streamAudioSourceOf(streaming.settings);

/** Keeps the stream's sound on the chosen source. Until that one plays, the one before it goes on. */
export class StreamAudio implements Engine {
  readonly levels = new Signal(silentLevels);
  readonly #shell: Shell;
  readonly #mixer: Mixer;
  readonly #rack: Pick<StreamStereoInsertRack, 'attach'>;
  readonly #endings: Endings;
  #processor: StreamAudioProcessor | undefined;
  #returns: GuestReturnBuses | undefined;
  #connected: StreamAudioSource | undefined;
  #meters: ReturnType<typeof setInterval> | undefined;
  readonly #switches = new Turns();

  constructor(shell: Shell, mixer: Mixer, rack: Pick<StreamStereoInsertRack, 'attach'>) {
    this.#shell = shell;
    this.#mixer = mixer;
    this.#rack = rack;
    this.#endings = new Endings([
      shell.watch(
        (state) => `${chosenSource(state)} ${state.mixer.stereoActive} ${state.mixer.running}`,
        () => this.#follow(),
      ),
      shell.watch(
        (state) => state.streaming.audio,
        (settings) => this.#processor && applyStreamAudioSettings(this.#processor, settings),
      ),
      mixer.watchStereoStream(() => this.#follow()),
      shell.watch(streamPipelineInUse, () => this.#runMeters()),
    ]);
  }

  /** What the stream and the recording carry, once somebody has needed it. */
  get sound(): MediaStream | undefined {
    return this.#processor?.destination.stream;
  }

  ensureStreamAudioProcessor(): StreamAudioProcessor {
    if (this.#processor) return this.#processor;
    const { settings, audio } = this.#shell.state.streaming;
    const processor = createStreamAudioProcessor(new AudioContext(streamAudioContextOptions(settings.audioSampleRate)));
    keepRunning(processor.context);
    this.#processor = processor;
    this.#rack.attach(processor, chosenSource(this.#shell.state) === 'stereo-input');
    applyStreamAudioSettings(processor, audio);
    this.#follow();
    this.#runMeters();
    return processor;
  }

  /** Whether a source feeds it. */
  get isFed(): boolean {
    return this.#processor?.source !== undefined;
  }

  /**
   * The stream's sound, from the chosen source, which is started if it must be. `byHand`: also one that the operator has
   * stopped. Fails with a sentence.
   */
  async ensureStreamAudio({ byHand = false } = {}): Promise<MediaStream> {
    const kind = chosenSource(this.#shell.state);
    // A song may have started the mixer, without its input.
    if (kind === 'master-bus' || !this.#playing(kind)) await (byHand ? this.#open(kind) : this.#start(kind));
    const stream = this.#playing(kind);
    refuseUnless(
      stream !== undefined,
      'No audio feed: allow microphone access and choose an available stereo input or multitrack device.',
    );
    const processor = this.ensureStreamAudioProcessor();
    if (kind === chosenSource(this.#shell.state)) this.#connect(processor, kind, stream);
    return processor.destination.stream;
  }

  /** Whether the stream carries that source afterwards. */
  async chooseStreamAudioSource(choice: string): Promise<boolean> {
    const audioSource = choice === 'stereo-input' ? choice : 'master-bus';
    this.#shell.run(updateStreamingSettings, { audioSource });
    // Starting a stereo input that plays would open it anew, and that is heard. The mixer may play without its input.
    if (audioSource === 'master-bus' || !this.#playing(audioSource)) {
      return this.#switchTo(audioSource, () => this.#open(audioSource));
    }
    this.#switches.take();
    this.ensureStreamAudioProcessor();
    return true;
  }

  /** Starts the source on that device, or its present one anew. If it can't, both go back to what still plays. */
  switchStreamAudioSource(kind: StreamAudioSource, deviceId?: string): Promise<boolean> {
    const device = deviceId ?? this.#shell.state.mixer[deviceFields[kind]];
    if (kind === 'stereo-input') return this.#switchTo(kind, () => this.#mixer.startStereoCapture(device));
    const anew = deviceId === undefined;
    return this.#switchTo(kind, () => this.#mixer.startMixer(device, { anew }), anew ? OPENING_ANEW : undefined);
  }

  async #switchTo(kind: StreamAudioSource, start: () => Promise<boolean>, news = CONNECTING): Promise<boolean> {
    const isNewest = this.#switches.take();
    const previousDeviceId = this.#shell.state.mixer[deviceFields[kind]];
    // Of another one, nobody would say here how it went.
    if (kind === chosenSource(this.#shell.state)) this.#tell(news);
    try {
      const started = await start();
      if (!isNewest()) return false;
      if (!started) {
        throw new Refusal(
          // Nothing is kept of an input that was closed. It may come back by itself.
          news === OPENING_ANEW
            ? 'Audio input could not be opened anew. Check permission and device availability.'
            : 'Audio input could not switch. Check permission and device availability; previous input kept.',
        );
      }
      const stream = this.#streamOf(kind);
      if (!stream) throw new Refusal('The Audio mix is not ready; previous feed kept.');
      if (kind === chosenSource(this.#shell.state)) this.#connect(this.ensureStreamAudioProcessor(), kind, stream);
      return true;
    } catch (problem) {
      if (!isNewest()) return false;
      // Opened anew, it was no other choice: what is chosen now was chosen in the mixer since.
      if (news !== OPENING_ANEW) this.#shell.run(changeMixer, { [deviceFields[kind]]: previousDeviceId });
      if (kind !== chosenSource(this.#shell.state)) return false;
      if (this.#connected) this.#shell.run(updateStreamingSettings, { audioSource: this.#connected });
      this.#tell(sentenceOf(problem, 'Audio could not switch; previous input kept'));
      return false;
    }
  }

  /** Looks for inputs, and starts the source on the one that it has, or else on the usual one. */
  async redetectStreamAudioSource(kind: StreamAudioSource): Promise<void> {
    const found = await (kind === 'stereo-input' ? this.#mixer.detectStereoInputs() : this.#mixer.detectAudioDevices());
    const current = this.#shell.state.mixer[deviceFields[kind]];
    const deviceId = found && (found.some((one) => one.deviceId === current) ? current : usualInput(found));
    if (deviceId !== undefined) await this.switchStreamAudioSource(kind, deviceId);
  }

  /** What the guests hear plays in the stream's context, and outlasts any source. */
  openGuestReturns(): GuestReturnBuses {
    const { context } = this.ensureStreamAudioProcessor();
    if (context.state === 'suspended') context.resume().catch(() => {});
    this.#returns ??= new GuestReturnBuses(context);
    return this.#returns;
  }

  /** A guest hears the mix without themselves. A stereo input holds no guest, so they hear all of it. */
  refreshGuestReturnFeeds(channels = this.#shell.state.mixer.channels, master = this.#shell.state.mixer.master): void {
    const { state } = this.#shell;
    const { graph } = this.#mixer;
    // Not the choice alone: until the stereo input plays, the stream still holds the master, and the guests in it.
    const source = this.#connected ?? chosenSource(state);
    for (const { id } of state.streaming.guests) {
      const heard =
        source === 'master-bus'
          ? graph?.router.mixMinus(id, channels, graph.strips, master, state.mixer.routing)
          : this.sound;
      this.#returns?.setReturnInput(id, heard);
    }
  }

  close(): void {
    this.#endings.end();
    this.#switches.take();
    clearInterval(this.#meters);
    this.#returns?.close();
    this.#processor?.source?.node.disconnect();
    void this.#processor?.context.close();
  }

  #start(kind: StreamAudioSource): Promise<boolean> {
    if (kind === 'master-bus') return this.#mixer.ensureMixer();
    return this.#mixer.startStereoCapture(this.#shell.state.mixer.stereoDeviceId);
  }

  /** By the operator's hand. A mixer that a song runs plays on without an input, and says why it has none. */
  async #open(kind: StreamAudioSource): Promise<boolean> {
    const isClosed = kind === 'master-bus' && this.#mixer.inputs.isStopped;
    if (await (isClosed ? this.#mixer.startMixer() : this.#start(kind))) return true;
    if (kind === 'stereo-input' || !this.#playing(kind)) return false;
    this.#shell.say(this.#shell.state.mixer.status.text);
    return true;
  }

  #streamOf(kind: StreamAudioSource): MediaStream | undefined {
    return kind === 'stereo-input' ? this.#mixer.stereoStream : this.#mixer.graph?.masterStream;
  }

  #playing(kind: StreamAudioSource): MediaStream | undefined {
    const stream = this.#streamOf(kind);
    return stream?.getAudioTracks().some(isLiveTrack) ? stream : undefined;
  }

  #follow(): void {
    const processor = this.#processor;
    if (!processor) return;
    const kind = chosenSource(this.#shell.state);
    const stream = this.#playing(kind);
    if (stream) this.#connect(processor, kind, stream);
    else if (kind === this.#connected) {
      processor.source?.node.disconnect();
      processor.source = undefined;
      this.#tell('Audio stopped; video and destinations continue');
    } else if (processor.source?.tracks.some(isLiveTrack)) {
      this.#tell('Keeping current audio while the selected input connects');
    } else this.#tell('Selected audio source is not running');
  }

  #connect(processor: StreamAudioProcessor, kind: StreamAudioSource, stream: MediaStream): void {
    setStreamAudioSource(processor, stream, kind !== this.#connected);
    // It fails only when the account is left meanwhile.
    if (processor.context.state === 'suspended') processor.context.resume().catch(() => {});
    this.#connected = kind;
    this.#rack.attach(processor, kind === 'stereo-input');
    this.refreshGuestReturnFeeds();
    this.#tell(connectedStatus[kind]);
  }

  #runMeters(): void {
    clearInterval(this.#meters);
    const processor = this.#processor;
    if (!processor || !streamPipelineInUse(this.#shell.state)) this.levels.set(silentLevels);
    else
      this.#meters = setInterval(
        () => this.levels.set(keep(this.levels.get(), readLevels(processor))),
        STREAM_METER_MS,
      );
  }

  #tell(audioStatus: string): void {
    this.#shell.run(changeStreaming, { audioStatus });
  }
}

export const streamAudio: EngineMaker<StreamAudio> = (shell, _, engines) =>
  new StreamAudio(shell, engines.get(mixerEngine), engines.get(streamStereoRack));
