import { vi } from 'vitest';
import { takeSelected } from '../program/operations/take.ts';
import { addCueToPlaylist } from '../queue/operations/cues.ts';
import { createMemoryStore } from '../shell/engine/memory-storage.ts';
import type { Shell } from '../shell/shell.ts';
import stored from './releases/0.1.0.corvellan-store?raw';

/** All that a first start can't know. */
export function filledStore() {
  const email = /auto-resume:([^"]+)"/.exec(stored)?.[1] ?? '';
  return createMemoryStore(JSON.parse(stored.replaceAll(email, 'ruth@church.test')));
}

/** One song on Program, and another one in Preview. */
export function beginToSing(shell: Shell): void {
  const song = { reference: '', content: [...'ABCDEFGHIJKL'].join('\n'), type: 'song' } as const;
  shell.run(addCueToPlaylist, { ...song, title: 'Hymn' });
  shell.run(takeSelected);
  shell.run(addCueToPlaylist, { ...song, title: 'Psalm' });
}

/**
 * For a page whose every control is pressed: nothing leaves it, nobody looks at its pictures, and `told` hears its
 * errors. Ends with the returned function.
 */
export function playAlone(told: (problem: string) => void): () => void {
  const spies = [
    vi.spyOn(console, 'error').mockImplementation((...words) => {
      const sentence = words.map(String).join(' ');
      if (!sentence.includes('does not answer')) told(sentence.slice(0, 300));
    }),
    vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('Failed to fetch')),
    vi.spyOn(window, 'open').mockReturnValue(null),
    vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue(),
    vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue(),
    // Pictures would take most of the time.
    vi
      .spyOn(window, 'requestAnimationFrame')
      .mockImplementation((draw) => window.setTimeout(() => draw(performance.now()), 200)),
    vi.spyOn(window, 'cancelAnimationFrame').mockImplementation((frame) => clearTimeout(frame)),
  ];
  document.body.style.opacity = '0';
  return () => {
    document.body.style.opacity = '';
    for (const spy of spies) spy.mockRestore();
  };
}
