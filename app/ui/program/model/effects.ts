/** The master effects of Preview or Program. Records are never changed in place, so a copy is a reference. */
export type MasterEffects = {
  readonly bypass: boolean;
  readonly items: readonly {
    readonly id: string;
    readonly kind: string;
    readonly amount: number;
    readonly enabled: boolean;
  }[];
};

export const defaultMasterEffects: MasterEffects = { bypass: false, items: [] };
