import type { BackgroundStyle } from '../model/background-styles.ts';
import type { CompositeLayer } from '../model/layer.ts';
import type { ScoreboardState } from '../model/scoreboard.ts';
import type { TitleLayoutTraits, TitleShape } from '../model/title-looks.ts';

/**
 * What is painted into the box of a layer, with all decisions made: the words that a clock reads now, not the clock.
 * Sizes are pixels of the whole picture. While a look stays the same it is not painted again.
 */
export type Look =
  GroundLook | SymbolLook | TitleLook | TimerLook | QuizLook | ScoreboardLook | ImageLook | PlaceholderLook | LightLook;

/** A generated background. It lets nothing through: what is weak of it sinks into the dark. */
export type GroundLook = {
  readonly kind: 'ground';
  readonly style: BackgroundStyle;
  readonly color: string;
  /** 0 to 1. */
  readonly strength: number;
};

export const symbolNames = ['dove', 'bible', 'crown', 'flame', 'communion', 'water', 'palm', 'star', 'cross'] as const;
export type SymbolName = (typeof symbolNames)[number];
export type SymbolLook = { readonly kind: 'symbol'; readonly name: SymbolName; readonly color: string };

export type TitleLook = {
  readonly kind: 'title';
  /** `strap`: a lower third. */
  readonly form: 'card' | 'strap';
  readonly text: string;
  readonly secondary: string;
  readonly layout: TitleLayoutTraits;
  /** `null`: none that is known. */
  readonly shape: TitleShape | null;
  readonly color: string;
  readonly accent: string;
  readonly family: string;
  readonly size: number;
  readonly outlined: boolean;
  /** Glows like a tube of light. */
  readonly neon: boolean;
  /** While it is being typed: the share of the text that stands already. */
  readonly typed: number | null;
  /** The luminance of what lies behind it, where that is known. Its colours are lighter as far as they must be. */
  readonly ground?: number;
};

export type TimerLook = {
  readonly kind: 'timer';
  readonly label: string;
  readonly text: string;
  /** The text is a message in place of digits. */
  readonly message: boolean;
  readonly progress: number | null;
  readonly plate: 'panel' | 'pill' | null;
  readonly color: string;
  readonly family: string;
  readonly size: number;
};

export type QuizLook = {
  readonly kind: 'quiz';
  readonly heading: string;
  readonly question: string;
  readonly accent: string;
} & (
  | { readonly answer: string }
  | {
      readonly answer: null;
      readonly clock: string;
      /** What is left, 1 to 0. */
      readonly remaining: number;
    }
);

export type ScoreboardLook = {
  readonly kind: 'scoreboard';
  readonly board: ScoreboardState;
  readonly footer: string;
};

export type ImageLook = {
  readonly kind: 'image';
  readonly source: string;
  readonly fit: NonNullable<CompositeLayer['imageFit']>;
  readonly mask: NonNullable<CompositeLayer['imageMask']>;
  readonly cutOut: boolean;
};

/** The addresses of the images that a look is painted with. */
export function imagesOf(look: Look): readonly string[] {
  if (look.kind === 'image') return [look.source];
  return look.kind === 'scoreboard' ? [look.board.home.logo, look.board.away.logo].filter(Boolean) : [];
}

/** Stands where a picture is missing. */
export type PlaceholderLook = { readonly kind: 'placeholder'; readonly text: string; readonly color: string };

/** The light that an effect throws over a layer, or one of its particles. */
export type LightLook = {
  readonly kind: 'light';
  readonly light: string;
  readonly color: string;
  /** Fades out before the edge of its box, where no picture ends. */
  readonly isSoft: boolean;
};
