import { expect, test } from 'vitest';
import { isDestructiveLabel } from './destructive-label.ts';
import { nextSelection } from './selection.ts';

const shift = { shiftKey: true };
const ctrl = { ctrlKey: true };

test.each([
  ['a click selects one', ['a', 'b'], 'c', '', {}, ['c']],
  ['a click on what has left the list only drops what has left too', ['a', 'gone'], 'gone', 'a', {}, ['a']],
  ['Ctrl adds', ['c', 'gone'], 'a', 'c', ctrl, ['c', 'a']],
  ['Cmd takes away', ['c', 'a'], 'c', 'c', { metaKey: true }, ['a']],
  ['a check box does what Ctrl does', ['c'], 'a', 'c', { toggle: true }, ['c', 'a']],
  ['Shift selects from the anchor, upwards too', ['e'], 'b', 'd', shift, ['b', 'c', 'd']],
  ['Shift and Ctrl add the range', ['e', 'c'], 'd', 'b', { ...shift, ...ctrl }, ['e', 'c', 'b', 'd']],
  ['Shift without an anchor selects one', ['a'], 'c', '', shift, ['c']],
  ['Shift from an anchor that has left selects one', ['a'], 'c', 'gone', shift, ['c']],
])('%s', (_, selected, clicked, anchor, modifiers, next) => {
  expect(nextSelection(selected, clicked, ['a', 'b', 'c', 'd', 'e'], anchor, modifiers)).toEqual(next);
});

test.each([
  ['Delete cue', true],
  ['  unlink lights', true],
  ['Remove', true],
  ['Remove from playlist', true],
  ['Remove from favorites', false],
  ['remove from stream', false],
  ['Deleted songs', false],
  ['Undo delete', false],
])('"%s" asks first: %s', (label, asks) => expect(isDestructiveLabel(label)).toBe(asks));
