import { clamp } from '../../../shared/clamp.ts';
import type { Cue } from '../../queue/model/cue.ts';
import type { SingerRole } from '../../queue/model/singer-role.ts';
import { songHeading } from '../../queue/model/song-heading.ts';
import { cueDisplayLines, parseSongLines } from '../../queue/model/song-lines.ts';
import type { ProgramState } from '../model/program-state.ts';
import type { TextFormat } from '../model/text-format.ts';
import { colorOr, cueFont, cueTextColor, fontStack } from './cue-text.ts';

/** Every place and size of a scene is given on a picture of this size, whatever the size of the screen. */
export const pictureWidth = 1920;
export const pictureHeight = 1080;

/**
 * What the audience sees, from the back to the front. Blackout, cleared graphics and a clean feed are settled here:
 * whoever paints a scene paints all of it and asks nothing more. An empty scene is black.
 */
export type Scene = readonly ScenePart[];
export type ScenePart = Backdrop | TextSlide;

/** The ground of the whole picture. */
export type Backdrop = {
  readonly kind: 'backdrop';
  /** From the top left corner over the middle to the bottom right one. */
  readonly colors: readonly [string, string, string];
  /** Lights the two far corners; `null` where the ground has a colour of its own. */
  readonly glow: string | null;
};

export type TextFace = { readonly family: string; readonly weight: number; readonly italic: boolean };

export type SlideLine = { readonly text: string; readonly singer?: SingerRole };

/** Words with a small heading over them. */
export type TextSlide = {
  readonly kind: 'text';
  /** `page`: from a fixed height downwards, so that the first line stays where it was. `passage`: centred as one block. */
  readonly form: 'page' | 'passage';
  readonly heading: string;
  readonly lines: readonly SlideLine[];
  readonly align: TextFormat['align'];
  readonly face: TextFace;
  readonly headingFace: TextFace;
  /** The height of the letters where nothing has to shrink. */
  readonly size: number;
  readonly color: string;
  readonly headingColor: string;
};

const accentFallback = '#70a7ff';

export function sceneOf(state: ProgramState): Scene {
  if (state.blackout) return [];
  const backdrop = backdropOf(state);
  // The words of a composition are layers of its own.
  if (state.streamClean || state.graphicsCleared || state.cue.composition) return [backdrop];
  return [backdrop, textSlide(state.cue, state.textFormat)];
}

function backdropOf({ cue, programBackground }: ProgramState): Backdrop {
  return programBackground
    ? { kind: 'backdrop', colors: ['#08101b', colorOr(programBackground.color, accentFallback), '#05070b'], glow: null }
    : { kind: 'backdrop', colors: ['#080d15', '#142032', '#04070d'], glow: colorOr(cue.accent, accentFallback) };
}

function textSlide(cue: Cue, format: TextFormat): TextSlide {
  const passage = cue.type === 'bible';
  const family = cueFont(cue.type, format);
  return {
    kind: 'text',
    form: passage ? 'passage' : 'page',
    heading: passage ? cue.title : songHeading(cue),
    lines: slideLines(cue).map((line) => (format.uppercase ? { ...line, text: line.text.toUpperCase() } : line)),
    align: format.align,
    face: { family, weight: format.bold ? 900 : 700, italic: format.italic },
    headingFace: { family: passage ? family : fontStack('Inter'), weight: passage ? 700 : 800, italic: false },
    size: clamp(1.45 * format.size, 44, pictureHeight / 3),
    color: cueTextColor(cue.type, format),
    headingColor: colorOr(cue.accent, accentFallback),
  };
}

function slideLines(cue: Cue): readonly SlideLine[] {
  if (cue.type !== 'song') return cueDisplayLines(cue).map((text) => ({ text }));
  return parseSongLines(cue.content).map(({ text, role }) => (role ? { text, singer: role } : { text }));
}
