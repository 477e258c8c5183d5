import type { PluginAnswer, Vst3BlockMessage } from '../../shared/vst3-request.ts';

/** What the desktop's bridge does with a processor's port, in a page that can start no worker with a road to the host. */
export function playBlocksOf(
  port: object,
  play: (block: Vst3BlockMessage) => Promise<ArrayLike<number>>,
): Promise<void> {
  return new Promise((_, reject) => {
    (port as MessagePort).onmessage = ({ data }: MessageEvent<Vst3BlockMessage>) => {
      const answer = (pcm: ArrayLike<number>) =>
        (port as MessagePort).postMessage({ type: 'audio', id: data.id, pcm } satisfies PluginAnswer);
      play(data).then(answer, reject);
    };
  });
}
