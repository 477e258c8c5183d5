import type { Area } from './area.ts';
import type { Services } from './services.ts';
import type { Shell } from './shell.ts';

/** Something that lives as long as a production and touches the world: windows, devices, sound. */
export type Engine = { close(): void };

/** Makes an area's engine. The function itself is the key under which views and other engines find it. */
export type EngineMaker<T extends Engine> = (shell: Shell, services: Services, engines: Engines) => T;

/** The engines of one production: each made when it is first asked for. */
export interface Engines {
  /** All areas of the console, with what each keeps. */
  readonly areas: readonly Area[];
  get<T extends Engine>(make: EngineMaker<T>): T;
}
