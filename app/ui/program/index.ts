import { isFlag, isListOf, isNumber, isOneOf } from '../../shared/check.ts';
import { isCue } from '../queue/model/cue.ts';
import type { Area } from '../shell/area.ts';
import { projectValue } from '../shell/project-data.ts';
import { isMasterEffects } from './model/effects.ts';
import { isLayer } from './model/layer-check.ts';
import { isTextFormat } from './model/text-format.ts';

/** What the audience sees. It comes back as it was, but the first TAKE after a start always goes through. */
export const program: Area = {
  name: 'program',
  project: [
    projectValue('program', 'liveTabMode', isOneOf(['playlist', 'layer'])),
    projectValue('program', 'liveCue', isCue),
    projectValue('program', 'liveSongLineOffset', isNumber),
    projectValue('program', 'previewMasterEffects', isMasterEffects),
    projectValue('program', 'programMasterEffects', isMasterEffects),
    projectValue('program', 'blackout', isFlag),
    projectValue('program', 'graphicsCleared', isFlag),
    projectValue('program', 'streamClean', isFlag),
    projectValue('program', 'textFormat', isTextFormat),
    projectValue('program', 'liveLayerDraftLayers', isListOf(isLayer)),
    projectValue('program', 'liveLayerDuration', isNumber),
    projectValue('program', 'liveLayerProgramLayers', isListOf(isLayer)),
    projectValue('program', 'liveLayerProgramDuration', isNumber),
  ],
};
