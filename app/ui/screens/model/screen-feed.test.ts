/*
 * Follows cues from the starter service into the feeds of output channels, then into a rehearsal,
 * and runs the preview clock through a pause. The state is shared by the tests, which spread it
 * into changed copies instead of writing to it.
 */
import { expect, test } from 'vitest';
import type { OutputChannel } from '../../outputs/model/output-channel.ts';
import { activeCues } from '../../queue/model/playlists.ts';
import { openTestShell } from '../../testing/shell.ts';
import { advancePreviewClock, countdownLabel, stoppedClock } from './preview-clock.ts';
import { rehearsalCues, rehearsalFeeds, rehearsed, screenFeeds } from './screen-feed.ts';

const { state } = openTestShell().shell;
const cues = activeCues(state.queue);
const [first, second] = cues;
const last = cues.at(-1);
// Stops early if the starter data has no cues, and lets the tests use all three without checks for
// undefined.
if (!first || !second || !last) throw new Error('The starter service has no cues');
const onAir = { ...state, program: { ...state.program, liveCue: first } };

// Each case changes one field of the same channel and names only the properties of the feed that
// matter to it.
test.each<[string, Partial<OutputChannel>, object]>([
  ['follows Program', { contentCueId: 'follow-main' }, { title: first.title, nextTitle: second.title, clean: false }],
  ['shows the last cue', { contentCueId: last.id }, { title: last.title, nextTitle: 'End of rundown' }],
  ['is clean', { feed: 'clean' }, { treatment: 'clean', clean: true }],
  ['lost its cue', { contentCueId: 'gone' }, { title: 'Missing assigned content', content: '', unsupported: true }],
])('a channel that %s', (_, change, expected) => {
  const channels = [{ id: 'foyer', label: 'Foyer', feed: 'program', ...change } as const];
  const [feed] = screenFeeds({ ...onAir, outputs: { ...state.outputs, channels } });
  expect(feed).toMatchObject(expected);
  // Only the channel whose cue is gone may lack a visual preview.
  expect(feed?.visualPreview === undefined).toBe(change.contentCueId === 'gone');
});

test('a rehearsal shows its cue through a blackout, but not on a clean feed', () => {
  const dark = { ...onAir, program: { ...onAir.program, blackout: true } };
  // The first cue is live and the second is rehearsed, so the second title can't have come from
  // Program.
  const feeds = rehearsalFeeds(screenFeeds(dark), rehearsed(rehearsalCues(dark), second.id));
  expect(feeds.map((feed) => [feed.treatment, feed.blackout, feed.visualPreview?.cue.title])).toEqual([
    ['program', false, second.title],
    ['stage', false, second.title],
    ['clean', false, undefined],
  ]);
  // With no cue to rehearse there are no feeds at all, rather than empty ones.
  expect(rehearsalFeeds(screenFeeds(dark), rehearsed([], ''))).toEqual([]);
});

test('the countdown rests while it is paused, and ends at zero', () => {
  const steps = [
    ['start', 1000],
    ['pause', 61_000],
    ['tick', 90_000],
    ['start', 100_000],
    ['start', 101_000],
    ['tick', 101_500],
  ] as const;
  // The pause leaves 60,000; the tick at 90,000 changes nothing. Starting at 100,000 sets the
  // start to 40,000, the second start is ignored, and the last tick gives 61,500. That is 61 whole
  // seconds, so 300 leaves 239, or 03:59.
  const { elapsed } = steps.reduce((clock, [action, now]) => advancePreviewClock(clock, action, now), stoppedClock);
  expect([300, 60, 86_400].map((total) => countdownLabel(total, elapsed).label)).toEqual(['03:59', '00:00', '1438:59']);
});
