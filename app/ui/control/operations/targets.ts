/*
 * Ties each command id to what it does and what a controller shows of it. targetOf looks in the
 * fixed table first and then asks stripTarget for a mixer strip, whose meaning depends on the
 * state. Buttons pass on to operations of the compositor, program and queue; faders pair a `read`
 * with a `set` over the same value, so that an encoder can add its clicks to what is there.
 * Nothing is stored here: each function works from the state it is given.
 */
import { playheadAt, selectedLayer, timelineExtent } from '../../compositor/model/timeline.ts';
import { seekPlayhead, togglePlayback } from '../../compositor/operations/playhead.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { type LayerPlace, layerIn, placeInSight, updateLayerIn } from '../../program/operations/edited-layer.ts';
import { toggleBlackout, toggleGraphicsCleared, toggleStreamClean } from '../../program/operations/overrides.ts';
import { takeSelected } from '../../program/operations/take.ts';
import { setTextFormat } from '../../program/operations/text-format.ts';
import { pageLyrics, pageProgram } from '../../queue/operations/lyrics.ts';
import { stepCue } from '../../queue/operations/select-cue.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import type { CommandId } from '../model/commands.ts';
import { bankStep, masterFader, stripTarget } from './audio-targets.ts';
import type { ButtonTarget, FaderTarget, Target } from './target.ts';

const cueStep = (direction: 1 | -1): ButtonTarget => ({
  kind: 'button',
  press: (state, moment) => stepCue(state, moment, direction),
  repeats: true,
});

/** The words on Program; while no song is there, those in Preview. */
const pageStep = (direction: 1 | -1): ButtonTarget => ({
  kind: 'button',
  // A song on Program is paged there even if another cue is selected; with anything else live, the
  // same button pages the selected cue.
  press: (state, moment) =>
    state.program.liveCue.type === 'song'
      ? pageProgram(state, moment, direction)
      : pageLyrics(state, moment, direction, 'selected'),
  repeats: true,
});

/**
 * Unlike pageStep, it stays with the selected cue while a song is live, so the operator can look
 * ahead without moving the audience's words.
 */
const previewPageStep = (direction: 1 | -1): ButtonTarget => ({
  kind: 'button',
  press: (state, moment) => pageLyrics(state, moment, direction, 'selected'),
  repeats: true,
});

/**
 * `midiSays` replaces the operation's sentence for a controller, while a key still reports the
 * operation's own. There is no `repeats`, because a held key would switch the picture back and
 * forth.
 */
const toggle = (press: Operation, what: string, isLit: (state: State) => boolean): ButtonTarget => ({
  kind: 'button',
  press,
  midiSays: `MIDI toggled ${what}`,
  isLit,
});

type LayerField = 'opacity' | 'scale' | 'rotate' | 'x' | 'y';

/** The copy of the selected layer that the operator sees; the Compositor's while that layer isn't in Preview. */
function layerAtHand(state: State): { readonly place: LayerPlace; readonly layer: CompositeLayer } {
  const place = placeInSight(state);
  // The selection is kept by the Compositor, so its id may name a layer that the place in sight
  // doesn't have. The fallback then gives both place and layer from the Compositor; mixing the two
  // would send an edit to a place without that layer.
  const layer = layerIn(state, place, state.compositor.selectedLayerId);
  return layer ? { place, layer } : { place: { in: 'compositor' }, layer: selectedLayer(state.compositor) };
}

const layerFader = (field: LayerField, what: string, least: number, most: number): FaderTarget => ({
  kind: 'fader',
  // A field that the layer doesn't have reads as 0, so 2 clicks up from there ask for 2.
  read: (state) => layerAtHand(state).layer[field] ?? 0,
  set(state, moment, value) {
    // Place and layer are worked out again from the state passed in. An encoder gives `read` and
    // `set` the same state, so the copy that was read is the copy that changes.
    const { place, layer } = layerAtHand(state);
    return updateLayerIn(state, moment, place, layer.id, { [field]: value });
  },
  // With no step, levels are whole numbers. Rotation has 360 degrees for 127 steps of a fader, so
  // 63 gives -1 and 64 gives 1; an encoder, at one degree a click, can stop at 0.
  range: () => [least, most],
  midiSays: `MIDI adjusted selected layer ${what}`,
});

/** What keys and controllers reach. The compiler holds it to the catalogue. */
export const targets: Readonly<Record<CommandId<'button'>, ButtonTarget> & Record<CommandId<'fader'>, FaderTarget>> = {
  'audio.bank-next': bankStep(1),
  'audio.bank-previous': bankStep(-1),
  'audio.master-fader': masterFader,
  'take-live': { kind: 'button', press: takeSelected },
  'next-cue': cueStep(1),
  'previous-cue': cueStep(-1),
  blackout: toggle(toggleBlackout, 'fade to black', ({ program }) => program.blackout),
  'clear-graphics': toggle(toggleGraphicsCleared, 'graphics clear', ({ program }) => program.graphicsCleared),
  'stream-clean': toggle(toggleStreamClean, 'clean stream', ({ program }) => program.streamClean),
  'next-lines': pageStep(1),
  'previous-lines': pageStep(-1),
  'next-preview-lines': previewPageStep(1),
  'previous-preview-lines': previewPageStep(-1),
  'composition-play': toggle(togglePlayback, 'composition playback', ({ compositor }) => compositor.playing),
  'text-size': {
    kind: 'fader',
    // 128 fader values share 61 sizes, so neighbours can give the same one: 126 comes to 89.5 and
    // rounds to 90, as 127 does.
    read: ({ program }) => program.textFormat.size,
    set: (state, moment, size) => setTextFormat(state, moment, 'size', size),
    range: () => [30, 90],
    midiSays: 'MIDI adjusted text size',
  },
  'timeline-position': {
    kind: 'fader',
    // The position is asked for at `now`, so a motor fader can follow a composition while it
    // plays.
    read: ({ compositor }, now) => playheadAt(compositor, now),
    set: seekPlayhead,
    // The top moves with the composition, which is why a range is a function of the state. With an
    // extent of 100, a fader at 64 seeks to about 50.39, unrounded because there is a step.
    range: ({ compositor }) => [0, timelineExtent(compositor)],
    step: 0.1,
    midiSays: 'MIDI scrubbed timeline',
  },
  'selected-layer-opacity': layerFader('opacity', 'opacity', 0, 100),
  'selected-layer-scale': { ...layerFader('scale', 'scale', 20, 240), reach: [1, 1000] },
  'selected-layer-rotate': layerFader('rotate', 'rotation', -180, 180),
  'selected-layer-x': layerFader('x', 'X position', -60, 60),
  'selected-layer-y': layerFader('y', 'Y position', -60, 60),
};

/**
 * A Map finds just the ids put into it. Indexing the object with a stored id such as 'constructor'
 * would find an inherited member instead of nothing.
 */
const byId = new Map<string, Target>(Object.entries(targets));

/** For an id from a stored binding, which may name anything: a channel that is gone, a slot beyond the last. */
export const targetOf = (state: State, id: string): Target | undefined => byId.get(id) ?? stripTarget(state, id);
