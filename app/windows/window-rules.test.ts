import { expect, test } from 'vitest';
import { ORIGIN } from '../origin/asset-router.ts';
import { createMemoryPlatform } from '../platform/memory.ts';
import { FLOATING_CONSOLE } from '../shared/window-rule.ts';
import { KnownWindows, secureWindows } from './window-rules.ts';

const output = `${ORIGIN}/?output=program`;

async function open() {
  const platform = createMemoryPlatform();
  const known = new KnownWindows(platform);
  secureWindows(platform, known, { console: () => 'everything', output: () => 'frames' });
  platform.onChildCreated((child, request) => known.add(child, request));
  const main = await platform.openMainWindow({ width: 1440, height: 960, title: 'Console' });
  return { platform, known, main };
}

test('only consoles, and outputs that a console opened, get a way to the host', async () => {
  const { platform, main } = await open();
  const program = platform.opens(main, output);
  expect(program?.pageScript).toBe('frames');
  expect(platform.opens(main, 'https://example.org/')?.pageScript).toBeUndefined();
  expect(program && platform.opens(program, output)?.pageScript).toBeUndefined();
  expect(program && platform.opens(program, `${ORIGIN}/`, FLOATING_CONSOLE)?.pageScript).toBeUndefined();
  expect(platform.opens(main, 'http://example.org/')).toBeUndefined();

  const floating = platform.opens(main, `${ORIGIN}/`, FLOATING_CONSOLE);
  expect(floating?.pageScript).toBe('everything');
  expect(floating && platform.opens(floating, output)?.pageScript).toBe('frames');
});

test('windows are known by what they show until they close', async () => {
  const { platform, known, main } = await open();
  const program = platform.opens(main, output);
  const floating = platform.opens(main, `${ORIGIN}/`, FLOATING_CONSOLE);
  const effect = platform.opens(main, 'about:blank', 'corvellan-audio-fx-reverb');
  platform.opens(main, 'about:blank', 'corvellan-audio-fx');
  platform.opens(main, 'about:blank', 'corvellan-audio-recorder');
  expect([...known.outputs]).toEqual([program]);
  expect([...known.effects]).toEqual([['corvellan-audio-fx-reverb', effect]]);
  expect(platform.windows.filter((window) => known.isConsole(window))).toEqual([main, floating]);
  for (const window of [program, floating, effect]) await window?.destroy();
  expect([known.outputs.size, known.effects.size, floating && known.isConsole(floating)]).toEqual([0, 0, false]);
});
