import { expect, test } from 'vitest';
import { ORIGIN } from '../origin/asset-router.ts';
import { createMemoryPlatform } from '../platform/memory.ts';
import { ChildWindows, secureWindows } from './window-rules.ts';

test('only outputs that the console opened get the way to the host', async () => {
  const platform = createMemoryPlatform();
  secureWindows(platform, () => 'frames');
  const main = await platform.openMainWindow({ width: 1440, height: 960, title: 'Console' });
  const output = platform.opens(main, `${ORIGIN}/?output=program`);
  expect(output?.pageScript).toBe('frames');
  expect(platform.opens(main, 'https://example.org/')?.pageScript).toBeUndefined();
  expect(output && platform.opens(output, `${ORIGIN}/?output=program`)?.pageScript).toBeUndefined();
  expect(platform.opens(main, 'http://example.org/')).toBeUndefined();
});

test('children are known by what they show until they close', async () => {
  const platform = createMemoryPlatform();
  secureWindows(platform, () => '');
  const children = new ChildWindows();
  platform.onChildCreated((child, request) => children.add(child, request));
  const main = await platform.openMainWindow({ width: 1440, height: 960, title: 'Console' });
  const output = platform.opens(main, `${ORIGIN}/?output=program`);
  const effect = platform.opens(main, 'about:blank', 'corvellan-audio-fx-reverb');
  platform.opens(main, 'about:blank', 'corvellan-audio-fx');
  platform.opens(main, 'about:blank', 'corvellan-audio-recorder');
  expect([...children.outputs]).toEqual([output]);
  expect([...children.effects]).toEqual([['corvellan-audio-fx-reverb', effect]]);
  await output?.destroy();
  await effect?.destroy();
  expect([children.outputs.size, children.effects.size]).toEqual([0, 0]);
});
