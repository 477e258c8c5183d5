import { withOpacity } from '../../../shared/hex-color.ts';
import { GUEST_MISSING, parseGuestDeviceId } from '../../streaming/model/guests.ts';
import { isColorGradeActive } from '../../video/model/color-grade.ts';
import { type Composition, type CompositionTransport, compositionLength, mediaPosition } from '../model/composition.ts';
import type { Filter } from '../model/filter.ts';
import type { KeyframeParameter } from '../model/keyframe.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { isLayerBlend, type LayerBlend } from '../model/layer-choices.ts';
import { layerTraits } from '../model/layer-kinds.ts';
import type { Size } from '../model/layer-media.ts';
import { applyKeyframes, changingAt } from '../model/layer-parameters.ts';
import { type Fade, fadeFilters, fadeOfWords, motionOf, steppedFade } from '../model/motion.ts';
import { isScreenCapture } from '../model/new-layer.ts';
import { soundLayer } from '../model/sound-layer.ts';
import { effectFilters, effectLight, effectParticles } from './effects.ts';
import { glassRadius, hasDetail } from './glass.ts';
import { type LayerMoment, layerColor, layerContent, layerTreatment, placeholderLook } from './layer-content.ts';
import { wordsOf } from './look-words.ts';
import type { Lean } from './matrix.ts';
import { liesFlat, type Placed, placeLayer } from './placement.ts';
import type { LayerPart, Live, LiveSource, Painted, SceneLayer } from './scene-layer.ts';

/** What the operator does to a composition on a stage where layers can be moved. */
export type Editing = {
  /** Stands still, so that it can be taken hold of. */
  readonly selectedLayerId?: string;
  /** A layer that is being dragged, and the time at which the drag began: it doesn't run away from the pointer. */
  readonly pinned?: { readonly layerId: string; readonly time: number };
};

export type CompositionMoment = {
  readonly now: number;
  /** When this picture began to show, for a composition that tells no time of its own. */
  readonly shownSince: number;
  /** Only backgrounds and videos are left: graphics are cleared, or the feed is clean. */
  readonly clean: boolean;
  /** On a stage for editing, layers outside their time stay in sight, dimmed. */
  readonly editing?: Editing;
};

/** The transport of a composition; one without its own runs from when it began to show. */
function runningTransport({ transport }: Composition, shownSince: number): CompositionTransport {
  return transport ?? { playing: true, position: 0, startedAt: shownSince };
}

/** Seconds. */
export function compositionTime(composition: Composition, now: number, shownSince: number): number {
  const transport = runningTransport(composition, shownSince);
  return mediaPosition(transport, now, compositionLength(composition), composition.loop);
}

export function compositionScene(composition: Composition, moment: CompositionMoment): readonly SceneLayer[] {
  const { now, clean, editing } = moment;
  const transport = runningTransport(composition, moment.shownSince);
  const time = compositionTime(composition, now, moment.shownSince);
  const at: LayerMoment = {
    now,
    time,
    playing: transport.playing,
    repeats: composition.loop,
    since: transport.startedAt - transport.position * 1000,
    camera: composition.activeDeviceId ?? '',
    isEdited: editing !== undefined,
  };
  const scene: SceneLayer[] = [];
  for (const [index, layer] of composition.layers.entries()) {
    if (!layer.enabled || (clean && !layerTraits[layer.kind].footage)) continue;
    const pinned = editing?.pinned?.layerId === layer.id ? editing.pinned.time : time;
    const shown = soundLayer(applyKeyframes(layer, pinned));
    const active = shown.start <= time && time <= shown.start + shown.duration;
    if (!active && !editing) continue;
    // Painters tell layers apart by their ids, which a file may repeat.
    const id = scene.some((other) => other.id === layer.id) ? `${layer.id} ${index}` : layer.id;
    const placed = sceneLayer(
      { ...shown, id, effect: effectAt(shown, time) },
      index,
      active ? at : { ...at, playing: false },
      {
        behind: scene,
        isHeld: editing?.selectedLayerId === layer.id,
        isAway: !active,
        changing: changingAt(layer, pinned),
      },
    );
    scene.push(scene.length === 0 ? onTheDark(placed, layer) : placed);
  }
  return scene;
}

