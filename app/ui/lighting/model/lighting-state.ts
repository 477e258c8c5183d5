/** All that other areas need to know of the lights. The show is the lighting console's own. */
export type LightingState = {
  /** Its engine runs, or output is on the wire. */
  readonly active: boolean;
};

export const initialLighting: LightingState = { active: false };
