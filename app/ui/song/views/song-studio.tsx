import { type DragEvent, useEffect, useRef } from 'react';
import { studioStarterPack } from '../../../shared/starter-pack.ts';
import { Button, Disclosure, Row, StatusLine } from '../../kit/index.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import type { Studio } from '../engine/studio.ts';
import { AddBar, RecordingOptions } from './add-bar.tsx';
import { Arrangement } from './arrangement/arrangement.tsx';
import { TrackEditor } from './editor/track-editor.tsx';
import { MainToolbar, ShortcutHelp } from './main-toolbar.tsx';
import { handleSongShortcut } from './song-shortcuts.ts';
import css from './song-studio.module.css';
import { TransportBar } from './transport-bar.tsx';
import { useLocked, useOfStudio, useStudio, useView } from './use-studio.ts';
import { useStudioFocus } from './use-studio-focus.ts';

const carriesFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files');

export default function SongStudio() {
  const studio = useStudio();
  const focus = useStudioFocus();
  const root = useRef<HTMLElement>(null);
  const chooser = useRef<HTMLButtonElement>(null);
  const [helpShown, wanted] = [useView('helpShown'), useView('wanted')];
  const importAudio = (files: readonly File[]) => {
    if (files.length > 0 && !studio.studioLocked) studio.run(() => studio.files.importAudioFiles(files));
  };

  useEffect(() => {
    if (!wanted) return;
    studio.view.change({ wanted: undefined });
    // Below the mixer, the panel may be lower than any of them. A new track is the last row.
    const block = ({ arrangement: 'end', 'track-editor': 'start', 'note-editor': 'nearest' } as const)[wanted];
    root.current?.querySelector(`[data-part="${wanted}"]`)?.scrollIntoView({ block });
    if (wanted === 'track-editor') root.current?.focus({ preventScroll: true });
  }, [studio, wanted]);

  return (
    <section
      {...focus}
      ref={root}
      className={css.studio}
      aria-label="Song studio"
      data-song-studio
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the studio's keys
      tabIndex={0}
      onKeyDown={(press) => handleSongShortcut(press, studio, () => chooser.current?.click())}
      onDragOver={(drag) => carriesFiles(drag) && !studio.studioLocked && drag.preventDefault()}
      onDrop={(drop) => {
        if (!carriesFiles(drop)) return;
        drop.preventDefault();
        drop.stopPropagation();
        importAudio([...drop.dataTransfer.files]);
      }}
    >
      <MainToolbar chooser={chooser} onFiles={importAudio} />
      {helpShown && <ShortcutHelp />}
      <TransportBar />
      <AddBar />
      <Arrangement />
      <TrackEditor />
      <StarterPack />
      <RecordingOptions />
      <p className={css.hint}>
        Song packages include audio, notes and source strip effects. Save the full mixer routing and master with File →
        Save Project. Audio assets also stay on this computer; keep original WAV takes.
      </p>
      <StudioStatus />
    </section>
  );
}

function StarterPack() {
  const studio = useStudio();
  const locked = useLocked();
  return (
    <Disclosure title="Corvellan Studio Starter Pack · original sounds">
      <Row wrap style={{ marginBottom: 8 }}>
        {studioStarterPack.map((sound) => (
          <Button
            key={sound}
            disabled={locked}
            onClick={() => studio.run(() => studio.files.importStarterSound(sound))}
          >
            + {sound}
          </Button>
        ))}
      </Row>
      <p className={css.hint}>Grooves play at their named tempo; audio is not automatically time-stretched.</p>
    </Disclosure>
  );
}

function statusOf({ engine, recording }: Studio): string {
  const run = recording.run.get();
  if (engine.message) return engine.message;
  if (run) return run.masterMix ? 'Recording master mix…' : 'Recording armed tracks…';
  if (engine.state === 'playing') return 'Playing through mixer and effects';
  return 'Ready · choose inputs here, drop a beat, or add an instrument';
}

function StudioStatus() {
  const { status } = useStudio().view;
  const { tone, isBusy } = useSignal(status);
  const standing = useOfStudio(statusOf);
  return (
    <div className={css.status}>
      {tone === 'failure' ? <StatusLine of={status} /> : <StatusLine>{standing}</StatusLine>}
      {isBusy && <span className={css.working}>Working…</span>}
    </div>
  );
}
