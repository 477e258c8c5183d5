import { statSync } from 'node:fs';
import { machine } from 'node:os';
import { basename, extname, join } from 'node:path';
import koffi from 'koffi';
import type { Vst3PluginInfo } from '../../app/shared/vst3-request.ts';
import { Factory, Factory2, Factory3 } from './abi/interfaces.ts';
import { query, type Theirs, theirs } from './abi/objects.ts';
import { ClassInfo, FactoryInfo } from './abi/records.ts';
import { hostApplication } from './host-application.ts';
import { libc } from './libc.ts';

const LAZILY = 1;

/** By path. A module is entered once, and stays until the process ends. */
const opened = new Map<string, { readonly factory: Theirs<typeof Factory>; readonly library: unknown }>();

export function factoryOf(path: string): Theirs<typeof Factory> {
  const known = opened.get(path);
  if (known) return known.factory;
  const inside = join(path, 'Contents', `${machine()}-linux`, `${basename(path, extname(path))}.so`);
  const file = statSync(path).isDirectory() ? inside : path;
  const library = koffi.load(file);
  if (!library.func('bool ModuleEntry(void *)')(libc.dlopen(file, LAZILY))) throw new Error('The module did not start');
  const address = library.func('void *GetPluginFactory()')();
  if (!address) throw new Error('The module offers no plugins');
  const factory = theirs(Factory, address);
  query(factory, Factory3)?.setHostContext(hostApplication);
  opened.set(path, { factory, library });
  return factory;
}

/** The effects and instruments of a module. */
export function scanModule(path: string): readonly Vst3PluginInfo[] {
  const factory = factoryOf(path);
  const describe = query(factory, Factory2)?.getClassInfo2 ?? factory.getClassInfo;
  const maker = FactoryInfo.read(factory.getFactoryInfo).vendor;
  return Array.from({ length: factory.countClasses() }, (_, index) => ClassInfo.read((info) => describe(index, info)))
    .filter(({ category }) => category === 'Audio Module Class')
    .map(({ id, name, vendor, subCategories }) => ({
      path,
      name,
      classId: Buffer.from(id).toString('hex').toUpperCase(),
      vendor: vendor || maker,
      instrument: subCategories.split('|').includes('Instrument') && !subCategories.startsWith('Fx'),
    }));
}
