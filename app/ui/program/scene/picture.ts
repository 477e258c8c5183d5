import type { Cue } from '../../queue/model/cue.ts';
import type { Composition } from '../model/composition.ts';
import { LAYER_BACKGROUND_ID } from '../model/derived.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { hasClock } from '../model/layer-kinds.ts';
import { hasImportedImage, hasImportedVideo } from '../model/layer-media.ts';
import type { ProgramState } from '../model/program-state.ts';
import { soundLayer } from '../model/sound-layer.ts';
import { compositionScene, type Editing } from './composition-scene.ts';
import { picture as whole } from './placement.ts';
import { type ScenePart, sceneOf } from './scene.ts';
import type { LayerPart, Live, SceneLayer } from './scene-layer.ts';

/** The dark behind the layers of a composition. */
export type Dark = { readonly kind: 'dark' };

/** What the audience sees at one moment, from the back to the front. Without any part the picture is black. */
export type Picture = readonly (ScenePart | Dark | SceneLayer)[];

/** What words can stand on: it fills the picture, or moves by itself. Other words, a symbol or a small image is none. */
export const isGround = (part: Picture[number]): boolean =>
  part.kind !== 'layer' || part.parts.some((one) => isGroundPart(one, part.box));

function isGroundPart({ content, key }: LayerPart, { width }: SceneLayer['box']): boolean {
  if (key !== 'picture') return false;
  return (
    content.kind === 'live' ||
    content.look.kind === 'ground' ||
    (content.look.kind === 'image' && width === whole.width)
  );
}

export const liveIn = ({ parts }: SceneLayer): Live | undefined =>
  parts.map(({ content }) => content).find((content) => content.kind === 'live');

/** A live picture from edge to edge, through which nothing is seen. */
export function coversAll(part: Picture[number] | undefined): boolean {
  if (part?.kind !== 'layer' || part.blend !== 'normal' || part.parts[0]?.opacity !== 1) return false;
  const live = liveIn(part);
  if (live?.fit !== 'cover' || live.lean || live.treatment) return false;
  const [a, b, c, d, e, f] = part.matrix;
  const { width, height } = part.box;
  const isUpright = b === 0 && c === 0;
  return isUpright && e <= 0 && f <= 0 && a * width + e >= whole.width && d * height + f >= whole.height;
}

export type PictureMoment = {
  /** Wall clock, milliseconds. */
  readonly now: number;
  /** When this Program began to show. */
  readonly shownSince: number;
  readonly editing?: Editing;
  /** Nothing moves, not even a pattern. */
  readonly isStill?: boolean;
};

export function pictureOf(state: ProgramState, { now, shownSince, editing, isStill = false }: PictureMoment): Picture {
  if (state.blackout) return [];
  const clean = state.streamClean || state.graphicsCleared;
  const composition = state.cue.composition && withOwnBackground(state.cue.composition, state);
  if (composition) return [{ kind: 'dark' }, ...compositionScene(composition, { now, shownSince, clean, editing })];
  const [backdrop, ...words] = sceneOf(state);
  const background = state.programBackground ? ownBackground(soundLayer(state.programBackground), now, isStill) : [];
  return background.length > 0 || !backdrop ? [{ kind: 'dark' }, ...background, ...words] : [backdrop, ...words];
}

/** The live layers carry a copy of the program background. A stage feed has none, so it shows no copy either. */
function withOwnBackground(composition: Composition, { programBackground }: ProgramState): Composition {
  if (programBackground) return composition;
  return { ...composition, layers: composition.layers.filter(({ id }) => id !== LAYER_BACKGROUND_ID) };
}

/** A program background with a picture of its own, under the words of a song. It never begins anew. */
function ownBackground(layer: CompositeLayer, now: number, isStill: boolean): readonly SceneLayer[] {
  if (!layer.deviceId && !layer.proceduralParams && !hasImportedVideo(layer) && !hasImportedImage(layer)) return [];
  const plain = {
    ...layer,
    enabled: true,
    start: 0,
    duration: Math.max(1, layer.duration),
    opacity: 100,
    x: 0,
    y: 0,
    rotate: 0,
    scale: 100,
    motion: 'none',
    effect: 'none',
  };
  const { keyframes: _, rotateX: _x, rotateY: _y, depth: _d, ...still } = plain;
  const composition: Composition = {
    name: '',
    layers: [still],
    duration: 1,
    loop: true,
    transport: { playing: !isStill, position: 0, startedAt: 0 },
  };
  return compositionScene(composition, { now, shownSince: 0, clean: false }).map(runningFree);
}

function runningFree(layer: SceneLayer): SceneLayer {
  const parts = layer.parts.map((part) =>
    part.content.kind === 'live' && part.content.source.type === 'video'
      ? { ...part, content: { ...part.content, source: { ...part.content.source, position: null } } }
      : part,
  );
  return { ...layer, parts };
}

/** When a cue began to show. */
export type Showing = { readonly what: string; readonly since: number };

/** Another cue, another length or another loop begins anew; other words don't. After a clock was set back, all does. */
export function showing(before: Showing | undefined, { id, composition }: Cue, now: number): Showing {
  const what = `${id} ${composition?.duration} ${composition?.loop}`;
  return before?.what === what && before.since <= now ? before : { what, since: now };
}

/** Whether the picture changes with time alone. What moves by itself, like a video, isn't meant. */
export function isMoving({ blackout, cue: { composition } }: ProgramState): boolean {
  if (blackout || !composition) return false;
  const { transport, layers } = composition;
  return transport?.playing !== false || layers.some((layer) => layer.enabled && hasClock(layer));
}
