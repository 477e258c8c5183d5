// Each of these runs in the page, from its text alone: none may use anything from outside itself.
import type { HelperDoor } from '../shared/helper-door.ts';

/** Plays the first of the backgrounds that came with the program. */
export async function checkGallery() {
  const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  const catalog: readonly unknown[] = await (await fetch('/shared-backgrounds/catalog.json')).json();
  const cards = document.querySelectorAll('main article');
  cards[0]?.querySelector('button')?.click();
  await wait(700);
  const video = document.querySelector('video');
  if (!video) throw new Error('The background gallery shows no video');
  await video.play();
  await wait(1300);
  const videoBefore = video.currentTime;
  video.currentTime = 2;
  await wait(800);
  return {
    title: document.title,
    // biome-ignore lint/performance/useDomNodeTextContent: what is seen is wanted
    bodyText: document.body.innerText.slice(0, 220),
    catalogCount: catalog.length,
    galleryCards: cards.length,
    videoBefore,
    videoAfter: video.currentTime,
    withoutModuleLoader: !('require' in window),
    desktopBridge: window.corvellanDesktop !== undefined,
    serviceWorkerController: Boolean(navigator.serviceWorker?.controller),
  };
}

/** A tone through the compressor must come out quieter, and still there. */
export async function checkStudioDynamics() {
  const [frames, sampleRate] = [16_384, 48_000];
  const context = new OfflineAudioContext(2, frames, sampleRate);
  await context.audioWorklet.addModule('/audio/studio-dynamics-worklet.js');
  const values = {
    threshold: -30,
    ratio: 4,
    attack: 0.001,
    release: 0.1,
    knee: 0,
    makeup: 0,
    detector: 80,
    rms: 0,
    link: 1,
  };
  const processor = new AudioWorkletNode(context, 'corvellan-studio-dynamics', {
    outputChannelCount: [2],
    processorOptions: { kind: 'studio-compressor', values },
  });
  const tone = Float32Array.from({ length: frames }, (_, at) => 0.2 * Math.sin((2 * Math.PI * 1000 * at) / sampleRate));
  const buffer = new AudioBuffer({ numberOfChannels: 2, length: frames, sampleRate });
  for (const side of [0, 1]) buffer.copyToChannel(tone, side);
  const source = new AudioBufferSourceNode(context, { buffer });
  source.connect(processor).connect(context.destination);
  source.start();
  const settled = (await context.startRendering()).getChannelData(0).subarray(frames / 2);
  processor.port.postMessage({ stop: true });
  processor.port.close();
  processor.disconnect();
  const finite = settled.every(Number.isFinite);
  const level = Math.sqrt(settled.reduce((sum, sample) => sum + sample ** 2, 0) / settled.length);
  const processed = level > 0.001 && level < 0.1;
  if (!finite || !processed) throw new Error('Bundled studio processor failed audio validation');
  return { moduleLoaded: true, finite, processed, frames };
}

export async function checkSongAudio(starterSounds: readonly string[]) {
  const context = new OfflineAudioContext(2, 8192, 48_000);
  for (const name of ['studio-restoration', 'instrument'])
    await context.audioWorklet.addModule(`/audio/${name}-worklet.js`);
  const pitch = {
    key: 0,
    scale: 0,
    mode: 0,
    note: 69,
    reference: 440,
    low: 70,
    high: 1000,
    floor: -55,
    confidence: 0.85,
  };
  const restorations = [
    { kind: 'vocal-tune', values: { ...pitch, speed: 100, strength: 0.7, tolerance: 15, range: 2, mix: 1 } },
    {
      kind: 'denoise',
      values: { reduction: 8, sensitivity: 1.25, smoothing: 0.75, transients: 0.85, tonal: 0.9, adaptive: 1, mix: 1 },
    },
  ];
  const processors = [
    ...restorations.map((processorOptions) => ['corvellan-studio-restoration', { processorOptions }] as const),
    ['corvellan-instrument', {}] as const,
  ];
  for (const [name, options] of processors) {
    new AudioWorkletNode(context, name, { ...options, outputChannelCount: [2] }).connect(context.destination);
  }
  for (const path of starterSounds) {
    const response = await fetch(path).catch(() => undefined);
    if (!response?.ok) throw new Error('Missing song pack');
    const sound = await context.decodeAudioData(await response.arrayBuffer()).catch(() => undefined);
    if (!sound?.duration) throw new Error('Invalid pack audio');
  }
  const finite = (await context.startRendering()).getChannelData(0).every(Number.isFinite);
  if (!finite) throw new Error('Nonfinite song processor');
  return {
    restorationModules: restorations.length,
    instrumentModule: true,
    decodedPackFiles: starterSounds.length,
    finite,
  };
}

/** A helper that doesn't answer at all fails the check. */
export async function checkHelpers(encoderDoor: HelperDoor | undefined, lightingDoor: HelperDoor | undefined) {
  const ask = async (door: HelperDoor | undefined, path: string, headers = {}) =>
    (await fetch(`${door?.address}${path}`, { headers: { ...headers, Authorization: `Bearer ${door?.key}` } })).json();
  const encoder = await ask(encoderDoor, '/health');
  const lighting = await ask(lightingDoor, '/discovery', { 'X-Corvellan-Discovery': '1' });
  return { encoder: encoder?.ok === true, lighting: lighting?.version === 1 && typeof lighting.token === 'string' };
}
