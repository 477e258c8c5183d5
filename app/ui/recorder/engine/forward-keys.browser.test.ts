import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { forwardKeys } from './forward-keys.ts';

test('with the focus nowhere, Ctrl+Z belongs to what was clicked last', async () => {
  const workspace = document.body.appendChild(document.createElement('div'));
  workspace.innerHTML = '<p>Mixer</p><section><h2>Recorder</h2><main><p>Song</p></main></section>';
  const panel = workspace.querySelector('main') ?? workspace;
  const undoSong = vi.fn();
  panel.addEventListener('keydown', ({ key }) => key === 'z' && undoSong());
  onTestFinished(forwardKeys(document, panel, () => panel));
  onTestFinished(() => workspace.remove());

  for (const place of ['Recorder', 'Mixer']) {
    await page.getByText(place).click();
    await userEvent.keyboard('{Control>}z{/Control}');
    expect(undoSong).toHaveBeenCalledOnce();
  }
});
