import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { draw } from '../testing/draw.ts';
import { NameField } from './index.ts';

type HearsProps = { readonly prop: 'onValue' | 'onDone'; readonly names: string[] };

function Song({ prop, names }: HearsProps) {
  const [name, setName] = useState('Psalm');
  const hear = (next: string) => {
    names.push(next);
    setName(next);
  };
  return <NameField label="Song" value={name} {...(prop === 'onValue' ? { onValue: hear } : { onDone: hear })} />;
}

test.each([
  ['with every key', 'onValue', '{End} 1', ['Psalm ', 'Psalm 1']],
  // The first name returns at once, not what was left of it before the last key.
  [
    'emptied and left',
    'onValue',
    '{End}{Backspace}{Backspace}{Backspace}{Backspace}{Backspace}{Tab}',
    ['Psal', 'Psa', 'Ps', 'P', 'Psalm'],
  ],
  ['when it is whole', 'onDone', '{End} 1{Enter}{Tab}', ['Psalm 1']],
  ['on leaving', 'onDone', '{End} 1{Tab}', ['Psalm 1']],
  ['taken back', 'onDone', '{End} 1{Escape}{Tab}', []],
  ['emptied', 'onDone', '{Control>}a{/Control}{Backspace} {Enter}{Tab}', []],
] as const)('a name is never empty: %s', async (_, prop, keys, heard) => {
  const names: string[] = [];
  draw(<Song prop={prop} names={names} />);
  const field = page.getByLabelText('Song');
  await userEvent.click(field);
  await userEvent.keyboard(keys);
  expect(names).toEqual(heard);
  await expect.element(field).toHaveValue(heard.at(-1) ?? 'Psalm');
});
