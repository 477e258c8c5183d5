/** How the background of a camera picture is made transparent. Numbers run from 0 to 1. */
export type BackgroundRemovalSettings = {
  readonly mode: 'off' | 'chroma' | 'ai';
  /** The key colour, `#rrggbb`. */
  readonly color: string;
  readonly tolerance: number;
  readonly softness: number;
  readonly spill: number;
  /** Confidence at the edge of a person. */
  readonly threshold: number;
};
