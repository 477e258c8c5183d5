/*
 * Turns the written parameters of an operation, such as `id: string`, into values to call it with.
 * `argumentsFor` looks up a maker for each required parameter, and gives back a function that runs
 * those makers in order against the present account and state. Fixed makers pick from short lists
 * made once, while the others read the state at the moment of the call, so an id or a cue is one
 * that exists then. Every choice goes through the `pick` handed in; nothing here draws at random
 * by itself. The keys of `makers` must match the parameter text to the letter, or the operation
 * gets no arguments at all.
 */
import { asRecord } from '../../../shared/record.ts';
import { generatedElements } from '../../compositor/model/layer-makers.ts';
import { graphicElementPresets } from '../../library/model/graphic-elements.ts';
import { motionBackgroundPresets } from '../../library/model/motion-backgrounds.ts';
import { proceduralBackgroundPresets } from '../../library/model/procedural-backgrounds.ts';
import { titleTemplates } from '../../library/model/title-templates.ts';
import { DIRECT_CAMERA, FOLLOW_MAIN, INDEPENDENT } from '../../outputs/model/channels.ts';
import { defaultMasterEffects } from '../../program/model/effects.ts';
import { keyframeParameters } from '../../program/model/keyframe.ts';
import { layerKinds } from '../../program/model/layer-kinds.ts';
import { placeInSight } from '../../program/operations/edited-layer.ts';
import { sceneMacros } from '../../queue/model/layer-stack.ts';
import { activeCues } from '../../queue/model/playlists.ts';
import { sectionLabels } from '../../queue/model/section-header.ts';
import { singerRoles } from '../../queue/model/singer-role.ts';
import type { Account } from '../../shell/model/account.ts';
import { panelsIn } from '../../shell/model/panels.ts';
import { workspaceIds } from '../../shell/model/workspace.ts';
import type { State } from '../../state.ts';
import { streamPlatformKeys } from '../../streaming/model/destination.ts';
import { encoderPresets } from '../../streaming/model/encoder-presets.ts';
import type { Deed } from './operations.ts';
import type { Pick } from './operator.ts';

type Sight = { readonly account: Account; readonly state: State };
/**
 * The result is `unknown` because makers are found by a string, so the compiler cannot check a
 * value against the type its key names. Of the makers here only `listed`, and `idOf` through it,
 * looks at the deed, to learn its area.
 */
type Make = (sight: Sight, pick: Pick, deed: Deed) => unknown;
type Listed = { readonly id: string };

/**
 * A string is its own name and anything else is named by its JSON: `{ mute: true }` reads
 * `{"mute":true}`. Changing a value in a list below thus changes the name it is picked by.
 */
export const said = (value: unknown): string => (typeof value === 'string' ? value : JSON.stringify(value));
/**
 * The values are made once, when the module loads, and the same objects are handed out at every
 * pick.
 */
const oneOf =
  (...values: readonly unknown[]): Make =>
  (_, pick) =>
    pick(values, said);
/** Two of a long list stand for all. */
const someOf = (values: readonly unknown[]): Make => oneOf(...values.slice(0, 2));

/**
 * The length is asked first because `every` is true of an empty list. Without it an empty list
 * could be chosen, and no entry could then be picked from it.
 */
const isListed = (value: unknown): value is readonly Listed[] =>
  Array.isArray(value) && value.length > 0 && value.every((one) => typeof asRecord(one).id === 'string');

/** The lists of an area whose entries have an id, with what an operator sees of them. */
function listsOf({ queue, compositor, program, workspace, ...others }: State, area: string) {
  // These four areas are taken out so that they can be described by hand below; the rest keep
  // their own fields as lists. `live` and `shell` are spelled out too, after the spread, so they
  // win over a field of the same name.
  const { playlists, layerStack } = queue;
  // Undefined when no active cue is selected. Then `live` has a `layer` that is no list, and the
  // filter at the end drops it.
  const inPreview = activeCues(queue).find(({ id }) => id === queue.selectedCueId);
  const lists: Readonly<Record<string, object>> = {
    ...others,
    queue: { cue: activeCues(queue), playlist: playlists, entry: layerStack },
    live: { layer: inPreview?.composition?.layers },
    compositor: { layer: compositor.layers },
    program: { layer: program.liveLayerDraftLayers },
    shell: { panel: panelsIn(workspace.active) },
  };
  // An area with no entry in the table falls back to an empty object and so has no lists.
  return Object.entries(lists[area] ?? {}).filter((entry): entry is [string, readonly Listed[]] => isListed(entry[1]));
}

