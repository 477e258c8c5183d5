import type { AudioChannel } from './channel.ts';
import { type AudioRouting, channelRole } from './routing.ts';

/** `controlLevel`: the fader as it is heard, with solos. `groupLevel`: what its groups make of it. */
type Taps<Node> = {
  readonly trim: Node;
  readonly monitor: Node;
  readonly controlLevel?: number;
  readonly groupLevel?: number;
};

/** Without `level` and `pan`, the strip has applied them already. */
export type MonitorSource<Node> = { readonly node: Node; readonly level?: number; readonly pan?: number };

/** What somebody who records hears of themselves. `dry`: from before the effects, which would delay it. */
export function monitorSources<Node>(
  channels: readonly AudioChannel[],
  strips: ReadonlyMap<string, Taps<Node>>,
  routing: AudioRouting,
  dry: boolean,
): readonly MonitorSource<Node>[] {
  return channels.flatMap(({ id, armed, monitor, mute, fader, pan }): MonitorSource<Node>[] => {
    const strip = strips.get(id);
    if (!strip || !armed || !monitor) return [];
    if (!dry) return [{ node: strip.monitor }];
    if (channelRole(routing, id) !== 'track') return [];
    const { controlLevel = fader, groupLevel = 1 } = strip;
    return [{ node: strip.trim, level: mute ? 0 : controlLevel * groupLevel, pan }];
  });
}
