import { autoOutputKey, consoleStorageKey, keyOf } from '../../app/ui/lighting/model/storage-keys.ts';
import { defaultAudioMaster } from '../../app/ui/mixer/model/master.ts';
import { ROUTING_KEY } from '../../app/ui/mixer/model/stored-routing.ts';
import { defaultLiveBackground } from '../../app/ui/program/model/live-background.ts';
import { PLAYLIST_KEY } from '../../app/ui/queue/model/stored-playlists.ts';
import { autoResumeKey } from '../../app/ui/shell/engine/auto-resume.ts';
import { loops, openerOnTheTable, playlist } from './playlist.ts';
import { rig } from './rig.ts';
import { strips } from './strips.ts';

const { name, url } = loops.silk;
const silk = { key: 'silk', name, url, contentType: 'video/mp4', size: 0, uploadedAt: new Date(0).toISOString() };

/** What a church's console has stored by the time that its Sunday can begin. */
export const readySunday = (email: string) => ({
  [PLAYLIST_KEY]: [playlist],
  [autoResumeKey({ email })]: {
    ...{ id: 'ready-sunday', kind: 'project', name: 'Sunday Service', accountEmail: email },
    ...{ savedAt: new Date(0).toISOString(), data: openerOnTheTable },
  },
  'corvellan-halvane-live-background': { ...defaultLiveBackground, mode: 'user-video', asset: silk },
  'corvellan-halvane-audio-channels': strips.channels,
  'corvellan-halvane-audio-master': { ...defaultAudioMaster, monitorVolume: 0.8 },
  [keyOf(ROUTING_KEY)(email)]: strips.routing,
  [keyOf('corvellan-builtin-v1')(email)]: strips.inserts,
  [consoleStorageKey(email)]: JSON.stringify(rig),
  [autoOutputKey(email)]: 'on',
});
