import { sameContent } from '../../../shared/keep.ts';
import type { SnapshotParticipant } from '../../shell/engine/snapshot-registry.ts';
import type { Shell } from '../../shell/shell.ts';
import { openLayouts } from '../model/layouts.ts';
import { defaultOutputs } from '../model/screen-feed.ts';
import { newProjectScreens, readScreensSection, type ScreensSnapshotSection } from '../model/screens-section.ts';
import type { ScreensDesk } from './screens-desk.ts';

const RECALLED = 'Global snapshot recalled / screen assignments restored';

/** The venues, and how the workspace stood, as a section of snapshots. */
export function screensSection(
  { venues, displays, rehearsal, message }: ScreensDesk,
  shell: Shell,
): SnapshotParticipant<ScreensSnapshotSection> {
  return {
    capture() {
      const { collection, selectedId, preset } = venues.layouts.get();
      const { start, elapsed } = rehearsal.runClock('tick');
      return {
        collection,
        selectedId,
        preset,
        displayMode: displays.state.get().mode,
        rehearsing: rehearsal.rehearsing.get(),
        rehearsalId: rehearsal.cueId.get(),
        timer: { elapsedMilliseconds: elapsed, running: start !== null },
      };
    },
    validate: (section) => void readScreensSection(section),
    blank: () => newProjectScreens(defaultOutputs(shell.state.outputs.channels), venues.savedVenues),
    async restore(section) {
      const { collection, selectedId, preset, displayMode, rehearsing, rehearsalId, timer } =
        readScreensSection(section);
      const { outputs, project } = shell.state;
      // On a laptop nobody plans the hall, and what stands there from the start has the hall's id.
      const unplanned = openLayouts(undefined, null, defaultOutputs(outputs.channels)).collection;
      if (project.successor === 'file' && sameContent(collection, unplanned)) return [];
      displays.state.change({ mode: displayMode });
      rehearsal.rehearsing.set(rehearsing);
      rehearsal.cueId.set(rehearsalId);
      rehearsal.clock.set({ start: null, elapsed: timer.elapsedMilliseconds });
      if (timer.running) rehearsal.runClock('start');

      const saving = await venues.recall({ collection, selectedId, preset });
      if (saving.ok) message.say(RECALLED);
      else message.fail(`${RECALLED} / ${saving.message}`);
      const unchecked = displayMode === 'physical' && !displays.state.get().detected;
      return unchecked ? ['Screens: detect displays to restore unavailable physical assignments'] : [];
    },
  };
}
