// Runs in the page. Each rendering is built first, so that only the playing is measured.

import { type EffectKind, effectCatalog, isEffectKind } from '../../app/ui/effects/model/effect-catalog.ts';
import { insertOf, rackOf } from '../../app/ui/effects/testing/rack.ts';
import { hiss, offlineContext, RATE, tone, whenLoaded } from '../../app/ui/effects/testing/render.ts';
import { Desk } from '../../app/ui/mixer/engine/desk.ts';
import { defaultAudioChannel } from '../../app/ui/mixer/model/channel.ts';
import { defaultAudioMaster } from '../../app/ui/mixer/model/master.ts';
import { emptyRouting } from '../../app/ui/mixer/model/routing.ts';

export const kinds = Object.keys(effectCatalog).filter(isEffectKind);

let context: OfflineAudioContext;

async function prepare(seconds: number, wire: (voice: AudioNode) => AudioNode): Promise<void> {
  context = offlineContext(seconds, RATE, (path) => path);
  const [note, noise] = [tone(228), hiss(0.01)];
  const buffer = context.createBuffer(1, RATE, RATE);
  buffer.copyToChannel(
    new Float32Array(RATE).map((_, frame) => note(frame / RATE) + noise(frame / RATE)),
    0,
  );
  const voice = new AudioBufferSourceNode(context, { buffer, loop: true });
  voice.start();
  wire(voice).connect(context.destination);
  await whenLoaded(context);
}

export const prepareEffect = (seconds: number, kind: EffectKind) =>
  prepare(seconds, (voice) => rackOf({ voice: [insertOf(kind)] }).attach(context, 'voice', voice));

export const prepareService = (seconds: number) =>
  prepare(seconds, (voice) => {
    const effects: EffectKind[] = [...Array<EffectKind>(8).fill('studio-compressor'), 'denoise', 'reverb', 'reverb'];
    const channels = Array.from({ length: 48 }, (_, index) => defaultAudioChannel(index, { armed: true }));
    const chains = channels.map(({ id }, index) => [id, effects.slice(index, index + 1).map((kind) => insertOf(kind))]);
    const desk = new Desk(context, rackOf(Object.fromEntries(chains)));
    desk.applyChannelParams({ channels, master: defaultAudioMaster, routing: emptyRouting(), eqBypass: {} });
    for (const { trim } of desk.strips.values()) voice.connect(trim);
    return desk.master.output;
  });

export async function play(): Promise<void> {
  await context.startRendering();
}
