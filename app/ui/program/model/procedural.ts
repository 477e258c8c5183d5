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
