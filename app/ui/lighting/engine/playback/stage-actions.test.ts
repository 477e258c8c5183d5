import { expect, test } from 'vitest';
import { fullShow } from '../../testing/every-edit.ts';
import { taughtControl } from './stage-actions.ts';

test('what pads were taught in earlier versions is found', () => {
  const byText = (text: string, scope = 'lighting-masters') => JSON.stringify([scope, 'BUTTON', 'button', text]);
  const stored = {
    'lighting-go': 'GO',
    'lighting-pause-toggle': 'Pause',
    'lighting-blackout-toggle': 'Blackout',
    'lighting-group-Front': 'Front intensity master',
    'scene-red': 'RED',
    'effect-wave': 'wave',
    'cue-chorus': 'Jump to red',
    'lighting-timeline-play-song': 'Song play',
    'lighting-timeline-pause-song': 'Song pause or resume',
    'lighting-timeline-stop-song': 'Song stop',
    'lighting-timeline-loop-song': 'Song loop timeline',
    [byText('Lighting grand master')]: 'Lighting grand master',
    [byText('Release playback')]: 'Release playback',
    [byText('Release all', 'lighting:Cue Lists:sun')]: 'Release playback',
    [byText('Back', 'lighting:Cue Lists:sun')]: 'Back',
    [byText('GO', 'lighting:Cue Lists:sun')]: 'GO',
    [byText('Front intensity master', 'lighting:Programmer:sun')]: 'Front intensity master',
    [byText('GO', 'live')]: undefined,
    'scene-gone': undefined,
  };
  const found = Object.keys(stored).map((id) => [id, taughtControl(id, fullShow())?.label]);
  expect(Object.fromEntries(found)).toEqual(stored);
});

test('a pad of a cue whose id two lists have is left to the button in sight', () => {
  const show = fullShow();
  const copies = show.cueLists.map((list) => ({ ...list, id: `${list.id}-copy` }));
  expect(taughtControl('cue-chorus', { ...show, cueLists: [...show.cueLists, ...copies] })).toBeUndefined();
});
