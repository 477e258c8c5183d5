/*
 * Turns loosely typed requests into the objects that are passed to a worker process, or refuses
 * them. Sound blocks and actions on one plug-in have separate checks. Both build a new object with
 * named fields, so anything else in the request is dropped.
 */
import { isFlag, isListOf, isNumber, isOptional, isRecordOf, isWholeWithin, isWithin } from '../../shared/check.ts';
import type { Loose } from '../../shared/record.ts';
import { refuseUnless } from '../../shared/refusal.ts';
import { EFFECT_BLOCK, editorGeometryFields, INSTRUMENT_BLOCK, MOST_BLOCK_EVENTS } from '../../shared/vst3-request.ts';

const isShare = isWithin(0, 1);

/** A block as the helper takes it. `playsInstrument`: the chain begins with one. */
export function checkedBlock(request: Loose, playsInstrument: boolean) {
  const { events = [], tempo = 120, beat = 0 } = request;
  const instrument = request.instrument === true;
  // Bounds the event offsets as well as the length of `pcm`, which holds two samples for each
  // frame.
  const frames = instrument ? INSTRUMENT_BLOCK : EFFECT_BLOCK;
  const isEvent = isRecordOf({
    type: isWholeWithin(0, 3),
    channel: isWholeWithin(0, 15),
    offset: isWholeWithin(0, frames - 1),
    number: isWholeWithin(0, 127),
    value: isShare,
  });
  const isInTime = isWithin(20, 300)(tempo) && isNumber(beat) && beat >= 0 && isOptional(isFlag)(request.playing);
  refuseUnless(
    isListOf(isEvent)(events) && events.length <= MOST_BLOCK_EVENTS && isInTime,
    'Invalid instrument MIDI block',
  );
  // Only this direction is refused: a chain that begins with an instrument may still be given an
  // effect block.
  refuseUnless(playsInstrument || !instrument, 'Instrument block requires an instrument chain');
  const pcm = request.pcm instanceof Float32Array ? Array.from(request.pcm) : request.pcm;
  refuseUnless(isListOf(isNumber)(pcm) && pcm.length === frames * 2, 'Invalid audio block');
  return { pcm, instrument, events, tempo, beat, playing: request.playing === true };
}

/** What goes with a request about one plug-in of a chain. */
export function checkedAction(request: Loose): object {
  const { op, index, parameter, value, parent, hide } = request;
  const isKnown =
    (op === 'parameter' && isWholeWithin(0, 2 ** 32 - 1)(parameter) && isShare(value)) ||
    (op === 'bypass' && isFlag(value)) ||
    ['parameters', 'editor', 'editor-dock'].includes(String(op));
  refuseUnless(isKnown && isWholeWithin(0, 7)(index), 'Invalid plugin action');
  if (op !== 'editor-dock') return { index, parameter, value };
  // Hiding needs neither a parent nor a place, so it returns before those are checked.
  if (hide === true) return { index, hide };
  // Stays text: twenty digits are more than a JavaScript number holds exactly.
  refuseUnless(typeof parent === 'string' && /^\d{1,20}$/.test(parent), 'Invalid editor parent');
  const geometry = editorGeometryFields.map((name) => [name, request[name]] as const);
  refuseUnless(
    geometry.every(([, pixels]) => isWithin(-100_000, 100_000)(pixels)),
    'Invalid editor geometry',
  );
  // The range above admits zero and negative numbers, which a viewport width must not be.
  refuseUnless(Number(request.viewportWidth) > 0, 'Invalid viewport');
  return { index, parent, ...Object.fromEntries(geometry) };
}
