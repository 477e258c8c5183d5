import { Endings } from '../../../shared/endings.ts';

/** Effects that can stand in a strip, a bus or the master. Without a chain for that id, sound passes as it is. */
export interface InsertRack {
  /** Answers with the node at which the chain's sound comes out. */
  attach(context: BaseAudioContext, stripId: string, input: AudioNode): AudioNode;
  detach(stripId: string): void;
  /** Seconds by which the chain's sound is late. */
  latency(stripId: string): number;
  /** Hears when a latency may have changed. Ends with the returned function. */
  subscribe(listener: () => void): () => void;
}

/** Several racks as one: sound passes them in this order. */
export const inSeries = (racks: readonly InsertRack[]): InsertRack => ({
  attach: (context, stripId, input) => racks.reduce((node, rack) => rack.attach(context, stripId, node), input),
  detach(stripId) {
    for (const rack of racks) rack.detach(stripId);
  },
  latency: (stripId) => racks.reduce((sum, rack) => sum + rack.latency(stripId), 0),
  subscribe: (listener) => new Endings(racks.map((rack) => rack.subscribe(listener))).end,
});
