import { ListPlus } from 'lucide-react';
import { onFirstPress } from '../../kit/first-press.ts';
import {
  Badge,
  Button,
  Choice,
  Column,
  Disclosure,
  EmptyState,
  Grid,
  Icon,
  Row,
  StatusLine,
  TextField,
} from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useRun, useSelected, useShell } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import { scripture } from '../engine/scripture.ts';
import type { LibraryState } from '../model/library-state.ts';
import { meantReference, scriptureSuggestions } from '../model/scripture-suggestions.ts';
import { changeLibrary } from '../operations/change-library.ts';
import { addBibleVersion, addLookedUpPassage, saveLookedUpPassage } from '../operations/passages.ts';
import { ImportButton } from './import-button.tsx';
import css from './library.module.css';
import { useAddingField } from './use-adding-field.ts';

export function BibleTools() {
  const translation = useSelected(({ library }) => library.bibleTranslation);
  return (
    <WindowPanel
      id="library-bible"
      label="Bible Tools"
      aria-label="Bible Tools"
      overline="Bible"
      title="Lookup + Versions"
      tools={<Badge>{translation.toUpperCase()}</Badge>}
      style={{ flex: '2 1 230px' }}
    >
      <Lookup />
      <StatusLine of={useEngine(scripture).problem} />
      <Passage />
      <Versions />
    </WindowPanel>
  );
}

function Lookup() {
  const shell = useShell();
  const bible = useEngine(scripture);
  const busy = useSignal(bible.lookups) > 0;
  const reference = useSelected(({ library }) => library.bibleReference);
  const translation = useSelected(({ library }) => library.bibleTranslation);
  const translations = useSelected(({ library }) => library.translations);
  const suggestions = scriptureSuggestions(reference);
  const meant = meantReference(reference);
  const field = useAddingField(() => bible.addScriptureCue(meant), translation);
  return (
    <>
      <Choice
        aria-label="Bible translation"
        of={translations.map(({ id, language, name }) => [id, `${language} / ${name}`] as const)}
        value={translation}
        onValue={(bibleTranslation) => {
          shell.run(changeLibrary, { bibleTranslation });
          bible.problem.say('');
        }}
      />
      <Row>
        <TextField
          grow
          aria-label="Bible reference"
          placeholder="Start typing: John, Romans 8, Psalm 23..."
          spellCheck={false}
          value={reference}
          onChange={({ target }) => shell.run(changeLibrary, { bibleReference: target.value })}
          {...field}
        />
        <Button style={{ width: 72 }} title="Shows the passage here first" onClick={() => void bible.runBibleLookup()}>
          {busy ? 'Loading' : 'Lookup'}
        </Button>
      </Row>
      {suggestions.length > 0 && (
        <Grid least={104} role="group" aria-label="Bible reference suggestions">
          {suggestions.map((text) => (
            <Button
              key={text}
              title={`Add to the playlist${text === meant ? '  Enter' : ''}`}
              onClick={onFirstPress(() => bible.addScriptureCue(text))}
            >
              <Icon of={ListPlus} />
              {text}
            </Button>
          ))}
        </Grid>
      )}
    </>
  );
}

function Passage() {
  const { account } = useShell();
  const bible = useEngine(scripture);
  const stepping = useSignal(bible.steps) > 0;
  const passage = useSelected(({ library }) => library.passage);
  const save = useRun(saveLookedUpPassage, account);
  const add = useRun(addLookedUpPassage);
  if (!passage) {
    return (
      <Column grow style={{ justifyContent: 'center', minHeight: 'auto' }}>
        <EmptyState title="No passage yet">Lookup shows it here. Enter adds it straight to the playlist.</EmptyState>
      </Column>
    );
  }
  return (
    <>
      <article className={css.passage} aria-label="Looked-up passage">
        <h3 className={css.cardTitle}>
          {passage.title} <span className={css.muted}>{passage.reference}</span>
        </h3>
        <p className={css.verses}>{passage.content}</p>
      </article>
      <Grid least={110} style={{ gridTemplateColumns: '1fr 1fr' }}>
        <Button onClick={() => void bible.stepScriptureVerse(-1, 'result')}>Previous Verse</Button>
        <Button onClick={() => void bible.stepScriptureVerse(1, 'result')}>Next Verse</Button>
        <Button title="Keeps the passage in the library" onClick={onFirstPress(save)}>
          Save
        </Button>
        <Button tone="primary" onClick={onFirstPress(add)}>
          {stepping ? 'Loading' : 'Add Cue'}
        </Button>
      </Grid>
    </>
  );
}

function Versions() {
  const shell = useShell();
  const count = useSelected(({ library }) => library.translations.length);
  const form = useSelected(({ library }) => library.newTranslation);
  const bound = (field: keyof LibraryState['newTranslation']) => ({
    value: form[field],
    onChange: ({ target }: { target: HTMLInputElement }) =>
      shell.run(changeLibrary, { newTranslation: { ...form, [field]: target.value } }),
  });
  return (
    <Disclosure title="Versions" state={`${count} listed`}>
      <Column>
        <Row>
          <TextField grow aria-label="Bible version code" placeholder="Version code" {...bound('id')} />
          <TextField grow aria-label="Bible version language" placeholder="Language" {...bound('language')} />
        </Row>
        <TextField aria-label="Bible version name" placeholder="Version name" {...bound('name')} />
        <Row wrap>
          <Button onClick={onFirstPress(useRun(addBibleVersion))}>Add Version</Button>
          <ImportButton kind="bible" />
        </Row>
      </Column>
    </Disclosure>
  );
}
