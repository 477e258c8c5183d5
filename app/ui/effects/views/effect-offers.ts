/*
 * Turns four sources into one list of offers: the channel's own processors, the built-in effects,
 * the instruments and the VST3 catalogue. An offer carries what the search needs to show it and an
 * `add` that does the work when it is chosen. An `add` that cannot go ahead throws its refusal, so
 * callers should run it where that is caught, as EffectLibrary does with `attempt`.
 */
import { refuseUnless } from '../../../shared/refusal.ts';
import type { Vst3PluginInfo } from '../../../shared/vst3-request.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { type InstrumentPreset, instrumentCatalog } from '../../song/model/instrument-catalog.ts';
import { MOST_INSERTS, newBuiltinInsert, wetInsert } from '../model/builtin-insert.ts';
import { type EffectKind, effectCatalog, isEffectKind } from '../model/effect-catalog.ts';
import { categorizePlugin, type EffectLibraryItem } from '../model/effect-library.ts';
import { type CoreProcessor, coreProcessors, isCoreProcessor } from '../model/processors.ts';
import type { EffectLibraryProps } from './effect-library.tsx';

/** Something of the library, and what choosing it does. It refuses with its sentence. */
export type Offer = EffectLibraryItem & { readonly add: () => unknown };

/** All that can be added to the strip. */
export function offersFor(props: EffectLibraryProps, catalog: readonly Vst3PluginInfo[]): readonly Offer[] {
  const { rack, plugins, stripId, core, instruments, effectsOnly, isReturn, onEdit } = props;
  // Without a bridge the plug-ins stay in the list but are disabled.
  const hasHost = plugins.library.bridge !== undefined;

  const play: NonNullable<typeof instruments>['onChoose'] = (choice) => {
    refuseUnless(instruments !== undefined, 'Open this library from an Audio mixer track to add instruments');
    return instruments.onChoose(choice);
  };
  const coreOffer = (key: CoreProcessor): Offer => ({
    id: `core:${key}`,
    name: coreProcessors[key].name,
    category: coreProcessors[key].category,
    source: 'Corvellan',
    add() {
      // For a processor that is already on, this just opens its editor.
      core?.onEnable(key, true);
      onEdit(key);
    },
  });
  const builtinOffer = (kind: EffectKind): Offer => ({
    id: `builtin:${kind}`,
    name: effectCatalog[kind].name,
    category: effectCatalog[kind].category,
    source: 'Corvellan',
    add() {
      // Read when the offer is chosen, not when the list is made, so inserts added in between are
      // kept and counted.
      const chain = rack.chainOf(stripId);
      // The sentence spells out the number, so it has to change along with MOST_INSERTS.
      refuseUnless(chain.length < MOST_INSERTS, 'This track already has 16 additional Corvellan effects');
      const usual = newBuiltinInsert(kind, randomUuid);
      const insert = isReturn ? wetInsert(usual) : usual;
      // The insert must be in the chain before onEdit names it, or the desk would find nothing to
      // show.
      rack.configure(stripId, [...chain, insert]);
      onEdit(insert.id);
    },
  });
  const instrumentOffer = ({ id, name, description, family }: InstrumentPreset): Offer => ({
    id: `instrument:${id}`,
    ...{ name, description, vendor: family },
    source: 'Corvellan',
    instrument: true,
    disabled: !instruments,
    add: () => play({ name, instrument: id }),
  });
  const pluginOffer = (plugin: Vst3PluginInfo, index: number): Offer => ({
    id: `vst:${index}`,
    name: plugin.name,
    vendor: plugin.vendor,
    category: categorizePlugin(plugin.name),
    source: 'VST3',
    instrument: plugin.instrument,
    disabled: !hasHost || (plugin.instrument && !instruments),
    async add() {
      if (plugin.instrument) return play({ name: plugin.name, plugin });
      refuseUnless(hasHost, 'VST3 effects require Corvellan Desktop');
      // `add` resolves to the plug-in's place in the list, the number by which the editor knows
      // it.
      onEdit(await plugins.add(stripId, plugin));
    },
  });

  // The order here is the order of the result. Effects without an `instrument` mark pass the last
  // filter even when effectsOnly is set.
  return [
    ...Object.keys(core?.enabled ?? {})
      .filter(isCoreProcessor)
      .map(coreOffer),
    ...Object.keys(effectCatalog).filter(isEffectKind).map(builtinOffer),
    ...instrumentCatalog.map(instrumentOffer),
    ...catalog.map(pluginOffer),
  ].filter(({ instrument }) => !(instrument && effectsOnly));
}
