// Runs in the page. Each rendering is built first, so that only the playing is measured.

import { offlineContext, RATE, whenLoaded } from '../../app/ui/effects/testing/render.ts';
import { Desk } from '../../app/ui/mixer/engine/desk.ts';
import { inSeries } from '../../app/ui/mixer/engine/insert-rack.ts';
import { initialMixer } from '../../app/ui/mixer/model/mixer-state.ts';

const MOVES_A_SECOND = 60;

let context: OfflineAudioContext;

/** The 48 strips of a new mixer, the first so many with noise on them. */
export async function prepare(seconds: number, sounding: number, moving: boolean): Promise<void> {
  context = offlineContext(seconds, RATE, (path) => path);
  const desk = new Desk(context, inSeries([]));
  const channels = initialMixer.channels.map((channel, place) => ({ ...channel, armed: place < sounding }));
  desk.applyChannelParams({ ...initialMixer, channels });
  desk.master.output.connect(context.destination);

  const buffer = new AudioBuffer({ length: RATE, sampleRate: RATE });
  buffer.getChannelData(0).set(Array.from({ length: RATE }, () => Math.random() * 0.2 - 0.1));
  const noise = new AudioBufferSourceNode(context, { buffer, loop: true });
  for (const { patch } of [...desk.strips.values()].slice(0, sounding)) {
    for (const side of [0, 1]) noise.connect(patch, 0, side);
  }
  noise.start();
  await whenLoaded(context);

  for (let move = 1; moving && move < seconds * MOVES_A_SECOND; move += 1) {
    void context.suspend(move / MOVES_A_SECOND).then(() => {
      const moved = channels.map((channel, place) =>
        place === 0 ? { ...channel, fader: (move % 100) / 100 } : channel,
      );
      desk.applyChannelParams({ ...initialMixer, channels: moved });
      return context.resume();
    });
  }
}

export const play = async (): Promise<void> => void (await context.startRendering());
