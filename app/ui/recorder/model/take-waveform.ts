import { isWholeWithin } from '../../../shared/check.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import type { RecordingTrack, TakeManifest } from '../../../shared/take-manifest.ts';
import { appendPeak, extremesOf, LONGEST_BLOCK, samplesOf, type TakePeak } from '../../../shared/take-peaks.ts';

export type WaveformTrack = Pick<RecordingTrack, 'id' | 'name' | 'channels'> & { readonly peaks: TakePeak[] };

/** What is drawn of a take. While it is recorded, its peaks grow in place, just as the host's do. */
export class TakeWaveform {
  readonly name: string;
  readonly sampleRate: number;
  readonly tracks: readonly WaveformTrack[];
  frames = 0;

  constructor(name: string, sampleRate: number, tracks: readonly RecordingTrack[]) {
    this.name = name;
    this.sampleRate = sampleRate;
    this.tracks = tracks.map(({ id, name, channels }) => ({ id, name, channels, peaks: [] }));
  }

  static of({ name, sampleRate, frames, tracks }: TakeManifest): TakeWaveform {
    const waveform = new TakeWaveform(name, sampleRate, tracks);
    waveform.frames = frames;
    for (const [at, { peaks }] of tracks.entries()) waveform.tracks[at]?.peaks.push(...peaks);
    return waveform;
  }

  /** A block that is refused changes nothing. */
  append(frames: number, buffers: readonly (Float32Array | ArrayBuffer)[]): void {
    refuseUnless(
      isWholeWithin(1, LONGEST_BLOCK)(frames) && buffers.length === this.tracks.length,
      'Invalid waveform block',
    );
    const shares = this.tracks.map(({ channels, peaks }, at) => {
      const samples = samplesOf(buffers[at]);
      refuseUnless(samples?.length === frames * channels, 'Invalid waveform width');
      const extremes = extremesOf(samples);
      refuseUnless(extremes !== undefined, 'Invalid waveform sample');
      return { peaks, peak: { start: this.frames, end: this.frames + frames, ...extremes } };
    });
    for (const { peaks, peak } of shares) appendPeak(peaks, peak);
    this.frames += frames;
  }
}