const listed: Make = ({ state }, pick, { area }) => {
  // Two choices in a row: first which list, named by its key, such as `cue` or `playlist` in
  // `queue`, then which entry of it. An operation on `queue` can therefore be given the id of a
  // playlist where it expects a cue.
  const [, entries] = pick(listsOf(state, area), ([list]) => list);
  return pick(entries);
};
/**
 * Names a thing by its place, counted from one, and not by its id: the first cue is `cue 1`
 * whatever id it was given.
 */
const nth = (name: string) => (_: unknown, place: number) => `${name} ${place + 1}`;
const idOf: Make = (...given) => asRecord(listed(...given)).id;
const cue: Make = ({ state }, pick) => pick(activeCues(state.queue), nth('cue'));
const strip = oneOf({ mute: true }, { mute: false }, { fader: 0 }, { fader: 0.6 }, { pan: -1 });
const words = oneOf('Hosanna', '');
const layerFields = oneOf({ opacity: 40 }, { content: 'Welcome' }, { enabled: false }, { enabled: true }, { x: 10 });

/**
 * `VideoDevice` may be either camera, but the list of devices holds the first alone, so a pick of
 * the second is a camera outside that list.
 */
const [camera, otherCamera] = [1, 2].map((nth) => ({ deviceId: `camera-${nth}`, label: `Camera ${nth}` }));

/**
 * How to make what an operation takes: by its name and type, or by its type alone. What is left out here is left to the
 * program itself: no operator gives it.
 */
const makers: Readonly<Record<string, Make>> = {
  Account: ({ account }) => account,
  'id: string': idOf,
  'layerId: string': idOf,
  'targetId: string': idOf,
  'channelId: string': idOf,
  'cueId: string': idOf,
  'keyframeId: string': ({ state }, pick) =>
    pick(
      state.compositor.layers.flatMap(({ keyframes = [] }) => keyframes).map(({ id }) => id),
      nth('keyframe'),
    ),
  'guestId: string': ({ state }, pick) => pick(state.streaming.guests).id,
  'folder: string': words,
  'category: string': oneOf('Worship', 'Guests'),
  'count: number': oneOf(1),
  'reason: string': oneOf('The platform does not answer'),
  'ids: readonly string[]': (...given) => [...new Set([idOf(...given), idOf(...given)])],
  'message: string': oneOf('Done'),
  'tab: string': oneOf('Workspace'),
  'name: string': words,
  'text: string': words,
  'index: number': oneOf(0, 1),
  'step: number': oneOf(-1, 1),
  'time: number': oneOf(0, 3),
  'start: number': oneOf(0, 3),
  'length: number': oneOf(5, 60),
  'line: number': oneOf(0, 2),
  'lines: number': oneOf(1, 2, 4),
  'seconds: number': oneOf(10, 90),
  'occurrence: number': oneOf(1, 2),
  'typed: number': oneOf(3000, 6000),
  'choice: string': ({ state }, pick) =>
    pick([DIRECT_CAMERA, FOLLOW_MAIN, INDEPENDENT, ...activeCues(state.queue).map(({ id }) => id)], (choice, place) =>
      place < 3 ? choice : `cue ${place - 2}`,
    ),
  boolean: oneOf(true, false),
  Cue: cue,
  'Partial<Cue>': oneOf({ title: 'Psalm' }, { content: 'One\nTwo\nThree' }),
  NewCue: oneOf({ title: 'Hymn', reference: '', content: 'A\nB\nC\nD\nE\nF', type: 'song' }),
  CueType: oneOf('song', 'bible', 'media', 'announcement'),
  SceneMacro: someOf(sceneMacros),
  SectionLabel: oneOf(...sectionLabels),
  'Partial<LayerStackEntry>': oneOf({ opacity: 40 }, { enabled: false }),
  // Only the first three items can be picked, and `nth` names them `item 1` to `item 3`.
  LibraryItem: ({ state }, pick) => pick(state.library.items.slice(0, 3), nth('item')),
  UserAsset: oneOf({
    key: 'film',
    name: 'film.mp4',
    url: '/film.mp4',
    contentType: 'video/mp4',
    size: 1000,
    uploadedAt: '2026-01-04T08:00:00.000Z',
  }),
  NewLibraryItem: oneOf({ name: 'Doxology', type: 'song', detail: '', content: 'Praise\nGod' }),
  'Partial<LibraryState>': oneOf({ newItem: { name: 'Doxology', type: 'song', detail: '', content: 'Praise' } }),
  'Partial<SongDraft>': oneOf({ title: 'Te Deum' }, { sectionText: 'We praise thee' }),
  'Partial<SectionText>': oneOf({ content: 'Amen' }),
  SingerRole: oneOf(...singerRoles),
  CompositeLayerKind: oneOf(...layerKinds),
  GeneratedElementId: oneOf(...Object.keys(generatedElements)),
  GraphicElementPreset: someOf(graphicElementPresets),
  MotionBackgroundPreset: someOf(motionBackgroundPresets),
  ProceduralBackgroundPreset: someOf(proceduralBackgroundPresets),
  TitleTemplate: someOf(titleTemplates),
  KeyframeParameter: oneOf(...keyframeParameters.slice(0, 2)),
  ClipSide: oneOf('start', 'end'),
  'Partial<CompositeLayer>': layerFields,
  // Worked out from the state with no pick, so it adds no choice to the deed.
  LayerPlace: ({ state }) => placeInSight(state),
  LiveMode: oneOf('playlist', 'layer'),
  MasterEffects: oneOf(defaultMasterEffects, { ...defaultMasterEffects, bypass: true }),
  VideoDevice: oneOf(camera, otherCamera),
  'readonly VideoDevice[]': oneOf([camera]),
  '...TextFormatChange': oneOf(['bold', true], ['bold', false], ['size', 80], ['align', 'left']),
  "Partial<Omit<AudioChannel, 'id' | keyof ChannelInput>>": oneOf(
    ...[{ mute: true }, { mute: false }, { fader: 0 }, { fader: 0.6 }, { solo: true }, { solo: false }],
  ),
  "Partial<Pick<AudioChannel, 'mute' | 'fader' | 'pan'>>": strip,
  'Partial<AudioMaster>': oneOf({ fader: 0.5 }, { fader: 1 }, { mute: true }, { mute: false }),
  TrackRole: oneOf('track', 'bus', 'send', 'group'),
  SelectionModifiers: oneOf({}, { shiftKey: true }, { ctrlKey: true }),
  Side: oneOf('before', 'after'),
  OutputChannel: ({ state }, pick) => pick(state.outputs.channels, nth('output')),
  ChannelSettings: oneOf({ feed: 'clean' }, { feed: 'program' }, { label: 'Foyer' }),
  'Partial<StreamingSettings>': oneOf({ fps: 60 }, { autoRecord: true }, { receiveLibraryFeed: false }),
  'Partial<StreamAudioSettings>': oneOf({ delayMs: 200 }, { delayMs: 0 }),
  EncoderPresetId: oneOf(...Object.keys(encoderPresets)),
  StreamPlatform: oneOf(...streamPlatformKeys),
  "Partial<Omit<StreamDestination, 'id'>>": oneOf({ streamKey: 'key-1', enabled: true }, { enabled: false }),
  WorkspaceId: oneOf(...workspaceIds),
};

