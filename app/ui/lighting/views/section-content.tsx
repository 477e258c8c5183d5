import { Activity, type ComponentType, useState } from 'react';
import { type ConsoleSection, consoleSections } from '../../../shared/lighting/console-workspace.ts';
import { Tabs } from '../../kit/index.ts';
import { useSlotIsFilled } from '../../shell/views/slot.tsx';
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

/** A section without a view has no tab. */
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

/** A section is built at the first visit. Behind another it keeps what was typed, and hears nothing. */
export function Sections() {
  const desk = useConsole();
  const isOffered: { readonly [Section in ConsoleSection]?: boolean } = {
    'Fixture Profiles': useSlotIsFilled('lighting-fixture-builder'),
    'Smart Lights': useSlotIsFilled('lighting-smart-lights'),
    'Profile Editor': useWorkspace('advanced'),
  };
  const offered = consoleSections.filter((section) => sectionViews[section] && isOffered[section] !== false);
  const chosen = useWorkspace('section');
  const shown = offered.includes(chosen) ? chosen : 'Live Console';
  const [visited, setVisited] = useState<readonly ConsoleSection[]>([]);
  if (!visited.includes(shown)) setVisited([...visited, shown]);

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
      {visited.map((section) => {
        const View = sectionViews[section];
        return (
          <Activity key={section} mode={section === shown ? 'visible' : 'hidden'}>
            <div className={css.section}>{View && <View />}</div>
          </Activity>
        );
      })}
    </>
  );
}
