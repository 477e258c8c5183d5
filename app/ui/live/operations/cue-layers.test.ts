import { expect, test } from 'vitest';
import { sendCompositionToPlaylist } from '../../compositor/operations/send.ts';
import { layerIn, placeInSight, updateLayerIn } from '../../program/operations/edited-layer.ts';
import { setLiveMode } from '../../program/operations/live-layers.ts';
import { selectedCue } from '../../queue/model/playlists.ts';
import { openWorkspace } from '../../shell/operations/workspace.ts';
import { openTestShell } from '../../testing/shell.ts';
import { deleteCueLayer, duplicateCueLayer } from './cue-layers.ts';

/** The cue that was sent from the Compositor, whose layers have the ids of those there and of the layer preview. */
function sent() {
  const { shell } = openTestShell();
  shell.run(openWorkspace, 'compositor', 'Compositor');
  shell.run(sendCompositionToPlaylist);
  const cue = () => selectedCue(shell.state.queue);
  return { shell, cue, layers: () => cue().composition?.layers ?? [] };
}

test('in Live a title is corrected on the cue that TAKE brings, in the Compositor on its table', () => {
  const { shell, layers } = sent();
  const others = () => [shell.state.compositor.layers, shell.state.program.liveLayerDraftLayers];
  const before = others();
  shell.run(updateLayerIn, placeInSight(shell.state), 'comp-title', { content: 'Welcome' });
  expect(layers().map(({ content }) => content)).toContain('Welcome');
  expect(others()).toEqual(before);
  shell.run(openWorkspace, 'compositor', 'Compositor');
  shell.run(updateLayerIn, placeInSight(shell.state), 'comp-title', { content: 'Amen' });
  expect(layers().map(({ content }) => content)).toContain('Welcome');
  expect(layerIn(shell.state, { in: 'compositor' }, 'comp-title')?.content).toBe('Amen');
});

test.each(['playlist', 'layer'] as const)('the stack’s menu changes the cue alone, in %s mode', (mode) => {
  const { shell, cue, layers } = sent();
  shell.run(setLiveMode, mode);
  const { compositor, program } = shell.state;
  const [first, ...others] = layers();
  if (!first) throw new Error('The cue has no layers');
  shell.run(duplicateCueLayer, cue().id, first);
  shell.run(deleteCueLayer, cue().id, first);
  expect(layers()).toMatchObject([...others, { name: `${first.name} Copy` }]);
  expect(shell.state).toMatchObject({ compositor: { layers: compositor.layers }, program });
});
