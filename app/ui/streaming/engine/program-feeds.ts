import type { Engine, EngineMaker } from '../../shell/engines.ts';
import { captureProgramStream, type ProgramCapture } from './picture/program-capture.ts';
import { streamAudio } from './stream-audio.ts';

/** Picture and sound for the encoder and for the recorder, a feed for each. */
export interface ProgramFeeds extends Engine {
  /**
   * For a hand that goes live or records: starts the chosen sound if it must. Fails with a sentence without it; nothing
   * where no picture can be captured.
   */
  streamProgramFeed(): Promise<ProgramCapture | undefined>;
}

export const programFeeds: EngineMaker<ProgramFeeds> = (shell, _, engines) => {
  let isClosed = false;
  return {
    async streamProgramFeed() {
      const [sound, { streamPixelSurface }] = await Promise.all([
        engines.get(streamAudio).ensureStreamAudio({ byHand: true }),
        import('./picture/stream-pixel-surface.ts'),
      ]);
      if (isClosed) return undefined;
      return captureProgramStream(engines.get(streamPixelSurface), shell.state.streaming.settings.fps, sound);
    },
    close() {
      isClosed = true;
    },
  };
};
