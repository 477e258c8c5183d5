import type { LightingWorkspaceState } from '../../../shared/lighting/console-workspace.ts';
import { groupLevel, showGroups } from '../../../shared/lighting/fixtures.ts';
import type { LightingEngineSnapshot } from '../../../shared/lighting/protocol.ts';
import type { LightingShow } from '../../../shared/lighting/show.ts';

type Masters = Pick<LightingWorkspaceState, 'master' | 'blackout' | 'groupLevels'>;

/** An engine that hasn't agreed by then has been told otherwise by somebody else. */
const CATCH_UP_MS = 3000;

/**
 * The companion's masters also obey OSC, so the console follows its reports. But those are up to half a second old:
 * what the operator has set stands until a report has caught up with it.
 */
export class ReportedMasters {
  /** Until when, by control. */
  readonly #awaited = new Map<string, number>();

  sent(control: 'master' | 'blackout' | `group:${string}`, now: number): void {
    this.#awaited.set(control, now + CATCH_UP_MS);
  }

  sentAll(show: LightingShow, now: number): void {
    this.sent('master', now);
    this.sent('blackout', now);
    for (const group of showGroups(show)) this.sent(`group:${group}`, now);
  }

  /** The masters as they are to be shown after this report. */
  merge(
    show: LightingShow,
    own: Masters,
    report: Pick<LightingEngineSnapshot, 'masterTarget' | 'blackout' | 'groupMasters'>,
    now: number,
  ): Masters {
    const settle = <T>(control: string, set: T, reported: T): T => {
      if (set !== reported && now < (this.#awaited.get(control) ?? 0)) return set;
      this.#awaited.delete(control);
      return reported;
    };
    const moved = showGroups(show).flatMap((group) => {
      const set = groupLevel(own.groupLevels, group);
      const level = settle(`group:${group}`, set, groupLevel(report.groupMasters, group));
      return level === set ? [] : [[group, level]];
    });
    return {
      master: settle('master', own.master, report.masterTarget),
      blackout: settle('blackout', own.blackout, report.blackout),
      groupLevels: { ...own.groupLevels, ...Object.fromEntries(moved) },
    };
  }
}
