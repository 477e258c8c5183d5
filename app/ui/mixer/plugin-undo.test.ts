import { expect, test } from 'vitest';
import type { DesktopBridge } from '../../shared/bridge.ts';
import { workspaceUndo } from '../shell/engine/workspace-undo.ts';
import { changeWorkspace } from '../shell/operations/workspace.ts';
import { openTestProduction } from '../testing/production.ts';
import { vst3Rack } from './engine/vst3-inserts.ts';
import { mixer } from './index.ts';

const STRIP = 'audio-channel-1';
const limiter = { path: '/limiter.vst3', classId: '1'.repeat(32), name: 'Limiter' };

/** A host whose one plug-in has one knob. */
function hostWithKnob() {
  const host = { running: [limiter], knob: 0 };
  type Request = { op: string; plugins?: [typeof limiter & { state?: { component: number[] } }] };
  const vst3 = async ({ op, plugins }: Request) => {
    if (plugins) Object.assign(host, { running: plugins, knob: plugins[0].state?.component[0] ?? 0 });
    if (op === 'state') return host.running.map((one) => ({ ...one, state: { component: [host.knob] } }));
    return { latency: 0, plugins: [], errors: [] };
  };
  return { host, bridge: { vst3 } as unknown as DesktopBridge };
}

test('undo takes back a knob that was let go this moment, not the plug-in; a redo in the same breath isn’t lost', async () => {
  const { host, bridge } = hostWithKnob();
  const { shell, engines } = openTestProduction([mixer], { bridge });
  shell.run((state) => changeWorkspace(state, { active: 'audio' }));
  const [rack, histories] = [engines.get(vst3Rack), engines.get(workspaceUndo)];
  rack.prepareEditor(STRIP);
  await rack.add(STRIP, limiter);
  host.knob = 7;
  rack.noteEdit(STRIP);
  await histories.undo();
  await expect.poll(() => host.knob).toBe(0);
  expect(rack.chainOf(STRIP)).toHaveLength(1);
  await histories.undo(true);
  await expect.poll(() => host.knob).toBe(7);

  host.knob = 9;
  rack.noteEdit(STRIP);
  void histories.undo();
  await histories.undo(true);
  expect(rack.chainOf(STRIP)).toMatchObject([{ state: { component: [9] } }]);
});
