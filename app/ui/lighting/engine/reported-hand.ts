import { keep } from '../../../shared/keep.ts';
import type { LightingWorkspaceState } from '../../../shared/lighting/console-workspace.ts';
import { groupLevel, showGroups } from '../../../shared/lighting/fixtures.ts';
import type { LightingEngineCommand, LightingEngineSnapshot } from '../../../shared/lighting/protocol.ts';
import type { LightingShow } from '../../../shared/lighting/show.ts';
import { fittedLook } from '../../../shared/lighting/validate-show.ts';

type Control = 'programmer' | 'master' | 'blackout' | `group:${string}`;

const mastersOf = (show: LightingShow): readonly Control[] => [
  'master',
  'blackout',
  ...showGroups(show).map((group) => `group:${group}` as const),
];

function controlsSetBy(command: LightingEngineCommand, show: LightingShow): readonly Control[] {
  switch (command.type) {
    case 'master':
    case 'blackout':
    case 'programmer':
      return [command.type];
    case 'group-master':
      return [`group:${command.group}`];
    case 'scene':
    case 'cue':
    case 'seek':
    case 'play':
    case 'release':
      return command.takesHeld ? ['programmer'] : [];
    // An Undo brings back what was set by hand on a light or a group that was gone: the engine knows it.
    case 'edit':
      return command.isUndo ? [] : mastersOf(show);
    case 'show':
    case 'global-snapshot':
      return ['programmer', ...mastersOf(show)];
    default:
      return [];
  }
}

/** What is set by hand: the programmer and the masters. */
export type Hand = Pick<LightingWorkspaceState, 'programmer' | 'master' | 'blackout' | 'groupLevels'>;

/** An engine that hasn't agreed by then has been told otherwise by somebody else. */
const CATCH_UP_MS = 3000;

/**
 * Masters also obey OSC, and a cue that comes empties the programmer, so the console follows the engine's reports. But
 * those are up to half a second old: what the operator has set stands until a report has caught up with it.
 */
export class ReportedHand {
  /** Until when, by control. */
  readonly #awaited = new Map<string, number>();

  sent(command: LightingEngineCommand, show: LightingShow, now: number): void {
    for (const control of controlsSetBy(command, show)) this.#awaited.set(control, now + CATCH_UP_MS);
  }

  /** The masters as they are to be shown after this report. */
  merge(
    show: LightingShow,
    own: Hand,
    report: Pick<LightingEngineSnapshot, 'programmer' | 'masterTarget' | 'blackout' | 'groupMasters'>,
    now: number,
  ): Hand {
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
    // A light may have been deleted since.
    const programmer = fittedLook(show, report.programmer ?? own.programmer);
    return {
      programmer: settle('programmer', own.programmer, keep(own.programmer, programmer)),
      master: settle('master', own.master, report.masterTarget),
      blackout: settle('blackout', own.blackout, report.blackout),
      groupLevels: { ...own.groupLevels, ...Object.fromEntries(moved) },
    };
  }
}
