import type { Area } from '../shell/area.ts';
import { startAll } from '../shell/engine/start-all.ts';
import { answerAgents } from './engine/answer-agents.ts';
import { audioArea } from './engine/audio-area.ts';
import { phoneUploads } from './engine/phone-uploads.ts';
import { queuesArea } from './engine/queues-area.ts';
import { publishRemoteAreas } from './engine/registry.ts';
import { streamingArea } from './engine/streaming-area.ts';
import { acceptRemoteMedia } from './operations/accept-media.ts';

/** What phones and agents see of the production, and may do to it. */
export const remote: Area = {
  name: 'remote',
  remote: { queues: queuesArea, audio: audioArea, streaming: streamingArea },
  start: startAll(publishRemoteAreas, answerAgents, (shell, _, engines) =>
    engines.get(phoneUploads).setPhoneUploadHandler((upload, asset) => shell.run(acceptRemoteMedia, upload, asset)),
  ),
};
