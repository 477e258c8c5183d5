import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { StreamAudioProcessor } from './stream-audio-processor.ts';

/** The effects on the stream's stereo input. The master bus has its own, and passes these dry. */
export interface StreamStereoInsertRack extends Engine {
  attach(processor: StreamAudioProcessor, insertsOn: boolean): void;
}

/** No effect processors are installed: the dry way stays open. */
export const streamStereoRack: EngineMaker<StreamStereoInsertRack> = () => ({ attach: () => {}, close: () => {} });