/**
 * The lowest layer has only the dark behind it. A background that is painted with it already needs no blending, which
 * over the whole picture is the dearest thing there is; unless its strength changes, and it would be painted again and
 * again.
 */
function onTheDark(placed: SceneLayer, { keyframes = [] }: CompositeLayer): SceneLayer {
  const [part] = placed.parts;
  if (part?.content.kind !== 'painted' || part.content.look.kind !== 'ground' || part.content.fade) return placed;
  // A grade would change the dark too.
  if (part.content.grade || keyframes.some(({ parameter }) => parameter === 'opacity')) return placed;
  const content = { ...part.content, look: { ...part.content.look, strength: part.opacity } };
  return { ...placed, parts: [{ ...part, content, opacity: 1 }, ...placed.parts.slice(1)] };
}

type Changing = readonly KeyframeParameter[];

type Standing = {
  readonly behind: readonly SceneLayer[];
  /** The operator has it in hand: it doesn't move. */
  readonly isHeld: boolean;
  readonly isAway: boolean;
  readonly changing: Changing;
};

/** The layer comes with the effect that shows now. */
function sceneLayer(
  layer: CompositeLayer,
  index: number,
  at: LayerMoment,
  { behind, isHeld, isAway, changing }: Standing,
): SceneLayer {
  const { id, effect } = layer;
  const seconds = at.playing ? Math.max(0, at.now - at.since) / 1000 : null;
  const moved = isHeld || seconds === null ? {} : motionOf(layer.motion).at(seconds);
  const { box, matrix, lean } = placeLayer(layer, index, moved);
  const opacity = (layer.opacity / 100) * (layer.proceduralParams?.opacity ?? 1) * (isAway ? 0.22 : 1);
  const content = layerContent(layer, box, at, moved.typed ?? null);
  const picture = content ? pictureParts(layer, content, { box, lean }, opacity, moved.fade, changing) : [];
  const radius = glassRadius(layer);
  return {
    kind: 'layer',
    id,
    ...(isAway && { isAway }),
    box,
    matrix,
    blend: behind.length > 0 ? blendOf(layer) : 'normal',
    glass:
      content && radius > 0 && hasDetail(behind)
        ? { radius, opacity, look: content.kind === 'live' ? null : content, size: box, lean }
        : null,
    parts: content && effect !== 'none' ? withEffect(layer, picture, effect, box, opacity, seconds) : picture,
  };
}

function withEffect(
  layer: CompositeLayer,
  picture: readonly LayerPart[],
  effect: string,
  size: Size,
  opacity: number,
  seconds: number | null,
): readonly LayerPart[] {
  const lit = { color: layerColor(layer), size, opacity };
  const isPicture = layerTraits[layer.kind].picture !== undefined;
  const light = effectLight(effect, lit, seconds, isPicture);
  const particles = seconds === null ? [] : effectParticles(effect, lit, seconds);
  // Light adds nothing to bright letters, and a particle on one would look like dirt.
  return isPicture ? [...picture, ...light, ...particles] : [...light, ...particles, ...picture];
}

/** The effect that shows at a time. */
function effectAt(
  { effect, start, duration, effectStart = 0, effectDuration = duration }: CompositeLayer,
  time: number,
) {
  const begins = start + effectStart;
  return begins <= time && time <= begins + effectDuration ? effect : 'none';
}

function blendOf(layer: CompositeLayer): LayerBlend {
  const { layerBlend, imageBlend = 'normal', removeBackground, proceduralParams } = layer;
  const own = removeBackground ? 'screen' : (proceduralParams?.blendMode ?? imageBlend);
  const wanted = layerBlend && layerBlend !== 'normal' ? layerBlend : own;
  return isLayerBlend(wanted) ? wanted : 'normal';
}

