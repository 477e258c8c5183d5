import { type LightingShow, newLightingShow } from '../../app/shared/lighting/show.ts';
import { newFixtureWorksheet } from '../../app/shared/lighting/worksheet.ts';
import type { Vst3Insert } from '../../app/shared/vst3-chains.ts';
import type { KeyBinding, WorkspaceMidiBinding } from '../../app/ui/control/model/bindings.ts';
import type { ParameterMidiBinding } from '../../app/ui/control/model/parameter-binding.ts';
import { type BuiltinInsert, newBuiltinInsert } from '../../app/ui/effects/model/builtin-insert.ts';
import { effectCatalog, isEffectKind } from '../../app/ui/effects/model/effect-catalog.ts';
import {
  fixtureTemplatesKey,
  worksheetDraftKey,
  worksheetTemplatesKey,
} from '../../app/ui/fixtures/model/profiles/storage-keys.ts';
import type { SmartRehearsal } from '../../app/ui/fixtures/model/smart/rehearsal.ts';
import type { LibraryItem } from '../../app/ui/library/model/library-item.ts';
import { consoleStorageKey, keyOf } from '../../app/ui/lighting/model/storage-keys.ts';
import { defaultAudioMaster } from '../../app/ui/mixer/model/master.ts';
import type { AudioScene } from '../../app/ui/mixer/model/mixer-state.ts';
import type { AudioRouting } from '../../app/ui/mixer/model/routing.ts';
import { keptRouting, ROUTING_KEY } from '../../app/ui/mixer/model/stored-routing.ts';
import { CHANNELS_KEY, fixedOutputChannels } from '../../app/ui/outputs/model/channels.ts';
import type { MasterEffects } from '../../app/ui/program/model/effects.ts';
import type { CompositeLayer } from '../../app/ui/program/model/layer.ts';
import { layerKinds } from '../../app/ui/program/model/layer-kinds.ts';
import { defaultLiveBackground } from '../../app/ui/program/model/live-background.ts';
import { layerOfKind } from '../../app/ui/program/model/new-layer.ts';
import { defaultProgramState } from '../../app/ui/program/model/program-state.ts';
import { defaultTimer } from '../../app/ui/program/model/timer.ts';
import type { PublishedContentEntry } from '../../app/ui/project/model/published.ts';
import type { WorkspaceTemplate } from '../../app/ui/project/model/template.ts';
import type { Cue, Playlist } from '../../app/ui/queue/model/cue.ts';
import { PLAYLIST_KEY } from '../../app/ui/queue/model/stored-playlists.ts';
import { buildVenuePreset } from '../../app/ui/screens/model/presets.ts';
import { defaultStageWidgets, type VenueLayoutCollection } from '../../app/ui/screens/model/venue.ts';
import { autoResumeKey } from '../../app/ui/shell/engine/auto-resume.ts';
import { defaultSongArrangement, defaultSongTrack, type SongArrangement } from '../../app/ui/song/model/arrangement.ts';
import { defaultStreamDestinations } from '../../app/ui/streaming/model/default-destinations.ts';
import { defaultStreamAudioSettings } from '../../app/ui/streaming/model/stream-audio.ts';
import { defaultStreamingSettings } from '../../app/ui/streaming/model/streaming-settings.ts';
import { defaultBackgroundRemoval } from '../../app/ui/video/model/background-removal.ts';
import { defaultColorGrade } from '../../app/ui/video/model/color-grade.ts';
import type { Lut3D } from '../../app/ui/video/model/lut.ts';
import { rig } from './rig.ts';
import { readySunday } from './stored.ts';
import { strips } from './strips.ts';

const lut: Lut3D = {
  ...{ name: 'Warm', size: 2, domainMin: [0, 0, 0], domainMax: [1, 1, 1], enabled: true, strength: 0.5 },
  values: [0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0, 0, 0, 1, 1, 0, 1, 0, 1, 1, 1, 1, 1],
};
const colorGrade = { ...defaultColorGrade(), exposure: 0.5 };
const removal = { ...defaultBackgroundRemoval(), tolerance: 0.3 };

