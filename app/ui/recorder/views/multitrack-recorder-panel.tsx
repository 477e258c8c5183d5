import { useContext, useEffect, useRef, useState } from 'react';
import { poll } from '../../../shared/waiting.ts';
import { Button, Row, Shown } from '../../kit/index.ts';
import { HoldingPage } from '../../kit/own-document.ts';
import { changeMixer } from '../../mixer/operations/change-mixer.ts';
import { AudioToolWindow } from '../../shell/views/audio-tool-window.tsx';
import { Slot } from '../../shell/views/slot.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useRun, useSelected } from '../../shell/views/use-shell.ts';
import { forwardKeys } from '../engine/forward-keys.ts';
import { takeRecorder } from '../engine/recorder.ts';
import css from './multitrack-recorder-panel.module.css';
import { TakesView } from './takes-view.tsx';

const FOLDER_CHECK_MS = 2000;

const tabs = [
  ['song', 'Song arrangement'],
  ['takes', 'Multitrack takes'],
] as const;
type Tab = (typeof tabs)[number][0];

export default function MultitrackRecorderPanel() {
  const isOpen = useSelected(({ mixer }) => mixer.songPanelOpen);
  const close = useRun(changeMixer, { songPanelOpen: false });
  const [tab, choose] = useState<Tab>('song');
  const tabBar = (
    <Row gap={2} role="group" aria-label="Recording workspace">
      {tabs.map(([id, label]) => (
        <Button key={id} tone="quiet" pressed={tab === id} onClick={() => choose(id)}>
          {label}
        </Button>
      ))}
    </Row>
  );
  return (
    <AudioToolWindow kind="recorder" title="Multitrack Recorder" docked hidden={!isOpen} onClose={close} tools={tabBar}>
      <Shown when={isOpen}>
        <RecordingWorkspace tab={tab} choose={choose} />
      </Shown>
    </AudioToolWindow>
  );
}

type WorkspaceProps = { readonly tab: Tab; readonly choose: (tab: Tab) => void };

function RecordingWorkspace({ tab, choose }: WorkspaceProps) {
  const recorder = useEngine(takeRecorder);
  const page = useContext(HoldingPage) ?? document;
  const root = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const showSong = () => choose('song');
    addEventListener('corvellan-open-song-instrument', showSong);
    return () => removeEventListener('corvellan-open-song-instrument', showSong);
  }, [choose]);

  useEffect(() => {
    const panel = root.current;
    const listener = tab === 'song' ? '[data-song-studio]' : '[data-takes]';
    return panel ? forwardKeys(page, panel, () => panel.querySelector(listener)) : undefined;
  }, [page, tab]);

  // In a low window it opens below the desk.
  useEffect(() => void root.current?.closest('section')?.scrollIntoView({ block: 'nearest' }), []);

  // Nobody tells the page when the host has been started anew.
  useEffect(() => poll(FOLDER_CHECK_MS, () => recorder.askHost()), [recorder]);

  return (
    // The program's Edit menu looks for this class.
    <div ref={root} className={`daw-recorder ${css.panel}`} tabIndex={-1}>
      <Shown when={tab === 'song'}>
        <Slot name="recorder-song" />
      </Shown>
      <Shown when={tab === 'takes'}>
        <TakesView />
      </Shown>
    </div>
  );
}
