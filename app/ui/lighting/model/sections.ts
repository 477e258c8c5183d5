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

/** The forms keep what was typed; whatever belonged to the old show is gone. */
export const newProjectPlayback = (section: ReturnType<typeof emptyLightingPlayback>) => ({
  ...section,
  listId: '',
  sceneId: '',
  timelineScene: '',
  timelineOn: false,
  timelineTime: 0,
});