const layers = layerKinds.map(
  (kind): CompositeLayer => ({
    ...layerOfKind(kind, `every-${kind}`),
    ...{ start: 0, duration: 20, timer: defaultTimer() },
    ...(kind === 'video-feed' && { colorGrade, captureLut: lut, captureRemoval: removal }),
    keyframes: [{ id: `key-${kind}`, parameter: 'opacity', time: 1, value: 50 }],
  }),
);

const masterEffects: MasterEffects = {
  ...{ bypass: false, lut, colorGrade },
  items: [{ id: 'glow', kind: 'mono', enabled: true, amount: 0.4, speed: 0, color: '#ffffff' }],
  colorLayers: [
    { id: 'look', name: 'Look', enabled: true, kind: 'lut', lut },
    { id: 'grade', name: 'Grade', enabled: true, kind: 'grade', colorGrade },
  ],
};

const cue: Cue = {
  ...{ id: 'every-cue', label: 'S01', type: 'song', title: 'Every layer', reference: 'Traditional' },
  ...{ content: 'Every line', accent: '#42d392' },
  composition: {
    ...{ name: 'Every layer', duration: 20, loop: true, layers, activeDeviceId: 'camera' },
    transport: { playing: false, position: 3, startedAt: 0 },
  },
};

const playlists: readonly Playlist[] = [{ id: 'every', name: 'Every cue', cues: [cue] }];

const song: LibraryItem = {
  ...{ id: 'every-song', name: 'Every song', type: 'song', detail: 'Traditional', content: 'Every line' },
  ...{ folder: 'Hymns', license: 'Public domain', source: 'Hymnal', packId: 'hymns' },
};

const { channels } = strips;
const [first, second, third] = channels.map(({ id }) => id) as [string, string, string];

const scene: AudioScene = { id: 'scene', name: 'Choir', createdAt: '', channels, master: defaultAudioMaster };

const send = { level: 0.5, pre: true };
const routing: AudioRouting = {
  buses: [
    { id: 'band', name: 'Band', kind: 'submix', level: 1, mute: false },
    { id: 'echo', name: 'Echo', kind: 'fx', level: 0.5, mute: false },
  ],
  groups: [{ id: 'voices', name: 'Voices', level: 1, mute: false }],
  channels: {
    [first]: { bus: 'band', group: 'voices', sends: { echo: send }, masterEnabled: true },
    [second]: { bus: 'master', group: '', sends: {}, role: 'bus', receives: { [first]: send } },
  },
};

const effects = Object.keys(effectCatalog)
  .filter(isEffectKind)
  .map((kind): BuiltinInsert => {
    const insert = newBuiltinInsert(kind, () => `every-${kind}`);
    const power = Array.from({ length: 1025 }, () => 0);
    return kind === 'denoise' ? { ...insert, profile: { version: 1, rate: 48_000, power } } : insert;
  });

const plugin: Vst3Insert = { path: '/nowhere/Hall.vst3', classId: '0'.repeat(32), name: 'Hall', vendor: 'Nobody' };

const arrangement: SongArrangement = {
  ...defaultSongArrangement(),
  name: 'Every note',
  tracks: { [third]: { ...defaultSongTrack('instrument'), voice: { attack: 0.1 } } },
  clips: [
    {
      ...{ id: 'clip', track: third, name: 'Chords', start: 0, length: 4, offset: 0, muted: false },
      ...{ takeGroup: 'take', takeIndex: 0 },
      notes: [{ id: 'note', beat: 0, length: 1, pitch: 60, velocity: 0.8 }],
    },
  ],
};

const [light = ''] = rig.fixtures.map(({ id }) => id);
const [look] = rig.scenes;