/** The layer's own picture. */
function pictureParts(
  layer: CompositeLayer,
  content: NonNullable<ReturnType<typeof layerContent>>,
  { box, lean }: Omit<Placed, 'matrix'>,
  opacity: number,
  fade: Fade | undefined,
  changing: Changing,
): readonly LayerPart[] {
  const { effect, layerBlur = 0, colorGrade } = layer;
  const part = (picture: Painted | Live): LayerPart => ({
    key: 'picture',
    content: picture,
    size: box,
    x: box.width / 2,
    y: box.height / 2,
    turn: 0,
    scale: 1,
    opacity,
    clipped: false,
  });
  const blur: readonly Filter[] = layerBlur && content.kind !== 'ground' ? [['blur', layerBlur]] : [];
  // A title does these to its letters: over all of it a glow would swallow them, and a line would frame its panel.
  const isInLetters = content.kind === 'title' && (effect === 'neon' || effect === 'outline');
  const all = isInLetters ? [] : effectFilters(effect, layerColor(layer));
  // A shadow would have to be painted anew with each frame of a video, and that of a ground falls outside the picture.
  const hasShadows = content.kind !== 'live' && content.kind !== 'ground';
  const effects = hasShadows ? all : all.filter(([name]) => name !== 'drop-shadow');
  if (content.kind === 'live') return [part(livePicture(layer, content.source, [...blur, ...effects], lean, fade))];

  const shadow = liesFlat(layer) || layer.kind === 'background' ? [] : shadowOf(layer, changing);
  const painted = {
    kind: 'painted',
    look: content,
    ...(fade && { fade: steppedFade(content.kind !== 'symbol' && wordsOf(content) ? fadeOfWords(fade) : fade) }),
    ...(isColorGradeActive(colorGrade) && { grade: colorGrade }),
  } as const;
  if (blur.length > 0 && changing.includes('layerBlur')) {
    return [part({ ...painted, filters: [...effects, ...shadow], lean: null, finish: { blur: layerBlur, lean } })];
  }
  const filters = [...blur, ...effects, ...shadow];
  const tilts = lean && tilting.some((parameter) => changing.includes(parameter));
  return [part({ ...painted, filters, ...(tilts ? { lean: null, finish: { blur: 0, lean } } : { lean }) })];
}

const tilting: Changing = ['rotateX', 'rotateY', 'depth'];

/** What stands in the place of a live picture that isn't there. */
function missingLook(layer: CompositeLayer, source: LiveSource) {
  if (source.type === 'camera' && parseGuestDeviceId(source.deviceId)) {
    return placeholderLook({ ...layer, name: GUEST_MISSING });
  }
  return layer.kind === 'video' || layer.kind === 'video-feed' ? placeholderLook(layer) : null;
}

function livePicture(
  layer: CompositeLayer,
  source: LiveSource,
  filters: readonly Filter[],
  lean: Lean | null,
  fade: Fade | undefined,
): Live {
  const look = missingLook(layer, source);
  const treatment = layerTreatment(layer);
  const untouched = source.type !== 'gif' && (layer.kind === 'video' || layer.kind === 'background');
  const live: Live = {
    kind: 'live',
    layerId: layer.id,
    // Older productions don't say how a shared screen fits: it is shown whole there, too.
    fit: (layer.kind !== 'background' && layer.imageFit) || (isScreenCapture(layer) ? 'contain' : 'cover'),
    filters: untouched ? [] : [...filters, ...(fade ? fadeFilters(fade) : [])],
    lean,
    source,
    ...(treatment && { treatment }),
    placeholder: look && { kind: 'painted', look, filters: [], lean },
  };
  if (source.type !== 'gif') return live;
  // Its first frame shows while it loads, and if it can't be played.
  const grade = isColorGradeActive(layer.colorGrade) && { grade: layer.colorGrade };
  return { ...live, fit: 'fill', placeholder: { kind: 'painted', look: source.look, filters, lean, ...grade } };
}

/** Percent, or pixels. In a soft shadow nobody sees such a step, and each one has the layer painted anew. */
const SHADOW_STEP = 5;

/** A layer in the room throws a shadow, the larger the nearer it is, and stands in a soft light of its colour. */
function shadowOf(layer: CompositeLayer, changing: Changing): readonly Filter[] {
  const stepped = (parameter: KeyframeParameter, value: number): number =>
    changing.includes(parameter) ? SHADOW_STEP * Math.ceil(value / SHADOW_STEP) : value;
  const strength = stepped('shadow', layer.shadow ?? 64) / 100;
  if (strength === 0) return [];
  const offset = stepped('depth', Math.abs(layer.depth ?? 0)) + 18;
  return [
    // The light first: thrown by the shadow too, it would turn that into mud.
    ['drop-shadow', 0, 0, 18, withOpacity(layerColor(layer), 0.3)],
    ['drop-shadow', 0, offset, 1.25 * offset, withOpacity('#000000', strength)],
  ];
}
