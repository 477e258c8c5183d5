import { expect, test } from 'vitest';
import { FLOATING_CONSOLE, windowKind } from './window-rule.ts';

const ORIGIN = 'https://console.test';
const output = `${ORIGIN}/?output=program`;

test.each([
  ['an effect', 'about:blank', 'corvellan-audio-fx-reverb_1', 'tool', undefined],
  ['the recorder', 'about:blank', 'corvellan-audio-recorder', 'tool', undefined],
  ['a screen’s number', 'about:blank', 'corvellan-identify-0f8fad5b-d9cb-469f-a165-70867728950e', 'tool', undefined],
  ['a number without its UUID', 'about:blank', 'corvellan-identify-1', undefined, undefined],
  ['a blank window of another name', 'about:blank', 'corvellan-audio-mixer', undefined, undefined],
  ['a blank window that carries more', 'about:blank#x', 'corvellan-audio-fx', undefined, undefined],
  ['an output', output, '', 'output', 'page'],
  ['a receiver', `${ORIGIN}/?receiver=stage`, '', 'output', 'page'],
  ['the console once more', `${ORIGIN}/`, FLOATING_CONSOLE, 'console', 'page'],
  ['an output under the console’s name', output, FLOATING_CONSOLE, 'output', 'page'],
  ['a web page under the console’s name', 'https://example.org/', FLOATING_CONSOLE, 'page', 'page'],
  ['a web page', 'https://example.org/', '', 'page', 'page'],
  ['a web page without encryption', 'http://example.org/', '', undefined, undefined],
  ['a script', 'javascript:alert(1)', '', undefined, undefined],
  ['no address', 'https://', '', undefined, undefined],
])('%s', (_, url, frameName, fromConsole, fromElsewhere) => {
  const address = URL.canParse(url) ? new URL(url) : null;
  expect(windowKind({ address, frameName, fromConsole: true }, ORIGIN)).toBe(fromConsole);
  expect(windowKind({ address, frameName, fromConsole: false }, ORIGIN)).toBe(fromElsewhere);
});