const show: LightingShow = {
  ...rig,
  profiles: [
    ...rig.profiles,
    {
      ...{ id: 'spot', name: 'Spot', footprint: 4, virtualIntensity: false },
      faders: { intensity: { label: 'Dimmer', color: '#ffffff' } },
      channels: [{ attribute: 'intensity', coarse: 1, fine: 2, home: 0, min: 0, max: 1 }],
      fixedSlots: [{ slot: 3, value: 255, note: 'Lamp on, by the manual' }],
      discreteSlots: [
        {
          ...{ slot: 4, label: 'Gobo', home: 0, blackout: 0, note: 'By the manual' },
          choices: [
            {
              ...{ min: 0, max: 9, value: 0, label: 'Open', category: 'static' },
              ...{ evidence: 'By the manual', confirmed: true },
            },
          ],
        },
      ],
    },
  ],
  fixtures: rig.fixtures.map((fixture) => ({ ...fixture, groups: ['All'], invertPan: true, invertTilt: false })),
  effectGroups: [{ id: 'faces', name: 'Faces', targets: [{ fixtureId: light, attribute: 'intensity' }] }],
  sceneFolders: [{ id: 'sunday', name: 'Sunday' }],
  scenes: rig.scenes.map((one) => ({ ...one, folderId: 'sunday', fadeCurve: 'ease-in', paletteIds: ['warm'] })),
  palettes: [{ id: 'warm', name: 'Warm', look: { [light]: { intensity: 0.5 } } }],
  midiBindings: [
    {
      ...{ id: 'pad', deviceId: '', deviceName: '', channel: 0, type: 'note', number: 36, min: 0, max: 1 },
      ...{ action: { kind: 'scene', target: look?.id }, debounceMs: 50 },
    },
  ],
  timeline: [{ id: 'marker', time: 4, sceneId: look?.id ?? '', name: 'Lights up' }],
};

const rehearsal: SmartRehearsal = {
  ...{ version: 1, name: 'House lights' },
  fixtures: [
    {
      ...{ id: 'lamp', name: 'Lamp', group: 'House' },
      capabilities: { color: true, temperature: { minKelvin: 2200, maxKelvin: 6500 } },
    },
  ],
  looks: [
    {
      ...{ id: 'evening', name: 'Evening' },
      states: { lamp: { on: true, brightness: 0.5, color: { red: 1, green: 0.5, blue: 0 } } },
    },
  ],
};

const hall = buildVenuePreset('2+1', 'hall', 'Hall', 'output-projection', 'output-aux');
const venues: VenueLayoutCollection = {
  ...{ version: 1, activeId: 'hall' },
  venues: [{ ...hall, screens: hall.screens.map((screen) => ({ ...screen, stageWidgets: defaultStageWidgets })) }],
};

const keyBinding: KeyBinding = { id: 'key', command: 'take', key: 'Control+Alt+T', label: 'TAKE' };
const midiBinding: WorkspaceMidiBinding = {
  ...{ id: 'midi', command: 'take', device: 'pads', channel: 1, input: 'Pads', label: 'TAKE' },
  ...{ trigger: '144:36', mode: 'absolute' },
};
const parameterBinding: ParameterMidiBinding = {
  ...{ id: 'main-fader', device: 'faders', channel: 1, type: 'cc', number: 7 },
};

const worksheet = newFixtureWorksheet('Spot', 4);

