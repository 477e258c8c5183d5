/*
 * Shows the lighting views as tabs, one for each console section that has a view and is on offer.
 * The chosen section is read from the workspace, and a press on a tab writes it back there. Each
 * offered section gets a wrapper of its own, which is told whether it is the current one.
 */
import type { ComponentType } from 'react';
import { type ConsoleSection, consoleSections } from '../../../shared/lighting/console-workspace.ts';
import { Shown, Tabs } from '../../kit/index.ts';
import { ConnectionsSection, FixtureProfilesSection, SmartLightsSection } from './device-sections.tsx';
import { DiagnosticsSection } from './diagnostics-section.tsx';
import css from './lighting.module.css';
import { LiveSection } from './live-section.tsx';
import { PatchSection } from './patch/patch-section.tsx';
import { CueListsSection } from './playback/cue-lists-section.tsx';
import { EffectsSection } from './playback/effects-section.tsx';
import { MediaTimelineSection } from './playback/media-timeline-section.tsx';
import { PalettesSection } from './playback/palettes-section.tsx';
import { ProfileEditorSection } from './profile-editor-section.tsx';
import { ProgrammerSection } from './programmer/programmer-section.tsx';
import { useConsole, useWorkspace } from './use-desk.ts';

/** Scenes have none of their own: they stand in the Programmer. */
const sectionViews: { readonly [Section in ConsoleSection]?: ComponentType } = {
  'Live Console': LiveSection,
  'Fixtures / Patch': PatchSection,
  'Fixture Profiles': FixtureProfilesSection,
  'Smart Lights': SmartLightsSection,
  Programmer: ProgrammerSection,
  Palettes: PalettesSection,
  'Cue Lists': CueListsSection,
  Effects: EffectsSection,
  'Media Timeline': MediaTimelineSection,
  'MIDI / Connections': ConnectionsSection,
  Diagnostics: DiagnosticsSection,
  'Profile Editor': ProfileEditorSection,
};

export function Sections() {
  const desk = useConsole();
  const advanced = useWorkspace('advanced');
  // The tabs follow the order of consoleSections, not that of the table above.
  const offered = consoleSections.filter(
    (section) => sectionViews[section] && (advanced || section !== 'Profile Editor'),
  );
  const chosen = useWorkspace('section');
  // The stored section may not be on offer, for example 'Profile Editor' after advanced was turned
  // off. The fallback affects the display alone: the workspace keeps its value, so turning
  // advanced on again brings that tab back.
  const shown = offered.includes(chosen) ? chosen : 'Live Console';

  return (
    <>
      <nav aria-label="Lighting views" className={css.tabs}>
        <Tabs
          aria-label="Lighting views"
          tabs={offered.map((id) => ({ id, label: id }))}
          value={shown}
          onValue={(section) => desk.setWorkspace({ section })}
        />
      </nav>
      {offered.map((section) => {
        // The capital letter matters, as JSX takes a lowercase name for an HTML element. The type
        // still allows undefined although the filter has ruled it out, hence the check below.
        const View = sectionViews[section];
        return (
          <Shown key={section} when={section === shown}>
            <div className={css.section}>{View && <View />}</div>
          </Shown>
        );
      })}
    </>
  );
}
