// Reads the companion's status off the page's thread: a page that is busy for seconds must not pass for a dead one.
import { type Caller, pollCompanionStatus } from './requests.ts';

addEventListener(
  'message',
  ({ data }: MessageEvent<Caller>) => pollCompanionStatus(data, (news) => postMessage(news)),
  {
    once: true,
  },
);
