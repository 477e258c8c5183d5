// A worker that carries the blocks of one chain of plug-ins between the audio thread and the host.
import { messageOf, type RefusalCode, refusalCodeOf } from '../../shared/refusal.ts';
import type { PluginAnswer, Vst3BlockMessage } from '../../shared/vst3-request.ts';
import { Road } from './road.ts';

export type PluginRelayOrder = { readonly secret: string; readonly chain: string; readonly port: MessagePort };

/** Why it plays no more. An error of its own kind wouldn't outlast the way to the page. */
export type PluginRelayEnd = { readonly reason: string; readonly code: RefusalCode | undefined };

self.onmessage = ({ data: { secret, chain, port } }: MessageEvent<PluginRelayOrder>) => {
  const road = new Road(secret);
  port.onmessage = async ({ data }: MessageEvent<Vst3BlockMessage>) => {
    try {
      const pcm = (await road.ask('vst3', { ...data, op: 'process', chain })) as Float32Array;
      port.postMessage({ type: 'audio', id: data.id, pcm } satisfies PluginAnswer, [pcm.buffer]);
    } catch (problem) {
      postMessage({ reason: messageOf(problem), code: refusalCodeOf(problem) } satisfies PluginRelayEnd);
    }
  };
};
