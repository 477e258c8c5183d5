import { expect, test } from 'vitest';
import { starterPsalm } from '../../queue/model/starter.ts';
import { LAYER_BACKGROUND_ID } from '../model/derived.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { layerKindDefaults } from '../model/layer-defaults.ts';
import { defaultProgramState, type ProgramState } from '../model/program-state.ts';
import { type PictureMoment, pictureOf } from './picture.ts';

const layer = (kind: CompositeLayer['kind'], part: Partial<CompositeLayer> = {}): CompositeLayer => ({
  ...layerKindDefaults[kind],
  id: kind,
  kind,
  enabled: true,
  ...part,
});
const layers = [
  layer('background', { id: LAYER_BACKGROUND_ID }),
  layer('video-feed'),
  layer('animated-title', { start: 3, duration: 2 }),
  layer('element', { enabled: false }),
];
const program: ProgramState = {
  ...defaultProgramState,
  programBackground: layer('background'),
  cue: {
    ...starterPsalm,
    composition: {
      name: '',
      layers,
      duration: 30,
      loop: true,
      transport: { playing: true, position: 0, startedAt: 0 },
    },
  },
};
const shown = (state: ProgramState, moment: Partial<PictureMoment> = {}): readonly string[] =>
  pictureOf(state, { now: 4000, shownSince: 0, ...moment }).flatMap((part) => (part.kind === 'layer' ? part.id : []));

test.each<[string, Partial<ProgramState>, Partial<PictureMoment>, readonly string[]]>([
  ['each layer in its time', {}, {}, [LAYER_BACKGROUND_ID, 'video-feed', 'animated-title']],
  ['one up to its last moment', {}, { now: 5000 }, [LAYER_BACKGROUND_ID, 'video-feed', 'animated-title']],
  ['none after it', {}, { now: 5001 }, [LAYER_BACKGROUND_ID, 'video-feed']],
  [
    'it again when the composition comes round',
    {},
    { now: 33_000 },
    [LAYER_BACKGROUND_ID, 'video-feed', 'animated-title'],
  ],
  ['no graphics while they are cleared', { graphicsCleared: true }, {}, [LAYER_BACKGROUND_ID, 'video-feed']],
  ['none on a clean feed', { streamClean: true }, {}, [LAYER_BACKGROUND_ID, 'video-feed']],
  ['no program background on a stage feed', { programBackground: null }, {}, ['video-feed', 'animated-title']],
  ['nothing in the dark', { blackout: true }, {}, []],
  [
    'all but hidden ones where they are edited',
    {},
    { now: 9000, editing: {} },
    [LAYER_BACKGROUND_ID, 'video-feed', 'animated-title'],
  ],
])('the audience sees %s', (_, state, moment, ids) => expect(shown({ ...program, ...state }, moment)).toEqual(ids));

test('a layer that waits for its time is dimmed where it is edited, and known for one', () => {
  const titleAt = (now: number) => pictureOf(program, { now, shownSince: 0, editing: {} }).at(-1);
  expect(titleAt(9000)).toMatchObject({ isAway: true, parts: [{ opacity: expect.closeTo(0.22) }] });
  expect(titleAt(4000)).not.toHaveProperty('isAway');
});

test('a moving background under the words of a song never begins anew', () => {
  const params = { speed: 1, brightness: 1, glow: 1, saturation: 1 } as CompositeLayer['proceduralParams'];
  const song = { ...defaultProgramState, programBackground: layer('background', { proceduralParams: params }) };
  const source = (now: number) => {
    const part = pictureOf(song, { now, shownSince: now }).find(({ kind }) => kind === 'layer');
    const content = part?.kind === 'layer' ? part.parts[0]?.content : undefined;
    return content?.kind === 'live' ? content.source : undefined;
  };
  expect(source(1000)).toMatchObject({ type: 'shader', since: 0, still: null });
  expect(source(90_000)).toEqual(source(1000));
});

/** The topmost of some layers, four seconds after they began. */
function topOf(layers: readonly CompositeLayer[], moment: Partial<PictureMoment> = {}, duration = 30) {
  const cue = { ...starterPsalm, composition: { name: '', layers, duration, loop: false } };
  return pictureOf({ ...program, cue }, { now: 4000, shownSince: 0, ...moment }).findLast(
    (part) => part.kind === 'layer',
  );
}

test('a composition without a length lasts half a minute', () => {
  const last = layer('element', { start: 29, duration: 1 });
  expect(topOf([last], { now: 28_000 }, 0)).toBeUndefined();
  expect(topOf([last], { now: 45_000 }, 0)).toBeDefined();
});

test.each<[string, readonly CompositeLayer[], Partial<CompositeLayer>, number | undefined]>([
  ['blurs a camera', [layer('video-feed')], { effect: 'glass' }, 8],
  ['does so more in a layout of glass', [layer('video-feed')], { titleLayout: 'Elegant Wedding' }, 14],
  ['waits for the time of its effect', [layer('video-feed')], { effect: 'glass', effectStart: 5 }, undefined],
  ['costs nothing over the dark', [], { effect: 'glass' }, undefined],
  ['nor over soft colours', [layer('background')], { effect: 'glass' }, undefined],
])('glass %s', (_, behind, change, radius) =>
  expect(topOf([...behind, layer('animated-title', change)])?.glass?.radius).toBe(radius),
);

test('the outline of a title ends with its effect', () => {
  const title = layer('animated-title', { effect: 'outline', effectDuration: 2 });
  const picture = (now: number) => topOf([title], { now })?.parts.find(({ key }) => key === 'picture')?.content;
  expect(picture(1000)).toMatchObject({ look: { outlined: true } });
  expect(picture(3000)).toMatchObject({ look: { outlined: false } });
});

test('a shared screen of an older production is shown whole, and a camera fills its place', () => {
  const fitOf = (deviceId: string) => topOf([layer('video-feed', { deviceId })])?.parts[0]?.content;
  expect(fitOf('screen')).toMatchObject({ fit: 'contain' });
  expect(fitOf('pulpit')).toMatchObject({ fit: 'cover' });
});

test('a video that waits for its time stands still where it is edited', () => {
  const film = layer('video', { start: 10, importedSource: 'blob:film', importedMediaType: 'video' });
  expect(topOf([film], { editing: {} })?.parts[0]?.content).toMatchObject({ source: { playing: false, position: 0 } });
});