/** A console's store with something of every kind in it, from which the records of a release are taken. */
export function everyRecord(email: string): Readonly<Record<string, unknown>> {
  const template: WorkspaceTemplate = {
    ...{ id: 'template', kind: 'template', name: 'Sunday template', accountEmail: email, savedAt: '2026-01-04' },
    data: { libraryItems: [song], textFormat: defaultProgramState.textFormat },
  };
  const entry = { detail: '', publishedAt: '2026-01-04', publisher: email };
  const published: readonly PublishedContentEntry[] = [
    { ...entry, id: 'item', kind: 'library', title: 'Every song', item: song },
    { ...entry, id: 'template', kind: 'template', title: 'Sunday template', template },
    { ...entry, id: 'layer', kind: 'element', title: 'Every layer', layer: layers[0] },
  ];
  const data = {
    ...{ compositeLayers: layers, compositionName: 'Every layer', timelineLength: 20, compositionPlaying: false },
    ...{ previewMasterEffects: masterEffects, liveCue: cue },
    ...{ liveLayerDraftLayers: layers.slice(0, 1), selectedCueId: cue.id },
  };
  return {
    ...readySunday(email),
    [autoResumeKey({ email })]: {
      ...{
        id: 'auto-resume',
        kind: 'progress',
        name: 'Every record',
        accountEmail: email,
        savedAt: '2026-01-04',
        data,
      },
    },
    [PLAYLIST_KEY]: playlists,
    [CHANNELS_KEY]: [
      ...fixedOutputChannels,
      { id: 'output-aux-4', label: 'Foyer', feed: 'program', content: { ...defaultProgramState, cue, masterEffects } },
    ],
    'corvellan-program-display-v1': 'display-2-1600-0-1280-720',
    'corvellan-halvane-library': [song],
    'corvellan-halvane-content-packs': ['hymns'],
    'corvellan-halvane-bible-translations': [{ id: 'own', name: 'Our own', language: 'English', imported: true }],
    'corvellan-halvane-plugin-imports': [{ id: 'pack', name: 'Songs', detail: 'songs.json', kind: 'Song Pack' }],
    'corvellan-halvane-live-background': { ...defaultLiveBackground, removal, colorGrade },
    [`corvellan-halvane-song-draft:${email}`]: {
      editingSongId: song.id,
      songDraft: {
        ...{ title: song.name, detail: '', sectionLabel: 'Verse', sectionText: '' },
        sections: [{ id: 'verse', label: 'Verse', content: 'Half a line' }],
      },
    },
    [`corvellan-halvane-new-library-item:${email}`]: { name: 'Picnic', detail: '', content: '', type: 'announcement' },
    'corvellan-halvane-project-in-file': {
      ...{ id: 'project-1', owner: email, createdAt: '2026-01-04' },
      place: { token: 'place', fileName: 'Easter.corvellan-project' },
    },
    [`corvellan-halvane-chosen-template:${email}`]: template.id,
    'corvellan-camera-looks-v1': { camera: { removal, colorGrade } },
    'corvellan-halvane-published-content': published,
    'corvellan-halvane-product-templates': [template],
    'corvellan-halvane-midi-bindings': [midiBinding],
    'corvellan-halvane-key-bindings': [keyBinding],
    [`corvellan-parameter-midi-v1:${email}`]: [parameterBinding],
    'corvellan-halvane-audio-scenes': [scene],
    [keyOf(ROUTING_KEY)(email)]: { version: 1, ...keptRouting(routing) },
    [keyOf('corvellan-vst3-v1')(email)]: { [first]: [plugin] },
    [keyOf('corvellan-builtin-v1')(email)]: {
      chains: { [first]: effects.slice(0, 12), [second]: effects.slice(12, 24), [third]: effects.slice(24) },
      eqBypass: { [first]: true },
    },
    [keyOf('corvellan-stream-stereo-inserts-v1')(email)]: { effects: effects.slice(0, 1), plugins: [plugin] },
    [keyOf('corvellan-song-v1')(email)]: JSON.stringify(arrangement),
    [`corvellan-halvane-streaming-destinations:${email}`]: defaultStreamDestinations.map((destination, place) => ({
      ...destination,
      streamKey: place === 0 ? 'sunday-4f2a' : '',
    })),
    [`corvellan-stream-keys-v1:${email}`]: [
      { destinationId: 'old', ingestUrl: 'rtmp://127.0.0.1/live', streamKey: 'key' },
    ],
    'corvellan-halvane-streaming-settings': {
      ...defaultStreamingSettings,
      ...{ cameraLut: lut, cameraGrade: colorGrade, cameraRemoval: removal },
    },
    [`corvellan-stream-audio-processing:${email}`]: { ...defaultStreamAudioSettings, delayMs: 120 },
    [consoleStorageKey(email)]: JSON.stringify(show),
    [keyOf('corvellan-smart-light-v1')(email)]: JSON.stringify(rehearsal),
    [`corvellan.screen-venues.v1.${encodeURIComponent(email)}`]: JSON.stringify(venues),
    [worksheetDraftKey(email)]: JSON.stringify(worksheet),
    [worksheetTemplatesKey(email)]: JSON.stringify({ version: 1, templates: [{ id: 'spot', worksheet }] }),
    [fixtureTemplatesKey(email)]: JSON.stringify({
      version: 1,
      templates: [
        {
          ...{ id: 'dimmer', name: 'Dimmer', profile: newLightingShow().profiles[0] },
          fixture: { name: 'Dimmer', x: 0.5, y: 0.5 },
        },
      ],
    }),
  };
}
