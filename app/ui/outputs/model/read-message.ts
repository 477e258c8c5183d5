import { readAs, readEach } from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import { renewed } from '../../../shared/renewal.ts';
import { defaultMasterEffects, isMasterEffects } from '../../program/model/effects.ts';
import { isLayer } from '../../program/model/layer-check.ts';
import type { ProgramState } from '../../program/model/program-state.ts';
import { defaultTextFormat, isTextFormat } from '../../program/model/text-format.ts';
import { type Cue, isCue } from '../../queue/model/cue.ts';
import { isOutputChannel } from './channels.ts';
import type { OutputChannel } from './output-channel.ts';
import type { ProgramMessage } from './program-message.ts';

// A projector must not stand still because one part of a message is odd, or comes from another version of the
// program: it shows what can be read.

function readCue(value: unknown): Cue | undefined {
  const cue = renewed(isCue, value);
  if (isCue(cue)) return cue;
  const { composition, ...words } = asRecord(cue);
  const { layers, ...timing } = asRecord(composition);
  const readable = {
    ...words,
    composition: { ...timing, layers: Array.isArray(layers) ? layers.filter(isLayer) : [] },
  };
  return [readable, words].find(isCue);
}

function readProgramState(value: unknown): ProgramState | undefined {
  const { cue, masterEffects, streamClean, blackout, graphicsCleared, textFormat, programBackground } = asRecord(value);
  const readable = readCue(cue);
  return (
    readable && {
      cue: readable,
      masterEffects: readAs(isMasterEffects, masterEffects) ?? defaultMasterEffects,
      streamClean: streamClean === true,
      blackout: blackout === true,
      graphicsCleared: graphicsCleared === true,
      textFormat: readAs(isTextFormat, textFormat) ?? defaultTextFormat,
      programBackground: readAs(isLayer, programBackground) ?? null,
    }
  );
}

function readChannel(value: unknown): readonly OutputChannel[] {
  const { content, ...others } = asRecord(value);
  const readable = readProgramState(content);
  return readEach(isOutputChannel, [readable ? { ...others, content: readable } : others]);
}

/** A message or stored value from another window. Nothing when it holds no cue: the output then keeps its picture. */
export function readProgramMessage(value: unknown): ProgramMessage | undefined {
  const program = readProgramState(value);
  const { outputChannels, channelCues, stageDisplay } = asRecord(value);
  return (
    program && {
      ...program,
      stageDisplay: stageDisplay !== false,
      outputChannels: Array.isArray(outputChannels) ? outputChannels.flatMap(readChannel) : [],
      channelCues: Object.fromEntries(
        Object.entries(asRecord(channelCues)).flatMap(([id, value]) => {
          const cue = readCue(value);
          return cue ? [[id, cue] as const] : [];
        }),
      ),
    }
  );
}
