import { colorAttributes, discreteAttribute } from './attributes.ts';
import { fadeLevel } from './fade.ts';
import { type PatchedLight, patchedLights } from './fixtures.ts';
import { profileHomes } from './profiles.ts';
import type { LightingLook, ShowPatch } from './show.ts';

/** A complete look as one row of numbers: a cell for each attribute of each light. */
export type Levels = Float64Array;

/** Some of them, by cell. */
export type SetLevels = ReadonlyMap<number, number>;

/** Tells which cells get their level from above a fade: from an effect, or by hand. */
export type Above = () => (cell: number) => boolean;

const nothingAbove: Above = () => () => false;

export type RiggedLight = PatchedLight & { readonly cells: ReadonlyMap<string, number> };

/**
 * A patch laid out flat. Forty times a second, 8000 levels are too many to build records of; looks are turned into
 * rows when a command brings them, and back when somebody asks.
 */
export class Rig {
  readonly lights: ReadonlyMap<string, RiggedLight>;
  private readonly homes: Levels;
  private readonly discreteCells: number[] = [];
  private readonly colored: { readonly intensity: number; readonly colors: readonly number[] }[] = [];

  constructor(show: ShowPatch) {
    const homes: number[] = [];
    this.lights = new Map(
      patchedLights(show).map((light) => {
        const cells = new Map<string, number>();
        for (const [attribute, home] of profileHomes(light.profile)) cells.set(attribute, homes.push(home) - 1);
        for (const { slot, home } of light.profile.discreteSlots ?? []) {
          this.discreteCells.push(homes.length);
          cells.set(discreteAttribute(slot), homes.push(home / 255) - 1);
        }
        const intensity = cells.get('intensity');
        const colors = colorAttributes.flatMap((color) => cells.get(color) ?? []);
        if (intensity !== undefined && colors.length > 0) this.colored.push({ intensity, colors });
        return [light.fixture.id, { ...light, cells }];
      }),
    );
    this.homes = Float64Array.from(homes);
  }

  /** The cells that a look sets, each with its level. */
  cellsOf(look: LightingLook): SetLevels {
    const set = new Map<number, number>();
    for (const [id, levels] of Object.entries(look)) {
      for (const [attribute, cell] of this.lights.get(id)?.cells ?? []) {
        const level = levels[attribute];
        if (level !== undefined) set.set(cell, level);
      }
    }
    return set;
  }

  /** Levels of another rig, on the lights and attributes that both have. */
  cellsFrom(other: Rig, levels: SetLevels): SetLevels {
    const set = new Map<number, number>();
    for (const [id, { cells }] of this.lights) {
      for (const [attribute, cell] of cells) {
        const level = levels.get(other.lights.get(id)?.cells.get(attribute) ?? -1);
        if (level !== undefined) set.set(cell, level);
      }
    }
    return set;
  }

  /** With whatever the look leaves out at home. */
  levelsOf(look: LightingLook): Levels {
    const levels = this.homes.slice();
    for (const [cell, level] of this.cellsOf(look)) levels[cell] = level;
    return levels;
  }

  lookOf(levels: Levels): LightingLook {
    const look: Record<string, Record<string, number>> = {};
    for (const [id, { cells }] of this.lights) {
      const entry: Record<string, number> = {};
      for (const [attribute, cell] of cells) entry[attribute] = levels[cell] ?? 0;
      look[id] = entry;
    }
    return look;
  }

  /**
   * Named choices wait for the end of the fade: the bytes between two of them may be a strobe. A light that is dark at
   * one end has the other end's colour all along, or it would pass through the white in which many rest.
   */
  crossfade(from: Levels, to: Levels, progress: number, above = nothingAbove): Levels {
    const levels = to.slice();
    if (progress >= 1) return levels;
    for (let cell = 0; cell < levels.length; cell++) levels[cell] = fadeLevel(from[cell] ?? 0, to[cell] ?? 0, progress);
    for (const cell of this.discreteCells) levels[cell] = from[cell] ?? 0;
    let isAbove: ReturnType<Above> | undefined;
    for (const { intensity, colors } of this.colored) {
      const [isDark, endsDark] = [from[intensity] === 0, to[intensity] === 0];
      if (isDark === endsDark) continue;
      isAbove ??= above();
      if (isAbove(intensity)) continue;
      const lit = isDark ? to : from;
      for (const cell of colors) levels[cell] = lit[cell] ?? 0;
    }
    return levels;
  }
}
