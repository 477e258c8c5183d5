import { execFile } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { machine, tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';

/** Where Debian's `zam-plugins` stand. */
export const SYSTEM_PLUGINS = '/usr/lib/vst3';
const FRAMEWORK = '/usr/share/dpf/distrho';

/** What `test-plugin.cpp` becomes. */
const ownPlugins = {
  'Test Level': ['-DDISTRHO_PLUGIN_NUM_INPUTS=2'],
  'Test Organ': ['-DDISTRHO_PLUGIN_NUM_INPUTS=0', '-DDISTRHO_PLUGIN_IS_SYNTH=1'],
  'Test Crash': ['-DDISTRHO_PLUGIN_NUM_INPUTS=2', '-DCRASHES'],
};

type PluginName = keyof typeof ownPlugins | `Za${string}`;

/** A folder of real plug-ins, to install into and to remove from. */
export class PluginFolder {
  readonly path = mkdtempSync(join(tmpdir(), 'peer-plugins-'));

  static async with(...names: readonly PluginName[]): Promise<PluginFolder> {
    const folder = new PluginFolder();
    await Promise.all(names.map((name) => folder.install(name)));
    return folder;
  }

  moduleOf(name: PluginName): string {
    return join(this.path, `${name}.vst3`);
  }

  async install(name: PluginName): Promise<void> {
    const [, flags] = Object.entries(ownPlugins).find(([own]) => own === name) ?? [];
    if (!flags) return cpSync(join(SYSTEM_PLUGINS, `${name}.vst3`), this.moduleOf(name), { recursive: true });
    const folder = join(this.moduleOf(name), 'Contents', `${machine()}-linux`);
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'DistrhoPluginInfo.h'), `#define DISTRHO_PLUGIN_NAME "${name}"\n`);
    await promisify(execFile)('g++', [
      ...['-shared', '-fPIC', '-w', `-I${folder}`, `-I${FRAMEWORK}`, ...flags],
      ...['-DDISTRHO_PLUGIN_TARGET_VST3', '-DDISTRHO_PLUGIN_NUM_OUTPUTS=2', '-DDISTRHO_PLUGIN_URI="urn:test"'],
      ...[fileURLToPath(new URL('test-plugin.cpp', import.meta.url)), '-o', join(folder, `${name}.so`)],
    ]);
  }

  remove(name: PluginName): void {
    rmSync(this.moduleOf(name), { recursive: true });
  }

  close(): void {
    rmSync(this.path, { recursive: true, force: true });
  }
}
