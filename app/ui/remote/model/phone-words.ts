import type { RemoteAreaView } from '../../../shared/remote-state.ts';
import { parseSongLines } from '../../queue/model/song-lines.ts';

type Words = { readonly title: string; readonly lines: readonly string[] };

/** A song's text comes with its headers and singers, which nobody sees on the screen. */
function wordsOf(cueText: string | undefined, maybeSong: boolean | undefined): Words {
  const [title = '', ...lines] = cueText?.split('\n') ?? [];
  return { title, lines: maybeSong ? parseSongLines(lines.join('\n')).map(({ text }) => text) : lines };
}

export const previewOf = ({ mode, items, previewText }: RemoteAreaView): Words =>
  mode === 'layer'
    ? { title: 'Layers', lines: items.flatMap(({ name, muted }) => (muted ? [] : name)).reverse() }
    : wordsOf(previewText, true);

/** The computer tells nothing of the layers that are on air. */
export const programOf = ({ mode, programText, lyrics }: RemoteAreaView): Words =>
  mode === 'layer'
    ? { title: 'Layers', lines: ['Program shows the layers as they were last taken.'] }
    : wordsOf(programText, lyrics);

export const minutesAndSeconds = (ms: number): string =>
  `${Math.floor(ms / 60_000)}:${String(Math.floor(ms / 1000) % 60).padStart(2, '0')}`;
