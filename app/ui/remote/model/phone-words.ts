import type { RemoteAreaView } from '../../../shared/remote-state.ts';

type Words = { readonly title: string; readonly lines: readonly string[] };

function wordsOf(cueText = ''): Words {
  const [title = '', ...lines] = cueText.split('\n');
  return { title, lines };
}

export const previewOf = ({ mode, items, previewText }: RemoteAreaView): Words =>
  mode === 'layer'
    ? { title: 'Layers', lines: items.flatMap(({ name, muted }) => (muted ? [] : name)).reverse() }
    : wordsOf(previewText);

/** The computer tells nothing of the layers that are on air. */
export const programOf = ({ mode, programText }: RemoteAreaView): Words =>
  mode === 'layer'
    ? { title: 'Layers', lines: ['Program shows the layers as they were last taken.'] }
    : wordsOf(programText);

export const decibels = (level: number): string =>
  level > 0 ? `${level > 1 ? '+' : ''}${(20 * Math.log10(level)).toFixed(1)} dB` : '-∞ dB';

export const panReading = (pan: number): string =>
  Math.round(pan * 100) === 0 ? 'C' : `${pan < 0 ? 'L' : 'R'} ${Math.round(Math.abs(pan) * 100)}`;

export const minutesAndSeconds = (ms: number): string =>
  `${Math.floor(ms / 60_000)}:${String(Math.floor(ms / 1000) % 60).padStart(2, '0')}`;
