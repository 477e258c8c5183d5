import type { Cue } from '../../queue/model/cue.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { withLayersOnAir, withPreparedLayers } from './layer-places.ts';

type Running = { readonly startedAt: number | null };

/** The latest beginning of anything on Program. */
export function latestStart({ program }: State): number {
  const { liveCue, liveLayerTransport, liveLayerProgramLayers } = program;
  const layers = [...liveLayerProgramLayers, ...(liveCue.composition?.layers ?? [])];
  const running = [
    liveLayerTransport,
    liveCue.composition?.transport,
    ...layers.flatMap(({ timer, quiz }) => [timer, quiz]),
  ];
  return Math.max(...running.map((one) => one?.startedAt ?? 0));
}

/**
 * The computer's clock was set back by so many milliseconds: what runs goes on where it stands. Whatever else would begin
 * in the future begins now, or the audience would wait for it as long. `ahead`: so much of it takes back a leap ahead, of
 * which what had begun before never heard.
 */
export const followClockBack: Operation<[by: number, ahead?: number]> = (state, { now }, by, ahead = 0) => {
  const goingOn = <Run extends Running>(run: Run): Run => {
    if (run.startedAt === null) return run;
    const late = run.startedAt > now ? by : by - ahead;
    return { ...run, startedAt: Math.max(0, Math.min(now, run.startedAt - late)) };
  };
  const inLayer = (layer: CompositeLayer): CompositeLayer => ({
    ...layer,
    ...(layer.timer && { timer: goingOn(layer.timer) }),
    ...(layer.quiz && { quiz: goingOn(layer.quiz) }),
  });
  const inCue = (cue: Cue): Cue =>
    cue.composition?.transport
      ? { ...cue, composition: { ...cue.composition, transport: goingOn(cue.composition.transport) } }
      : cue;
  const { program, outputs, ...others } = withLayersOnAir(withPreparedLayers(state, inLayer), inLayer);
  const { liveCue, liveLayerTransport, lastTake } = program;
  return {
    state: {
      ...others,
      program: {
        ...program,
        liveCue: inCue(liveCue),
        liveLayerTransport: goingOn(liveLayerTransport),
        lastTake: lastTake && { ...lastTake, cue: inCue(lastTake.cue) },
      },
      outputs: {
        ...outputs,
        channels: outputs.channels.map((channel) =>
          channel.content ? { ...channel, content: { ...channel.content, cue: inCue(channel.content.cue) } } : channel,
        ),
      },
    },
    lasting: true,
  };
};
