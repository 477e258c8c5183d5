import { clamp } from '../clamp.ts';
import type { LightingEffect } from './collections.ts';
import type { Levels, Rig } from './rig.ts';

const TURN = 2 * Math.PI;

/** A light's attributes at `s` of its cycle, each as a share of the effect's band. */
function shares({ waveform, attribute }: LightingEffect, s: number, order: number, count: number) {
  const swing = (value: number): number => (1 + value) / 2;
  switch (waveform) {
    case 'sine':
      return { [attribute]: swing(-Math.cos(TURN * s)) };
    case 'triangle':
      return { [attribute]: 1 - Math.abs(2 * s - 1) };
    case 'chase':
      return { [attribute]: Number(s < 1 / count) };
    case 'rainbow':
      return { red: Math.abs(6 * s - 3) - 1, green: 2 - Math.abs(6 * s - 2), blue: 2 - Math.abs(6 * s - 4) };
    case 'circle':
      return { pan: swing(Math.sin(TURN * s)), tilt: swing(Math.cos(TURN * s)) };
    case 'figure-eight':
      return { pan: swing(Math.sin(TURN * s)), tilt: swing(Math.cos(2 * TURN * s)) };
    case 'fan':
      return { pan: count === 1 ? 0.5 : order / (count - 1), tilt: swing(Math.cos(TURN * s)) };
  }
}

/** The running effects, in the order in which they were started. */
export class RunningEffects {
  speed = 1;
  /** Cycles a minute for all, in place of their own. */
  tempo: number | null = null;
  private readonly running = new Map<string, { readonly effect: LightingEffect; phase: number }>();
  /** Asked for at every frame of a fade. */
  private painted: { readonly rig: Rig; readonly cells: ReadonlySet<number> } | undefined;

  /** One that runs already keeps its place. */
  start(effect: LightingEffect, phase = 0): void {
    this.running.set(effect.id, { effect, phase });
    this.painted = undefined;
  }

  stop(id: string): void {
    this.running.delete(id);
    this.painted = undefined;
  }

  /** In the edited show. */
  moveTo(effects: readonly LightingEffect[]): void {
    for (const [id, { phase }] of this.running) {
      const effect = effects.find((one) => one.id === id);
      if (effect) this.running.set(id, { effect, phase });
      else this.running.delete(id);
    }
    this.painted = undefined;
  }

  stopAll(): void {
    this.running.clear();
    this.painted = undefined;
  }

  get phases(): [id: string, phase: number][] {
    return [...this.running].map(([id, { phase }]) => [id, phase]);
  }

  /** Only the phase makes the look, so a new speed or tempo never makes it jump. */
  advance(ms: number): void {
    for (const one of this.running.values()) one.phase += (ms * this.speed * (this.tempo ?? one.effect.bpm)) / 60_000;
  }

  /** Those that it paints. */
  cellsOf(rig: Rig): ReadonlySet<number> {
    if (this.painted?.rig === rig) return this.painted.cells;
    const painted = [...this.running.values()].flatMap(({ effect }) => {
      const attributes = Object.keys(shares(effect, 0, 0, 1));
      return effect.fixtureIds.flatMap((id) => attributes.map((attribute) => rig.lights.get(id)?.cells.get(attribute)));
    });
    const cells = new Set(painted.filter((cell) => cell !== undefined));
    this.painted = { rig, cells };
    return cells;
  }

  /** Replaces what lies beneath. Among effects the highest intensity wins, and of all else the one started last. */
  paint(rig: Rig, levels: Levels): void {
    const intensities = new Map<number, number>();
    for (const { effect, phase } of this.running.values()) {
      const { fixtureIds, low, high, spread, reverse } = effect;
      const count = fixtureIds.length;
      fixtureIds.forEach((id, position) => {
        const order = reverse ? count - 1 - position : position;
        const cycle = (phase + (order * spread) / count) % 1;
        for (const [attribute, share] of Object.entries(shares(effect, cycle, order, count))) {
          const cell = rig.lights.get(id)?.cells.get(attribute);
          if (cell === undefined) continue;
          const level = clamp(low + (high - low) * share, low, high);
          if (attribute === 'intensity') intensities.set(cell, Math.max(level, intensities.get(cell) ?? 0));
          else levels[cell] = level;
        }
      });
    }
    for (const [cell, level] of intensities) levels[cell] = level;
  }
}
