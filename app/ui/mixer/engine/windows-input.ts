import { AUDIO_PORT, AUDIO_PORT_STATUS } from '../../../shared/audio-port.ts';
import {
  type CaptureSession,
  INPUT_GONE,
  MOST_UNACKNOWLEDGED,
  type WindowsAudioBridge,
} from '../../../shared/native-capture.ts';
import { asRecord } from '../../../shared/record.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { repeat } from '../../../shared/waiting.ts';
import { BANK, type WindowsInputOptions } from '../../audio/windows-input.ts';
import { loadWorklet } from '../../audio/worklet-loader.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Services } from '../../shell/services.ts';
import { asioSettingsKey, readAsioSettings } from '../model/asio-settings.ts';
import { isAsio } from '../model/devices.ts';
import { bankedOutputs, type NativeInputFeed } from './mixer-input.ts';

const ATTACH_MS = 5000;
const POLL_MS = 10;

/** Opens an input of the desktop's own capture. `onFailure` hears why it has ended by itself. */
export type OpenNativeInput = (
  context: AudioContext,
  deviceId: string,
  onFailure: (sentence: string) => void,
) => Promise<NativeInputFeed>;

/** What a way of bringing sound to the processor works with, until `ended`. */
type Feeding = {
  readonly ask: WindowsAudioBridge;
  readonly token: string;
  readonly node: AudioWorkletNode;
  readonly ended: AbortSignal;
  fail(sentence: string): void;
};

export async function openWindowsInput(
  { bridge, storage }: Pick<Services, 'bridge' | 'storage'>,
  ...[context, deviceId, onFailure]: Parameters<OpenNativeInput>
): Promise<NativeInputFeed> {
  refuseUnless(bridge !== undefined, 'Windows audio requires the installed desktop app');
  const ask = bridge.windowsAudio;
  await loadWorklet(context, 'windows-input');
  const options = isAsio(deviceId) ? readAsioSettings(storage.get(asioSettingsKey(deviceId))) : undefined;
  const session = await ask({ op: 'start', deviceId, options });
  const { token, channels: count, sampleRate } = session;

  const ending = new AbortController();
  const ended = ending.signal;
  ended.addEventListener('abort', () => ask({ op: 'stop', token }).catch(() => {}));
  let hasStarted = false;
  const fail = (sentence: string) => {
    if (ended.aborted) return;
    ending.abort();
    if (hasStarted) onFailure(sentence);
  };
  try {
    const { node, banks } = buildProcessor(context, session, ended);
    const feeding = { ask, token, node, ended, fail };
    if (bridge.windowsAudioTransport === 'worklet-port-v1') await sendAudioPortToHost(feeding);
    else void poll(feeding);
    refuseUnless(!ended.aborted, 'Native input disconnected during startup');
    hasStarted = true;
    return {
      ...bankedOutputs(banks),
      count,
      sampleRate,
      get alive() {
        return !ended.aborted;
      },
      close: () => ending.abort(),
    };
  } catch (problem) {
    ending.abort();
    throw problem;
  }
}

function buildProcessor(context: AudioContext, { channels, sampleRate }: CaptureSession, ended: AbortSignal) {
  const widths = Array.from({ length: Math.ceil(channels / BANK) }, (_, bank) =>
    Math.min(BANK, channels - bank * BANK),
  );
  const node = new AudioWorkletNode(context, 'corvellan-windows-input', {
    numberOfInputs: 0,
    numberOfOutputs: widths.length,
    outputChannelCount: widths,
    processorOptions: { channels, sampleRate } satisfies WindowsInputOptions,
  });
  const banks = widths.map((numberOfOutputs, bank) => {
    const splitter = new ChannelSplitterNode(context, { numberOfOutputs });
    node.connect(splitter, bank);
    return splitter;
  });
  // It plays on while no strip listens, and so is never stale.
  const silent = new GainNode(context, { gain: 0 });
  node.connect(silent).connect(context.destination);
  ended.addEventListener('abort', () => {
    // Once the port has been handed over, its relay says this.
    node.port.postMessage({ stop: true });
    for (const one of [node, silent, ...banks]) one.disconnect();
  });
  return { node, banks };
}

/** From then on the host feeds the processor past this thread. It only has to know whether the context runs. */
async function sendAudioPortToHost({ ask, token, node, ended, fail }: Feeding): Promise<void> {
  const isRunning = () => node.context.state === 'running';
  await new Promise<void>((resolve, reject) => {
    const refuse = (sentence: string) => {
      reject(new Refusal(sentence));
      fail(sentence);
    };
    const timer = setTimeout(refuse, ATTACH_MS, 'Native audio transport did not attach; reconnect this input');
    const hear = ({ source, origin, data }: MessageEvent) => {
      const status = asRecord(data);
      if (source !== window || origin !== location.origin) return;
      if (status.type !== AUDIO_PORT_STATUS || status.token !== token) return;
      clearTimeout(timer);
      if (status.ok === true) resolve();
      else refuse(String(status.error || 'Native audio transport stopped').slice(0, 300));
    };
    addEventListener('message', hear, { signal: ended });
    postMessage({ type: AUDIO_PORT, token, running: isRunning() }, location.origin, [node.port]);
  });
  const tellState = () =>
    ask({ op: 'port-state', token, running: isRunning() }).catch((problem) =>
      fail(sentenceOf(problem, 'Audio state update failed')),
    );
  node.context.addEventListener('statechange', tellState, { signal: ended });
  await tellState();
}

/** For a host that takes no port: the page fetches the sound, and a busy page leaves gaps. */
async function poll({ ask, token, node, ended, fail }: Feeding): Promise<void> {
  let unacknowledged = 0;
  /** How often the sound had broken by the last block. Nothing: that block was thrown away. */
  let breaks: number | undefined = 0;
  node.port.onmessage = () => unacknowledged--;
  async function pass(): Promise<void> {
    const { pcm, dropped, discontinuities } = await ask({ op: 'read', token });
    const isTaken = node.context.state === 'running' && unacknowledged < MOST_UNACKNOWLEDGED;
    if (isTaken) {
      unacknowledged++;
      node.port.postMessage({ pcm, reset: breaks !== dropped + discontinuities }, [pcm.buffer]);
    }
    breaks = isTaken ? dropped + discontinuities : undefined;
  }
  try {
    await repeat(POLL_MS, () => !ended.aborted, pass);
  } catch (problem) {
    fail(sentenceOf(problem, INPUT_GONE));
  }
}
