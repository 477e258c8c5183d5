/*
 * Lets the phone find something in the library and put it in Preview, either by searching songs or
 * by typing a Scripture reference. The chosen section is local state, while results, query and
 * Preview come from `view`, which the computer fills. A command changes nothing here by itself:
 * the new list or passage appears once the next `view` carries it. Both sections keep the Preview
 * monitor and a TAKE key at the foot, and Scripture puts its verse keys around TAKE.
 */
import { type FormEvent, useState } from 'react';
import { SHORT_TEXT } from '../../../../shared/remote-command.ts';
import { Button } from '../../../kit/button.tsx';
import { TextField } from '../../../kit/field.tsx';
import { List } from '../../../kit/list-row.tsx';
import { EmptyState } from '../../../kit/signs.tsx';
import { previewOf } from '../../model/phone-words.ts';
import { Entry } from './entry.tsx';
import { PreviewMonitor } from './monitors.tsx';
import { Card, Keys, Sections, Sheet, Strip } from './parts.tsx';
import { Press, PressRow } from './press.tsx';
import { Take, TakeKeys } from './take-keys.tsx';
import { type AreaProps, useSend } from './use-paired.ts';

const sections = ['Songs', 'Scripture'] as const;

/** Whatever is chosen here goes to Preview, and waits for TAKE. */
export function LibraryTab({ view }: AreaProps) {
  const [section, setSection] = useState<(typeof sections)[number]>('Songs');
  const { library = [], libraryQuery, selected = '' } = view;
  const { title, lines } = previewOf(view);
  // A passage is known by the last character of its title: "John 3:16" ends in a digit, "John"
  // does not. In layer mode no title counts as a passage, so the verse keys have no command there.
  const isPassage = view.mode !== 'layer' && /\d$/.test(title);
  // `expected` carries the cue this phone saw in Preview, so a step of 1 or -1 is tied to that
  // passage and not to one another phone has chosen since.
  const verse = (value: 1 | -1) =>
    isPassage ? ({ type: 'library.verse', value, expected: selected } as const) : undefined;
  const choice = <Sections names={sections} value={section} onValue={setSection} />;

  // The two sections have different fields in the head, so switching unmounts the one that was
  // there. A half-typed reference is gone after a visit to Songs.
  if (section === 'Scripture') {
    return (
      <Sheet
        head={
          <>
            {choice}
            <ReferenceForm />
          </>
        }
        foot={
          <>
            <PreviewMonitor view={view} />
            <Keys>
              <Press size="large" command={verse(-1)}>
                VERSE −
              </Press>
              <Take />
              <Press size="large" command={verse(1)}>
                VERSE +
              </Press>
            </Keys>
          </>
        }
      >
        {isPassage ? (
          <Card title={title}>{lines.join(' ')}</Card>
        ) : (
          <EmptyState title="No passage in Preview">Type a reference, such as John 3:16.</EmptyState>
        )}
      </Sheet>
    );
  }
  return (
    <Sheet
      head={
        <>
          {choice}
          <Entry
            search
            label="Search the library"
            value={libraryQuery}
            command={(value) => ({ type: 'library.search', value })}
          />
        </>
      }
      foot={
        <>
          <PreviewMonitor view={view} />
          <TakeKeys view={view} />
        </>
      }
    >
      {library.length === 0 ? (
        <EmptyState title="Nothing found">
          {libraryQuery ? 'Try other words.' : 'Library is empty or turned off on the computer.'}
        </EmptyState>
      ) : (
        <List aria-label="Library">
          {library.map(({ id, name, detail }) => (
            <PressRow key={id} title={name} detail={detail} command={{ type: 'library.preview', id }} />
          ))}
        </List>
      )}
    </Sheet>
  );
}

function ReferenceForm() {
  // The text stays on the phone until the form is submitted, and state from the computer never
  // overwrites it.
  const [value, setValue] = useState('');
  const [isUnderWay, send] = useSend();
  function look(event: FormEvent<HTMLFormElement>): void {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The keyboard would hide the passage.
    event.currentTarget.querySelector('input')?.blur();
    // The button stays enabled while a reference is under way, so a second tap or Enter must be
    // stopped here. Blank text never gets this far: a form whose submit button is disabled is not
    // submitted by Enter either.
    if (!isUnderWay) void send({ type: 'library.scripture', value });
  }
  return (
    <form onSubmit={look}>
      <Strip>
        <TextField
          aria-label="Reference"
          placeholder="John 3:16"
          enterKeyHint="go"
          autoCorrect="off"
          maxLength={SHORT_TEXT}
          value={value}
          onChange={({ target }) => setValue(target.value)}
        />
        <Button type="submit" tone="primary" disabled={value.trim() === ''} data-under-way={isUnderWay}>
          Preview
        </Button>
      </Strip>
    </form>
  );
}