/** `'start' | 'end'`, `1 | -1`: the type names all that there is. */
function literals(type: string): Make | undefined {
  const choices = type.split(' | ');
  // Every part must be a quoted word or a whole number. `string | 1` fails on its first part, and
  // the type is then left without a maker.
  if (!choices.every((choice) => /^('[^']*'|-?\d+)$/.test(choice))) return undefined;
  // `'start'` loses its quotes and `-1` becomes a number, so that the operation gets the value and
  // not its source text.
  return oneOf(...choices.map((choice) => (choice.startsWith("'") ? choice.slice(1, -1) : Number(choice))));
}

/**
 * The full text goes first, so `id: string` finds its own maker although `string` alone has none.
 * `title: string` finds nothing at any of the three steps. For `side: 'start' | 'end'` the last
 * step makes the choices from the type itself.
 */
const makerOf = (field: string): Make | undefined => {
  // Only a plain name with its colon is cut off. A field that begins with dots, such as
  // `...TextFormatChange`, does not match and is looked up whole.
  const type = field.replace(/^\w+: /, '');
  return makers[field] ?? makers[type] ?? literals(type);
};

const isOptional = (field: string): boolean => /^\w+\?: /.test(field);

/** What an operator would give to an operation; nothing, when no operator gives such a thing. */
export function argumentsFor(deed: Deed): ((sight: Sight, pick: Pick) => readonly unknown[]) | undefined {
  // Optional parameters are left out altogether, with no `undefined` in their place.
  const fields = deed.takes.filter((field) => !isOptional(field));
  const made = fields.map(makerOf);
  // One parameter without a maker rules out the whole operation. One that requires nothing passes,
  // and its function returns an empty list.
  if (!made.every((make) => make !== undefined)) return undefined;
  return (sight, pick) =>
    made.flatMap((make, place) => {
      const value = make(sight, pick, deed);
      // `flatMap` opens one level of list. A rest parameter is returned bare, so `['bold', true]`
      // becomes two arguments; any other value is wrapped first, so a list of ids arrives as one
      // argument.
      return fields[place]?.startsWith('...') && Array.isArray(value) ? value : [value];
    });
}
