import { defaultConsoleWorkspace } from '../../../shared/lighting/console-workspace.ts';
import { newLightingShow } from '../../../shared/lighting/show.ts';

/** The console's part of a snapshot while nothing was patched or played. */
export const emptyLighting = () => ({
  data: { show: newLightingShow(), workspace: defaultConsoleWorkspace() },
  enabled: false,
  outputWanted: false,
  setupDraft: {},
});

/** The forms of the playback panel, as they start. */
export const emptyLightingPlayback = () => ({
  listId: '',
  newName: 'Cue list',
  sceneId: '',
  effectName: 'Dimmer wave',
  effectAttr: 'intensity',
  waveform: 'sine',
  bpm: 60,
  paletteName: 'Color palette',
  device: '',
  requestSysex: false,
  mtcPreview: false,
  mtcOffset: 0,
  ltcRate: 1,
  ltcRange: null,
  ltcPreview: false,
  ltcOffset: 0,
  actionValue: 'master',
  channel: 1,
  messageType: 'cc',
  number: 1,
  timelineOn: false,
  timelineScene: '',
  timelineTime: 0,
});

export const newProjectLighting = (section: object) => ({ ...section, ...emptyLighting() });

/** The forms keep what was typed; whatever belonged to the old show is gone. */
export const newProjectPlayback = (section: ReturnType<typeof emptyLightingPlayback>) => ({
  ...section,
  listId: '',
  sceneId: '',
  timelineScene: '',
  timelineOn: false,
  timelineTime: 0,
});
