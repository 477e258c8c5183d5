import { isText } from '../../../shared/check.ts';
import { asRecord, isRecord } from '../../../shared/record.ts';
import { type Reader, readStoredList } from '../../shell/model/stored-reader.ts';
import { isStreamDestination, type StreamDestination } from './destination.ts';
import { type StreamPlatformTemplate, streamPlatform, streamPlatforms } from './platforms.ts';
import { defaultStreamingSettings } from './streaming-settings.ts';

function fromTemplate(template: StreamPlatformTemplate, id: string): StreamDestination {
  const { defaultBitrate, defaultLatency, backupUrl = '', ...shown } = template;
  return {
    ...shown,
    id,
    backupUrl,
    bitrate: defaultBitrate,
    enabled: false,
    connected: false,
    latency: defaultLatency,
    resolution: '1080p',
    scheduleMode: 'now',
    scheduledAt: '',
    streamKey: '',
  };
}

/** One for each platform, off, at a quality that a weak line carries. */
export const defaultStreamDestinations: readonly StreamDestination[] = streamPlatforms.map((template) => ({
  ...fromTemplate(template, `stream-${template.platform}`),
  bitrate: defaultStreamingSettings.videoBitrate,
  resolution: '720p',
}));

/** A stored record with whatever it lacks from its platform's template. `position`: in its list, from 0. */
export function normalizeStreamDestination(saved: unknown, position: number): StreamDestination {
  const { id, platform, ...own } = asRecord(saved) as Partial<StreamDestination>;
  const present = Object.fromEntries(Object.entries(own).filter(([, value]) => value !== undefined && value !== null));
  return { ...fromTemplate(streamPlatform(platform), isText(id) ? id : `stream-${position + 1}`), ...present };
}

const { read, isWhole } = readStoredList(isStreamDestination, defaultStreamDestinations);

function normalized(stored: unknown): unknown {
  if (!Array.isArray(stored)) return stored;
  const taken = new Set<string>();
  return stored.map((saved, position) => {
    if (!isRecord(saved)) return saved;
    const destination = normalizeStreamDestination(saved, position);
    const id = soundId(destination.id, taken);
    taken.add(id);
    return { ...destination, id };
  });
}

/** The encoder takes no blank in an id, nor one twice: a file that was written by hand would be refused on going live. */
function soundId(id: string, taken: ReadonlySet<string>): string {
  const sound = id.replace(/[^\w-]/g, '-').slice(0, 120) || 'stream';
  let free = sound;
  for (let count = 2; taken.has(free); count += 1) free = `${sound.slice(0, 110)}-${count}`;
  return free;
}

export const readDestinations: Reader<readonly StreamDestination[]> = {
  read: (stored) => read(normalized(stored)),
  isWhole: (stored) => isWhole(normalized(stored)),
};
