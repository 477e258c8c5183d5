/*
 * Tests what the generator does with each sort of answer: a finished asset, a failure, or a job to
 * be checked later. `generate` starts a request against a held service, which answers when the
 * test tells it to, so the state can be examined before and after.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { changeLibrary } from '../../library/operations/change-library.ts';
import { assetNamed, heldService } from '../../library/testing/assets.ts';
import { changeWorkspace } from '../../shell/operations/workspace.ts';
import { openTestProduction } from '../../testing/production.ts';
import type { MediaKind } from '../model/request.ts';
import { mediaGenerator } from './media-generator.ts';

/**
 * The generation is not awaited, because it can't finish before `service.answer`; the busy flag is
 * checked in between. The prompt has outer spaces so that the tests can see it trimmed. `added`
 * reads the state at each call, so it also finds layers that arrive later.
 */
async function generate(aiKind: MediaKind, answer: object, status = 200) {
  const service = heldService();
  const { shell, engines } = openTestProduction([], { fetch: service.fetch });
  const { length } = shell.state.compositor.layers;
  shell.run(changeLibrary, { aiKind, aiPrompt: ' Gold dust ' });
  void engines.get(mediaGenerator).generateAiMedia();
  expect(shell.state.aiStudio.aiBusy).toBe(true);
  await service.answer('POST /api/ai-generate', answer, status);
  return { shell, service, added: () => shell.state.compositor.layers.slice(length) };
}

// A background depends on the asset as well as the kind: a picture becomes a background layer, a
// video a video layer, and both get the shimmer and 92 opacity.
test.each([
  ['image', 'Gold.png', { kind: 'image', motion: 'none', opacity: 100 }],
  ['animation', 'Gold.png', { kind: 'image', motion: 'ken-burns', opacity: 100 }],
  ['background', 'Gold.png', { kind: 'background', backgroundStyle: 'imported', motion: 'shimmer', opacity: 92 }],
  ['background', 'Gold.mp4', { kind: 'video', motion: 'shimmer', opacity: 92 }],
] as const)('%s answered with %s is saved and becomes a layer', async (kind, name, layer) => {
  const asset = assetNamed(name);
  const { shell, added } = await generate(kind, { asset });
  expect(added()).toMatchObject([{ ...layer, importedSource: asset.url, aiPrompt: 'Gold dust' }]);
  expect(shell.state.library.userAssets).toEqual([asset]);
});

// A successful status is not enough: an answer with neither asset nor job fails too, with the
// general message.
test.each([
  [502, { error: 'That prompt is not allowed.' }, 'That prompt is not allowed.'],
  [200, {}, 'AI generation failed'],
])('an answer %i without a result says so and adds nothing', async (status, answer, aiStatus) => {
  const { shell, added } = await generate('image', answer, status);
  expect([shell.state.aiStudio, added()]).toMatchObject([{ aiStatus, aiBusy: false }, []]);
});

test('a job is checked while the Studio is enabled, one check at a time, until its video is there', async () => {
  // Only intervals are faked. Promises and other timers go on as usual, so awaiting the service
  // still works.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const { shell, service, added } = await generate('image', { job: { id: 'a b', status: 'queued' } });
  // The job's id contains a space to show that it is encoded in the query.
  const CHECK = 'GET /api/ai-video-status?id=a%20b';
  // `advanceTimersByTime` returns `vi`, which is truthy, so the count always follows. Answered
  // checks don't count: the last expectation is 0 after two of them.
  const checksAfter = (ms: number) =>
    vi.advanceTimersByTime(ms) && service.asked().filter((one) => one === CHECK).length;
  shell.run((state) => changeWorkspace(state, { hiddenTabs: ['ai'] }));
  expect(checksAfter(30_000)).toBe(0);
  shell.run((state) => changeWorkspace(state, { hiddenTabs: [] }));
  // Ten seconds are enough for a check further down, yet thirty give just one here, as the first
  // is still unanswered.
  expect(checksAfter(30_000)).toBe(1);
  await service.answer(CHECK, { job: { status: 'rendering', progress: 40 } });
  expect(shell.state.aiStudio).toMatchObject({ aiStatus: 'Video rendering / 40%', aiJobs: [{ progress: 40 }] });
  checksAfter(10_000);
  await service.answer(CHECK, { asset: assetNamed('Gold.mp4') });
  expect([added(), shell.state.aiStudio.aiJobs, checksAfter(30_000)]).toMatchObject([[{ kind: 'video' }], [], 0]);
});
