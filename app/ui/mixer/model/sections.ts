import type { BuiltinInsert } from '../../effects/model/builtin-insert.ts';
import { defaultMixerLayout } from './default-layout.ts';
import { type AudioRouting, emptyRouting } from './routing.ts';

/** Local listening, before an output was chosen. */
export const emptyAudioOutput = () => ({ selected: '', feed: 'master', enabled: false, mode: 'compatibility' });

/** The program's own effects, by strip. */
type Inserts = {
  readonly chains: Readonly<Record<string, readonly BuiltinInsert[]>>;
  readonly eqBypass: Readonly<Record<string, boolean>>;
};

/** Plug-ins, by strip, and where the strips go. */
type PluginsAndRouting = { readonly plugins: Readonly<Record<string, unknown>>; readonly routing: AudioRouting };

export const noInserts = (): Inserts => ({ chains: {}, eqBypass: {} });
export const noRouting = (): PluginsAndRouting => ({ plugins: {}, routing: emptyRouting() });

/** Those of a new project's mixer. */
export const newProjectInserts = (newId: () => string): Inserts => ({
  chains: defaultMixerLayout(newId).chains,
  eqBypass: {},
});
export const newProjectRouting = (newId: () => string): PluginsAndRouting => ({
  plugins: {},
  routing: defaultMixerLayout(newId).routing,
});
