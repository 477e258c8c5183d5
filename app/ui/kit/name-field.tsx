import { useState } from 'react';
import { controlClass, FieldBox, type FieldProps } from './field.tsx';

type NameFieldProps = Omit<FieldProps<'input'>, 'value' | 'defaultValue' | 'onChange' | 'onBlur'> & {
  readonly value: string;
  readonly onValue: (name: string) => void;
};

/** For what must have a name. It may be emptied on the way to another one; the last real one holds meanwhile. */
export function NameField({ label, grow, style, value, onValue, ...rest }: NameFieldProps) {
  const [blank, setBlank] = useState<string>();
  return (
    <FieldBox label={label} grow={grow} style={style}>
      <input
        {...rest}
        type="text"
        value={blank ?? value}
        className={controlClass('small')}
        onChange={({ target: { value: typed } }) => {
          setBlank(typed.trim() ? undefined : typed);
          if (typed.trim()) onValue(typed);
        }}
        onBlur={() => setBlank(undefined)}
      />
    </FieldBox>
  );
}
