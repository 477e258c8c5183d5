import { useState } from 'react';
import { TextField } from '../../kit/index.ts';
import { LONGEST_NAME } from '../model/venue.ts';

type NameFieldProps = {
  readonly label: string;
  readonly name: string;
  readonly disabled?: boolean;
  readonly onName: (name: string) => void;
};

/** May be emptied on the way to another name; the last real one holds meanwhile. */
export function NameField({ label, name, disabled, onName }: NameFieldProps) {
  const [blank, setBlank] = useState<string>();
  return (
    <TextField
      label={label}
      maxLength={LONGEST_NAME}
      disabled={disabled}
      value={blank ?? name}
      onChange={({ target: { value } }) => {
        setBlank(value.trim() ? undefined : value);
        if (value.trim()) onName(value);
      }}
      onBlur={() => setBlank(undefined)}
    />
  );
}
