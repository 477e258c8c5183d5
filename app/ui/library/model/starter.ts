import { starterQueueCues } from '../../queue/model/starter.ts';
import type { LibraryItem } from './library-item.ts';

const [, psalm, loop, announcement] = starterQueueCues;

const fromCue = (id: string, { title, type, reference, content }: typeof psalm): LibraryItem => ({
  id,
  name: title,
  type,
  detail: reference,
  content,
});

export const starterLibraryItems: readonly LibraryItem[] = [
  {
    id: 'lib-song-1',
    name: 'Amazing Grace',
    type: 'song',
    detail: 'Public domain hymn',
    content: `[Verse 1]
Amazing grace! How sweet the sound
That saved a wretch like me!
I once was lost, but now am found;
Was blind, but now I see.`,
    folder: 'Starter Songs',
    license: 'Public domain',
  },
  fromCue('lib-bible-1', psalm),
  fromCue('lib-graphic-1', announcement),
  fromCue('lib-media-1', loop),
];
