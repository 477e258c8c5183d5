import {
  isAnyList,
  isListOf,
  isOneOf,
  isOptional,
  isRecordOf,
  isText,
  isTextUpTo,
  passes,
} from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import type { AudioChannel } from '../../mixer/model/channel.ts';
import { type ChannelStripPreset, isStripPreset, validateStripPreset } from '../../mixer/model/strip-preset.ts';
import { LONGEST_NAME, type SongArrangement } from './arrangement.ts';
import { isSong, validateSongArrangement } from './validate-song.ts';

export const PACKAGE_FORMAT = 'corvellan-song';
export const PACKAGE_ENDING = '.corvellan-song';

/** The mixer channel of a song's track, as it sounded when the song was saved. */
export type SongStrip = Pick<AudioChannel, 'id' | 'name' | 'mode'> & { readonly preset: ChannelStripPreset };

/** A whole song in one file. Its `assets` are still text here, and unchecked. */
export type SongPackage = {
  readonly format: typeof PACKAGE_FORMAT;
  readonly version: 1;
  readonly song: SongArrangement;
  readonly assets: readonly unknown[];
  readonly strips?: readonly SongStrip[];
};

export function validateSongPackage(value: unknown): asserts value is SongPackage {
  const { format, version, song, assets, strips = [] } = asRecord(value);
  refuseUnless(
    format === PACKAGE_FORMAT && version === 1 && Array.isArray(assets) && assets.length <= 10_000,
    'Invalid song package',
  );
  validateSongArrangement(song);
  refuseUnless(Array.isArray(strips) && strips.length <= 2048, 'Invalid song strips');
  for (const strip of strips) {
    const { id, name, mode, preset } = asRecord(strip);
    refuseUnless(
      isText(id) &&
        Object.hasOwn(song.tracks, id) &&
        isTextUpTo(LONGEST_NAME)(name) &&
        isOneOf(['mono', 'stereo'])(mode),
      'Invalid song strip',
    );
    validateStripPreset(preset);
    refuseUnless(preset.scope === 'channel', 'Choose a preset for this strip type');
  }
}

const isStrip = isRecordOf<SongStrip>({
  id: isText,
  name: isText,
  mode: isOneOf(['mono', 'stereo']),
  preset: isStripPreset,
});

export const isSongPackage = passes<SongPackage>(
  validateSongPackage,
  isRecordOf<SongPackage>({
    format: isOneOf([PACKAGE_FORMAT]),
    version: isOneOf([1]),
    song: isSong,
    assets: isAnyList,
    strips: isOptional(isListOf(isStrip)),
  }),
);

export const packageFileName = ({ name }: SongArrangement): string =>
  (name || 'Song').replaceAll(/[<>:"/\\|?*]/g, '_') + PACKAGE_ENDING;

/** The same song on other channels. */
export function onChannels(song: SongArrangement, channelIds: ReadonlyMap<string, string>): SongArrangement {
  const idOf = (track: string) => channelIds.get(track) ?? track;
  return {
    ...song,
    tracks: Object.fromEntries(Object.entries(song.tracks).map(([id, track]) => [idOf(id), track])),
    clips: song.clips.map((clip) => ({ ...clip, track: idOf(clip.track) })),
  };
}
