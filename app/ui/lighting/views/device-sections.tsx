/*
 * Provides the sections for fixture profiles, smart lights and connections. The first two leave
 * their content to named slots, and the fixture builder's open state is kept in the workspace
 * instead of in the component.
 */
import { useEffect } from 'react';
import { Disclosure, Shown } from '../../kit/index.ts';
import { Slot } from '../../shell/views/slot.tsx';
import { DmxConnectionsPanel } from './companion/dmx-connections-panel.tsx';
import css from './lighting.module.css';
import { MidiPanel } from './playback/midi-panel.tsx';
import { useConsole, useWorkspace } from './use-desk.ts';

export function FixtureProfilesSection() {
  const desk = useConsole();
  const open = useWorkspace('worksheetOpen');
  return (
    <Disclosure
      title="Fixture Builder / create a custom profile"
      open={open}
      onToggle={({ currentTarget }) => desk.setWorkspace({ worksheetOpen: currentTarget.open })}
    >
      <Shown when={open}>
        <Slot name="lighting-fixture-builder" />
      </Shown>
    </Disclosure>
  );
}

export function SmartLightsSection() {
  return <Slot name="lighting-smart-lights" />;
}

const SEARCH_MS = 5000;

export function ConnectionsSection() {
  const { link } = useConsole();
  // The first attempt comes five seconds after the section appears, not at once. Leaving the
  // section ends the search, since the cleanup clears the timer.
  useEffect(() => {
    const searching = setInterval(() => void link.connectCompanion(), SEARCH_MS);
    return () => clearInterval(searching);
  }, [link]);
  return (
    <div className={css.columns}>
      <DmxConnectionsPanel />
      <MidiPanel />
    </div>
  );
}
