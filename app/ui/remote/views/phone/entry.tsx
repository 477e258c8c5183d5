import { useRef, useState } from 'react';
import { type RemoteCommand, SHORT_TEXT } from '../../../../shared/remote-command.ts';
import { TextField } from '../../../kit/field.tsx';
import { useSend } from './use-paired.ts';

const PAUSE_MS = 350;

type EntryProps = {
  readonly label: string;
  /** What the computer holds. */
  readonly value: string | undefined;
  readonly command: (text: string) => RemoteCommand;
  /** It sends at every pause in the typing. Otherwise when the field is left. */
  readonly search?: boolean;
  readonly maxLength?: number;
  readonly inputMode?: 'decimal';
};

/** A text of the computer's. While somebody types, and until the computer has answered, theirs stands there. */
export function Entry({ label, value = '', command, search, maxLength = SHORT_TEXT, inputMode }: EntryProps) {
  const [isUnderWay, send] = useSend();
  const [isFocused, setFocused] = useState(false);
  const [draft, setDraft] = useState('');
  const unsent = useRef<{ readonly text: string; readonly timer?: number }>(undefined);
  const shown = isFocused || isUnderWay ? draft : value;

  function sendDraft(): void {
    if (!unsent.current) return;
    clearTimeout(unsent.current.timer);
    void send(command(unsent.current.text));
    unsent.current = undefined;
  }

  function type(text: string): void {
    setDraft(text);
    clearTimeout(unsent.current?.timer);
    unsent.current = { text, timer: search ? window.setTimeout(sendDraft, PAUSE_MS) : undefined };
  }

  return (
    <TextField
      {...(search ? { 'aria-label': label, placeholder: label, type: 'search' } : { label })}
      enterKeyHint={search ? 'search' : 'done'}
      inputMode={inputMode}
      maxLength={maxLength}
      data-under-way={isUnderWay && !isFocused}
      value={shown}
      onFocus={() => {
        setDraft(shown);
        setFocused(true);
      }}
      onChange={({ target }) => type(target.value)}
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
      onBlur={() => {
        sendDraft();
        setFocused(false);
      }}
    />
  );
}
