import { isNumber, isText } from '../../shared/check.ts';
import type { Area } from '../shell/area.ts';
import { keepSection } from '../shell/engine/kept-section.ts';
import { currentMoment } from '../shell/engine/moment.ts';
import { startAll } from '../shell/engine/start-all.ts';
import { readStoredList, readStoredObject } from '../shell/model/stored-reader.ts';
import { projectValue } from '../shell/project-data.ts';
import { storedField } from '../shell/stored.ts';
import { followState } from './engine/follow-state.ts';
import { mixerEngine } from './engine/mixer.ts';
import { isAudioChannel, usualChannels } from './model/channel.ts';
import { defaultAudioMaster, isAudioMaster } from './model/master.ts';
import { isAudioScene, isTakeActive, isViewMode } from './model/mixer-state.ts';
import { emptyAudioOutput, newProjectInserts, newProjectRouting, noInserts, noRouting } from './model/sections.ts';

const newId = () => currentMoment().newId();

/** The sound of the room and of the stream. */
export const mixer: Area = {
  name: 'mixer',
  undo: { workspace: 'audio', fields: { mixer: ['channels', 'master'] }, locked: (state) => isTakeActive(state.mixer) },
  stored: [
    storedField(
      'mixer',
      'channels',
      'corvellan-halvane-audio-channels',
      'computer',
      readStoredList(isAudioChannel, usualChannels),
    ),
    storedField(
      'mixer',
      'master',
      'corvellan-halvane-audio-master',
      'computer',
      readStoredObject(isAudioMaster, defaultAudioMaster),
    ),
    storedField('mixer', 'scenes', 'corvellan-halvane-audio-scenes', 'computer', readStoredList(isAudioScene, [])),
  ],
  settings: [
    projectValue('mixer', 'stereoDeviceId', isText, 'liveStereoCaptureDeviceId'),
    projectValue('mixer', 'inputDeviceId', isText, 'selectedAudioDeviceId'),
    projectValue('mixer', 'hardwareInputs', isNumber, 'audioHardwareInputCount'),
    projectValue('mixer', 'hardwareOutputs', isNumber, 'audioHardwareOutputCount'),
    projectValue('mixer', 'selectedChannelId', isText, 'selectedAudioChannelId'),
    projectValue('mixer', 'viewMode', isViewMode, 'audioViewMode'),
    projectValue('mixer', 'sceneName', isText, 'audioSceneName'),
    projectValue('mixer', 'midiBank', isNumber, 'audioMidiBank'),
    projectValue('mixer', 'midiWidth', isNumber, 'audioMidiWidth'),
  ],
  start: startAll(
    (shell, _, engines) => followState(shell, engines.get(mixerEngine)),
    keepSection({
      key: 'audio-output',
      phase: 1,
      empty: emptyAudioOutput,
      blank: (section) => ({ ...section, enabled: false }),
    }),
    keepSection({
      key: 'audio-builtin-inserts',
      phase: 1,
      optional: true,
      empty: noInserts,
      blank: () => newProjectInserts(newId),
    }),
    keepSection({
      key: 'audio-inserts-routing',
      phase: 1,
      optional: true,
      empty: noRouting,
      blank: () => newProjectRouting(newId),
    }),
  ),
};
