import { type KeyboardEvent, useRef, useState } from 'react';
import { controlClass, FieldBox, type FieldProps } from './field.tsx';

type NameFieldProps = Omit<FieldProps<'input'>, 'value' | 'defaultValue' | 'onChange'> & {
  readonly size?: 'small' | 'large';
  readonly value: string;
} & (
    | {
        /** Hears the name with every key. */
        readonly onValue: (name: string) => void;
      }
    | {
        /** Hears another name once it is whole: on Enter, or on leaving the field. Escape keeps the old one. */
        readonly onDone: (name: string) => void;
      }
  );

/** For what must have a name. It may be emptied on the way to another one; the name before holds meanwhile. */
export function NameField({ label, grow, style, size, value, onBlur, onKeyDown, ...props }: NameFieldProps) {
  const { onValue, onDone, ...rest } = { onValue: undefined, onDone: undefined, ...props };
  /** What stands in the field and isn't the name. */
  const [draft, setDraft] = useState<string>();
  const typing = useRef<{ readonly before: string; readonly told: string }>(undefined);

  const type = (text: string) => {
    const isName = text.trim() !== '';
    setDraft(isName && onValue ? undefined : text);
    if (!onValue) return;
    // Another name than was told from here: the field shows another thing now.
    const before = typing.current?.told === value ? typing.current.before : value;
    const told = isName ? text : before;
    typing.current = { before, told };
    if (told !== value) onValue(told);
  };

  const settle = () => {
    const name = draft?.trim();
    setDraft(undefined);
    typing.current = undefined;
    if (name && name !== value) onDone?.(name);
  };

  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    onKeyDown?.(event);
    if (event.key === 'Enter') settle();
    if (event.key === 'Escape' && draft !== undefined) {
      event.stopPropagation(); // the dialog around it stays open
      setDraft(undefined);
    }
  };

  return (
    <FieldBox label={label} grow={grow} style={style}>
      <input
        {...rest}
        type="text"
        value={draft ?? value}
        className={controlClass(size)}
        onChange={({ target }) => type(target.value)}
        onBlur={(event) => {
          settle();
          onBlur?.(event);
        }}
        onKeyDown={press}
      />
    </FieldBox>
  );
}
