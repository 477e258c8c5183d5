/*
 * Drives the MIDI mappings panel in a real browser page, with a virtual MIDI system in place of
 * hardware. Each test draws the console through show, hands a mapping file to the panel through
 * review, and then works the buttons and fields as an operator would. Results are read from the
 * page and from the shell's state, so a test sees both what is said and what is stored.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { restorePanel } from '../../shell/operations/panels.ts';
import { Slot } from '../../shell/views/slot.tsx';
import { drawConsole, tabOf } from '../../testing/draw-console.tsx';
import { virtualMidi } from '../../testing/virtual-midi.ts';
import { control } from '../index.ts';
import { midiMappingFileText } from '../model/mapping-file.ts';
import { changeControl } from '../operations/change-control.ts';

const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * Takes the first match, since a locator that finds the same words twice would fail the
 * expectation.
 */
const reads = (words: string) => expect.element(page.getByText(words).first()).toBeVisible();
const rows = () => page.getByRole('list', { name: 'MIDI mappings' }).getByRole('listitem');

async function show() {
  await page.viewport(1200, 1000);
  const system = virtualMidi();
  // Plugged in before the console is drawn, so that the input is there to be counted below.
  const knobs = system.plug('Knobs');
  const shell = drawConsole([tabOf('live', 'Live', <Slot name="live-panels" />), control], undefined, system.request);
  shell.run(restorePanel, 'live-midi');
  await reads('1 MIDI input connected');
  return { shell, knobs };
}

async function review(...bindings: readonly object[]): Promise<void> {
  const field = document.querySelector('input[type="file"]');
  // Without a file field nothing is uploaded, and the wait below then fails the test. That wait
  // also keeps later steps from starting before the review is shown.
  if (field) await userEvent.upload(field, new File([midiMappingFileText(bindings)], 'mappings.json'));
  await reads(`${bindings.length} mappings reviewed`);
}

test('a file is reviewed and merged; a knob of it gets another target, and turns it by steps', async () => {
  const { shell, knobs } = await show();
  const knob = { parameter: 'blackout', device: 'port-Knobs', channel: 1, kind: 'cc', number: 7 };
  await review(knob, { ...knob, parameter: 'audio.bank-next', number: 8 });
  // A review alone stores nothing; the bindings arrive with the button pressed next.
  expect(shell.state.control.midiBindings).toEqual([]);
  await button('Keep existing input mappings').click();
  await reads('No MIDI inputs connected');
  // 176 is a control change on channel 1, and 7 is the controller of the first binding. The merge
  // has left the inputs disconnected, so even this matching message changes nothing.
  knobs.play(176, 7, 127);
  expect(shell.state.program.blackout).toBe(false);

  // Neither capitals nor outer spaces count in a search: one of the two rows is found.
  await page.getByLabelText('Search mappings').fill(' FADE ');
  expect(rows().all()).toHaveLength(1);
  const target = page.getByLabelText('Edit workspace MIDI target');
  await target.hover();
  await target.selectOptions('Audio / Audio master fader');
  await page.getByLabelText('MIDI input mode').selectOptions('Relative / binary offset');
  expect(target.element().textContent).not.toContain('Fade to black');
  await button('Connect MIDI').click();
  await reads('1 MIDI input connected');
  const before = shell.state.mixer.master.fader;
  // In binary offset 64 means no movement, so 59 is five steps down. The fader loses 0.05, which
  // makes 0.01 a step.
  knobs.play(176, 7, 59);
  await expect.poll(() => shell.state.mixer.master.fader).toBeCloseTo(before - 0.05);
});

test('a review is void once the list has changed, and an export says when no import would take it', async () => {
  const { shell } = await show();
  await review({ parameter: 'blackout', device: 'pads', channel: 1, kind: 'note', number: 1 });
  const binding = { command: 'take-live', input: 'Pads', label: '', trigger: '144:1', channel: 1 };
  // Ids and devices run from 0 to 512, so no two of the 513 bindings share an input.
  const midiBindings = Array.from({ length: 513 }, (_, place) => ({ ...binding, id: `${place}`, device: `${place}` }));
  await page.getByLabelText('Search mappings').fill('none');
  // Changes the stored list behind the open review, which the next press must then refuse to
  // apply.
  shell.run(changeControl, { midiBindings });
  await button('Replace mappings on the same input').click();
  await reads('Mappings changed since review; review the file again');

  // Keeps the browser from starting a download, while the spy still records the link that was
  // clicked.
  const download = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  // The prototype is shared by the whole page, so the spy has to go even when an expectation
  // fails.
  onTestFinished(() => download.mockRestore());
  await button('Export workspace mappings').click();
  await reads(
    'Exported 513 exact mappings; 0 legacy or unsupported mappings retained but omitted / the file holds more',
  );
  // Contexts hold the link of each click; the one-element array also demands that there was just
  // one.
  expect(download.mock.contexts).toMatchObject([{ download: 'corvellan-workspace-midi.json' }]);
});
