// What the build makes, each from its entry.

/** Pages of the interface: `app/ui/<name>.html`. */
export const pages = ['index', 'manual', 'kit', 'looks', 'remote', 'guest'];

/** Those that the front page leads to. */
export const publicPages = ['download-help', 'privacy', 'data-deletion', 'legal'];

/**
 * Audio-thread processors: `app/ui/audio/<name>-worklet.ts` becomes one script at `/audio/<name>-worklet.js`.
 * @type {readonly string[]}
 */
export const processors = [
  'studio-dynamics',
  'studio-restoration',
  'vst3',
  'instrument',
  'multitrack',
  'windows-input',
];

/** Programs that Node runs, by their place in `build/`. */
export const programs = {
  keeper: 'app/keeper.ts',
  main: 'app/main.ts',
  'runtime/service/service': 'helpers/service/service.ts',
};

/**
 * Each becomes one script that can be executed, by its place in `build/runtime`. What isn't built for a system is in no
 * inventory there, and the program says that it isn't included.
 * @param {NodeJS.Platform} platform
 * @returns {Readonly<Record<string, string>>}
 */
export const helpersFor = (platform) => ({
  'agent/mcp-stdio.js': 'helpers/agent/mcp-stdio.ts',
  'encoder/corvellan-audio-bridge.exe': 'helpers/encoder/encoder.ts',
  'lighting/desktop-entry.js': 'helpers/lighting-companion/desktop-entry.ts',
  // They need PulseAudio, and Linux's own way to load a library.
  ...(platform === 'linux' && {
    'audio/corvellan-windows-audio.exe': 'helpers/capture/capture.ts',
    'vst3/corvellan-vst3-host.exe': 'helpers/vst3-host/vst3-host.ts',
  }),
});

/** Native libraries stay outside the bundles. */
export const nativePackages = ['libsql', 'abstract-socket', 'koffi'];
