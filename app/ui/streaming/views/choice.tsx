import type { CSSProperties } from 'react';
import { Select } from '../../kit/index.ts';

type ChoiceProps<T> = {
  readonly label: string;
  readonly value: T;
  readonly choices: readonly (readonly [value: T, words: string])[];
  readonly onValue: (value: T) => void;
  readonly disabled?: boolean;
  readonly style?: CSSProperties;
};

/** One of a fixed list. A stored value that the list lacks is shown as it is. Words too long for their place: on hover. */
export function Choice<T extends string | number>({ value, choices, onValue, ...rest }: ChoiceProps<T>) {
  const shown = choices.some(([one]) => one === value) ? choices : [...choices, [value, String(value)] as const];
  const chosen = shown.find(([one]) => one === value)?.[1];
  return (
    <Select
      {...rest}
      title={chosen}
      value={value}
      onChange={({ target }) => onValue(shown[target.selectedIndex]?.[0] ?? value)}
    >
      {shown.map(([one, words]) => (
        <option key={one} value={one}>
          {words}
        </option>
      ))}
    </Select>
  );
}
