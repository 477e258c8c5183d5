import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { draw } from '../testing/draw.ts';
import { ActionList, Choice, type Entries } from './index.ts';

const shown = () => [...document.querySelectorAll('select')].map(({ selectedOptions }) => selectedOptions[0]?.text);

type UniverseProps = { readonly chosen: (number | undefined)[] };

function Universe({ chosen }: UniverseProps) {
  const [universe, setUniverse] = useState<number>();
  const choose = (next: number | undefined) => {
    chosen.push(next);
    setUniverse(next);
  };
  return (
    <Choice
      label="Universe"
      of={[[undefined, 'None'], { group: 'Stage', of: [1, [2, 'Back light'], [3, 'Taken', { disabled: true }]] }]}
      value={universe}
      onValue={choose}
    />
  );
}

test('values keep their type, and none is one of them', async () => {
  const chosen: (number | undefined)[] = [];
  draw(<Universe chosen={chosen} />);
  const list = page.getByLabelText('Universe');
  expect(shown()).toEqual(['None']);
  await userEvent.selectOptions(list, 'Back light');
  await userEvent.selectOptions(list, '1');
  await userEvent.selectOptions(list, 'None');
  expect(chosen).toEqual([2, 1, undefined]);
});

const feeds: Entries<string> = { clean: 'Clean', stage: 'Stage' };

test.each([
  ['the list has it', feeds, 'stage', 'Stage'],
  ['it was unplugged', feeds, 'usb-7', 'Device unavailable'],
  ['there is nothing to choose from', [], 'usb-7', 'Device unavailable'],
])('the value shown is the true one: %s', (_, of, value, words) => {
  draw(<Choice aria-label="Feed" of={of} value={value} missing="Device unavailable" onValue={() => {}} />);
  expect(shown()).toEqual([words]);
});

test('the same can be done again from a list of actions', async () => {
  const recalled: string[] = [];
  draw(
    <ActionList
      aria-label="Template"
      prompt="Recall template…"
      of={{ a: 'Morning', b: 'Evening' }}
      onValue={(id) => recalled.push(id)}
    />,
  );
  const list = page.getByLabelText('Template');
  for (const words of ['Evening', 'Evening', 'Recall template…']) await userEvent.selectOptions(list, words);
  expect(recalled).toEqual(['b', 'b']);
  expect(shown()).toEqual(['Recall template…']);
});
