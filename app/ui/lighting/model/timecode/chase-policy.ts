import type { MediaTimelineMarker } from '../../../../shared/lighting/collections.ts';
import { timelineMarkerAt } from '../../../../shared/lighting/cue-timeline.ts';
import type { LightingEngineCommand } from '../../../../shared/lighting/protocol.ts';
import { DAY, type TimecodeLockState } from '../../../../shared/lighting/timecode.ts';
import { isNumberInRange } from '../../../../shared/lighting/values.ts';

/** The composition takes the stage, and no list's place: GO goes on in the service. */
const dark = { type: 'release', keepsPlaces: true } as const;

/** Recalls each marker's scene once, whichever way the time came into its span. */
export class MarkerFollower {
  #activeKey: string | undefined;

  /** What the engine must be told, if this is another span than the last. */
  moveTo(marker: MediaTimelineMarker | undefined): LightingEngineCommand | undefined {
    const key = marker ? `cue:${marker.id}` : 'before-first-cue';
    if (key === this.#activeKey) return undefined;
    this.#activeKey = key;
    return marker ? { type: 'scene', id: marker.sceneId } : dark;
  }

  /** Whether it had been following. */
  reset(): boolean {
    const wasActive = this.#activeKey !== undefined;
    this.#activeKey = undefined;
    return wasActive;
  }
}

export type TimecodeChaseDecision = { readonly reason: string; readonly command?: LightingEngineCommand };

export const CHASE_OFF = 'Simulation chase off';

/** Plays the markers to external timecode, but never on real lights. */
export class TimecodeChasePolicy {
  readonly #follower = new MarkerFollower();

  evaluate(
    enabled: boolean,
    simulationOnly: boolean,
    lock: TimecodeLockState,
    position: number | undefined,
    markers: readonly MediaTimelineMarker[],
  ): TimecodeChaseDecision {
    if (!enabled) return this.#stop(CHASE_OFF);
    if (!simulationOnly) return this.#stop('Pairing a companion blocks external-timecode chase');
    if (markers.length === 0) return this.#stop('Add a lighting timeline marker first');
    if (lock === 'held')
      return { reason: 'Holding the last simulated lighting state during the qualified grace period' };
    if (lock === 'lost') return this.#stop('Signal lost; simulation released until reacquired');
    if (lock !== 'locked' || !isNumberInRange(position, 0, DAY))
      return this.#stop('Waiting for qualified external timecode');

    const marker = timelineMarkerAt(markers, position);
    const command = this.#follower.moveTo(marker);
    const [arriving, staying] = marker
      ? [
          'Recall the matching scene in browser simulation',
          'Following qualified external timecode in browser simulation',
        ]
      : ['External timecode is before the first marker', 'Before the first marker; simulation remains released'];
    return { command, reason: command ? arriving : staying };
  }

  #stop(reason: string): TimecodeChaseDecision {
    return { reason, command: this.#follower.reset() ? dark : undefined };
  }
}
