// From what the helpers list to the devices that a page sees.
import { createHash } from 'node:crypto';
import { isNumber, isText, isTextLike } from '../../shared/check.ts';
import type { AsioCapabilities, NativeInputDevice } from '../../shared/native-capture.ts';
import { asRecord, isRecord, type Loose } from '../../shared/record.ts';
import { refuseUnless } from '../../shared/refusal.ts';
import { isCaptureFormat, isChannelCount } from './capture-stream.ts';

const MOST_DRIVERS = 512;

/** With the helper's arguments that capture it. */
export type WindowsInput = { readonly device: NativeInputDevice; readonly args: readonly string[] };
export type AsioDriver = { readonly deviceId: string; readonly classId: string; readonly name: string };

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
/**
 * The first 32 hex digits of the hash. The same text gives the same id, so a device chosen from
 * one listing is found again in the next.
 */
const digest = (text: string): string => createHash('sha256').update(text).digest('hex').slice(0, 32);

const isFloat = ({ sampleType }: Loose) => Number(sampleType === 'float');
/**
 * Sorts float before integer, then the wider container first. For int against float the difference
 * is 1 - 0 = 1, which moves the float ahead.
 */
const finestFirst = (one: Loose, other: Loose) =>
  isFloat(other) - isFloat(one) || Number(other.containerBits) - Number(one.containerBits);

/** One for each way in which an endpoint can be opened. */
export function windowsInputsOf(listing: unknown): readonly WindowsInput[] {
  return listOf(asRecord(listing).inputs).flatMap((endpoint) => {
    const { id, name, sharedMixFormat, exclusiveExactFormats } = asRecord(endpoint);
    // A malformed endpoint yields nothing instead of failing the whole listing.
    if (!isText(id) || !isRecord(sharedMixFormat)) return [];
    const exclusive = listOf(exclusiveExactFormats).map(asRecord).sort(finestFirst);
    const formats: readonly Loose[] = [
      { ...sharedMixFormat, mode: 'shared' },
      ...exclusive.map((format) => ({ ...format, mode: 'exclusive' })),
    ];
    const byLabel = new Map<string, WindowsInput>();
    for (const format of formats) {
      const { mode, channels, sampleRate, containerBits, validBits, channelMask, sampleType } = format;
      const label = `${name} · Windows ${mode} · ${channels} ch / ${Number(sampleRate) / 1000} kHz`;
      // Formats that differ only in sample type or bits share a label. The first is kept, and the
      // sort has made that the finest: of int and float at 2 ch / 44.1 kHz, float stays.
      if (!isCaptureFormat(format) || byLabel.has(label)) continue;
      // These are passed by position, so their order matters, as in `2 44100 32 32 3 float 0`. The
      // shared mode passes only the endpoint and the mode.
      const exact = [channels, sampleRate, containerBits, validBits, channelMask, sampleType, 0];
      // The whole format with its mode goes into the id, so two ways to open one endpoint differ.
      const deviceId = `wasapi:${digest(id + JSON.stringify(format))}`;
      const inputChannels = Number(channels);
      byLabel.set(label, {
        device: { deviceId, label, inputChannels, outputChannels: 2, groupId: 'windows-audio', connected: true },
        args: ['--capture', id, mode, ...(mode === 'exclusive' ? exact : [])].map(String),
      });
    }
    return [...byLabel.values()];
  });
}

/**
 * Only a braced id of 36 hex digits and hyphens passes, which later becomes an argument of the
 * helper. The limit of 512 is applied before that check, so malformed entries count towards it.
 */
export const asioDriversOf = (listing: unknown): readonly AsioDriver[] =>
  listOf(asRecord(listing).drivers)
    .slice(0, MOST_DRIVERS)
    .map(asRecord)
    .flatMap(({ id, name }) =>
      isTextLike(/^\{[0-9a-f-]{36}\}$/i)(id) && isText(name)
        ? [{ deviceId: `asio:${digest(id)}`, classId: id, name: name.slice(0, 160) }]
        : [],
    );

/** A driver tells its channels only when it is opened. */
export const asioDevice = ({ deviceId, name }: AsioDriver, inputChannels = 0): NativeInputDevice => ({
  deviceId,
  label: `${name} · ASIO · ${inputChannels > 0 ? `${inputChannels} ch` : 'check channels'}`,
  inputChannels,
  outputChannels: 0,
  groupId: 'asio',
  connected: true,
});

/**
 * Channels, rate and a buffer record are required. Rates that aren't numbers are left out, but a
 * name that isn't text becomes empty, so that each name keeps its index.
 */
export function asioCapabilitiesOf(answer: unknown): AsioCapabilities {
  const { channels, sampleRate, buffer, sampleRates, channelNames } = asRecord(answer);
  refuseUnless(
    isChannelCount(channels) && isNumber(sampleRate) && isRecord(buffer),
    'Invalid ASIO driver capabilities',
  );
  return {
    channels,
    sampleRate,
    buffer: {
      minimum: Number(buffer.minimum),
      maximum: Number(buffer.maximum),
      preferred: Number(buffer.preferred),
      granularity: Number(buffer.granularity),
    },
    sampleRates: listOf(sampleRates).filter(isNumber),
    channelNames: listOf(channelNames).map((name) => (isText(name) ? name : '')),
  };
}
