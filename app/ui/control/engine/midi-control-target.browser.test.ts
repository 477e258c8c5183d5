import { expect, onTestFinished, test } from 'vitest';
import { midiControlTarget, resolveMidiControl } from './midi-control-target.ts';

/** A window of its own, as a popped-out tool has. */
function openWindow(html: string) {
  const frame = document.body.appendChild(document.createElement('iframe'));
  onTestFinished(() => frame.remove());
  const body = frame.contentDocument?.body;
  body?.insertAdjacentHTML('beforeend', html);
  const control = body?.querySelector<HTMLElement>('#it');
  if (!control) throw new Error('No control');
  return { frame, control };
}

test.each([
  '<input id="it" type="number" min="0">',
  '<input id="it" type="number" min="0" max="9" readonly>',
  '<select id="it"><option>One<option disabled>Two</select>',
  '<button id="it">Unmarked</button>',
  '<p data-midi-block><input id="it" type="checkbox"></p>',
])('no controller works %s', (html) => expect(midiControlTarget(openWindow(html).control)).toBeUndefined());

test('a knob of a view’s own making moves by octaves when it is logarithmic', () => {
  const { control } = openWindow(
    '<p id="it" data-midi-continuous="true" data-midi-log="true" aria-valuemin="20" aria-valuemax="20000">Hz</p>',
  );
  const heard: number[] = [];
  control.addEventListener('input', (event) => 'detail' in event && heard.push(Math.round(Number(event.detail))));
  for (const value of [0, 64, 127]) midiControlTarget(control)?.apply(value);
  expect(heard).toEqual([20, 650, 20000]);
});

test('a control of another window is found while that is open, and while it is the only one of its name', () => {
  const { frame, control } = openWindow('<button id="it" data-midi-learn="true">Go</button>');
  const id = midiControlTarget(control)?.id ?? '';
  expect(resolveMidiControl(id)?.element).toBe(control);
  const twin = control.ownerDocument.body.appendChild(control.ownerDocument.importNode(control, true));
  expect(resolveMidiControl(id)).toBeUndefined();
  twin.remove();
  frame.remove();
  expect(resolveMidiControl(id)).toBeUndefined();
});
