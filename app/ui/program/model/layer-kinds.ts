import { type TimerState, timerOrDefault } from './timer.ts';

/** How far a box keeps from the picture's edges, in percent of it. */
type Inset = readonly [top: number, right: number, bottom: number, left: number];

/** What a kind of layers is, to the picture and to the forms. Whatever is absent doesn't apply to it. */
type LayerTraits = {
  /** What lists, the timeline and the pickers call it. */
  readonly label: string;
  /** Where a new layer stands. Absent: all over the picture, where it neither leans nor throws a shadow. */
  readonly box?: Inset;
  /** It stands in the box of its clock, which is of this sort until the operator sets it. */
  readonly clock?: 'countdown' | 'stopwatch';
  /** A title with layouts, shapes and templates, in the middle of the picture or on a strap at its foot. */
  readonly title?: 'card' | 'strap';
  /** The operator sets the size of its letters. */
  readonly sized?: true;
  /** Fills its box to the edges: an effect shines on it, and on all others from behind. */
  readonly picture?: 'still' | 'moving';
  /** May show a camera or a film: it can be trimmed, and stays on a clean feed. */
  readonly footage?: true;
};

/** As high as 28 % of the picture's width. */
const SQUARE = (28 * 16) / 9;

/** Every kind of layer, in the order in which layer mode offers them. The compiler names what else one more needs. */
const kinds = {
  'web-link': { label: 'Web Link', picture: 'moving' },
  quiz: { label: 'Q&A', clock: 'countdown' },
  scoreboard: { label: 'Scoreboard', clock: 'countdown' },
  countdown: { label: 'Countdown', clock: 'countdown' },
  timer: { label: 'Timer / Clock', clock: 'stopwatch' },
  'animated-title': { label: 'Animated Title', box: [34, 8, 34, 8], title: 'card', sized: true },
  background: { label: 'Background', picture: 'still', footage: true },
  element: { label: 'Element', box: [16, 16, 16, 16], sized: true },
  image: { label: 'Image', box: [12, 8, 88 - SQUARE, 64], picture: 'still' },
  'lower-third': { label: 'Lower Third', box: [68, 8, 10, 8], title: 'strap', sized: true },
  video: { label: 'Video', picture: 'moving', footage: true },
  'video-feed': { label: 'Video Feed', box: [9, 9, 9, 9], picture: 'moving', footage: true },
} as const satisfies Readonly<Record<string, LayerTraits>>;

export type CompositeLayerKind = keyof typeof kinds;

export const layerTraits: Readonly<Record<CompositeLayerKind, LayerTraits>> = kinds;

export const layerKinds = Object.keys(kinds) as readonly CompositeLayerKind[];

export const layerKindLabel = (kind: CompositeLayerKind): string => kinds[kind].label;

export type TitleKind = {
  [Kind in CompositeLayerKind]: (typeof kinds)[Kind] extends { readonly title: string } ? Kind : never;
}[CompositeLayerKind];

export const isTitleKind = (kind: CompositeLayerKind): kind is TitleKind => layerTraits[kind].title !== undefined;

type Clocked = { readonly kind: CompositeLayerKind; readonly timer?: TimerState };

export const hasClock = ({ kind }: Clocked): boolean => layerTraits[kind].clock !== undefined;

export const layerTimer = ({ kind, timer }: Clocked): TimerState =>
  timerOrDefault(timer, layerTraits[kind].clock !== 'stopwatch');
