/** The patterns that the shader draws. Layers are stored with their numbers. */
export type PatternStyle = 0 | 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10 | 11 | 12;

/** What a generated background looks like. */
export type ProceduralParams = {
  readonly speed: number;
  readonly scale: number;
  readonly brightness: number;
  readonly contrast: number;
  readonly saturation: number;
  readonly glow: number;
  readonly noise: number;
  /** Degrees. */
  readonly direction: number;
  /** Degrees. */
  readonly rotation: number;
  readonly wind: number;
  readonly intensity: number;
  readonly density: number;
  readonly particleCount: number;
  readonly turbulence: number;
  readonly randomSeed: number;
  readonly color1: string;
  readonly color2: string;
  readonly color3: string;
  /** Pixels. */
  readonly blur: number;
  readonly blendMode: string;
  /** 0 to 1. */
  readonly opacity: number;
};

/** Patterns come as bright as the words that stand over them, whether those of a song, a title or a countdown. */
export const behindWords = (params: ProceduralParams): ProceduralParams => ({
  ...params,
  brightness: 0.45 * params.brightness,
  glow: 0.46 * params.glow,
  saturation: 1.2 * params.saturation,
});
