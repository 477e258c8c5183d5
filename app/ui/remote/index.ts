import type { Area } from '../shell/area.ts';
import { startAll } from '../shell/engine/start-all.ts';
import { answerAgents } from './engine/answer-agents.ts';
import { audioScope } from './engine/audio-scope.ts';
import { phoneUploads } from './engine/phone-uploads.ts';
import { queuesScope } from './engine/queues-scope.ts';
import { publishRemoteAreas } from './engine/registry.ts';
import { remoteHost } from './engine/remote-host.ts';
import { streamingScope } from './engine/streaming-scope.ts';
import { acceptRemoteMedia } from './operations/accept-media.ts';
import { TopBarTools } from './views/top-bar-tools.tsx';

/** What phones and agents see of the production, and may do to it. */
export const remote: Area = {
  name: 'remote',
  remote: { queues: queuesScope, audio: audioScope, streaming: streamingScope },
  slots: { 'top-bar-tools': TopBarTools },
  start: startAll(publishRemoteAreas, answerAgents, (shell, _, engines) => {
    engines.get(remoteHost);
    return engines
      .get(phoneUploads)
      .setPhoneUploadHandler((upload, asset) => shell.run(acceptRemoteMedia, upload, asset));
  }),
};
