import { expect, onTestFinished, test } from 'vitest';
import { isTypingTarget } from './typing-target.ts';

test.each([
  ['<input id="here">', true],
  ['<div contenteditable><b id="here"></b></div>', true],
  ['<div role="dialog"><button id="here"></button></div>', true],
  ['<div contenteditable="false" id="here"></div>', false],
  ['<button id="here"></button>', false],
])('%s keeps its keys: %s', (html, keeps) => {
  const place = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => place.remove());
  place.innerHTML = html;
  expect(isTypingTarget(place.querySelector<HTMLElement>('#here') ?? undefined)).toBe(keeps);
});
