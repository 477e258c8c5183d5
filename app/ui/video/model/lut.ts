/** A colour lookup table: a cube of output colours. Large, so it is compared and copied by reference. */
export type Lut3D = {
  readonly name: string;
  /** Points an axis, 2 to 65. */
  readonly size: number;
  /** Red, green, blue of each point; the red axis runs fastest. */
  readonly values: readonly number[];
  readonly domainMin: readonly [number, number, number];
  readonly domainMax: readonly [number, number, number];
  readonly enabled: boolean;
  /** 0 to 1. */
  readonly strength: number;
};
