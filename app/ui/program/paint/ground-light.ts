import { readableOn } from '../../../shared/contrast.ts';
import { keep, sameContent } from '../../../shared/keep.ts';
import { hasPicture, type LivePicture } from '../../video/engine/live-frames.ts';
import { needsGround, type StandingWords, standingWords } from '../looks/standing-words.ts';
import { titleOn } from '../looks/title.ts';
import { quickToDraw } from '../media/quick-frames.ts';
import { coversAll, isGround, type Picture } from '../scene/picture.ts';
import { picture as whole } from '../scene/placement.ts';
import type { LayerPart, LiveSource, Painted, SceneLayer } from '../scene/scene-layer.ts';
import { type FindPicture, PicturePainter } from './picture-painter.ts';
import { groundOf, LEAST_LIGHT, lightFor, lightsBehind, seeGround } from './words-on-ground.ts';

/** Milliseconds between two looks at a ground, and before another one at what isn't there yet. */
const [REST_MS, SHORT_REST_MS] = [2000, 100];
/** So many looks hold: the light doesn't go up and down with a film that is now bright and now dark. */
const LOOKS = 5;
/** Less isn't worth a change. */
const LEAST_CHANGE = 0.03;
/** Milliseconds from full light to the least, in steps that the eye doesn't tell. */
const [GLIDE_MS, STEPS] = [1600, 32];

type Part = Picture[number];

/** The luminances behind the words of a part, and what they were read from. */
type Behind = { readonly below: readonly unknown[]; readonly grounds: readonly number[] };

/** A picture up to what words stand on, and what comes after that. */
type Standing = { readonly ground: Picture; readonly before: Picture; readonly hasWords: boolean };

/**
 * Lets the ground of a picture step back while words stand on it: as far as it must for them to be read, and softly.
 * Whoever shows a picture has one of its own, and asks it with each frame, or again after `restMs`.
 */
export class GroundLight {
  readonly #findPicture: FindPicture;
  readonly #painter: PicturePainter;
  /** The shares of its light that the ground has, and that it is on its way to. */
  #light = 1;
  #wanted = 1;
  #movedAt = 0;
  #words: readonly (readonly StandingWords[])[] | undefined;
  #standsOn: readonly unknown[] = [];
  #drawnAs: readonly unknown[] = [];
  #says: readonly unknown[] = [];
  /** The ground is in sight: from now on its light changes softly. */
  #isSeen = false;
  #isCopying = false;
  /** What the last looks asked for, and when the next one is due. */
  #looks: readonly number[] = [];
  #nextLook = 0;
  #grounds: ReadonlyMap<string, Behind> = new Map();
  #shown: Picture = [];

  constructor(findPicture: FindPicture) {
    this.#findPicture = findPicture;
    this.#painter = new PicturePainter((layerId) => quickToDraw(findPicture(layerId)));
  }

  under(picture: Picture): Picture {
    const now = performance.now();
    const standing = standingIn(picture);
    this.#follow(standing, now);
    if (!standing.hasWords) [this.#wanted, this.#isSeen] = [1, true];
    else if (now >= this.#nextLook) this.#look(standing, now);
    this.#glide(now);
    this.#shown = keep(this.#shown, this.#lit(standing));
    return this.#shown;
  }

  /** Milliseconds after which the picture may look different, though nothing else has changed. */
  get restMs(): number {
    if (this.#light !== this.#wanted) return GLIDE_MS / STEPS;
    return this.#says.length > 0 ? Math.max(0, this.#nextLook - performance.now()) : Infinity;
  }

  /** Other words, or another ground, are looked at anew. */
  #follow({ ground, before }: Standing, now: number): void {
    const written = before.filter(needsGround);
    const standing = written.map((part) => standingKey(part, before));
    // What a film covers may go unnoticed, as the last ground does once the new one is sure to be there.
    const inSight = ground.slice(Math.max(0, ground.findLastIndex(coversAll)));
    const [standsOn, drawnAs, says] = [
      inSight.map(groundKey),
      inSight.flatMap(paramsIn),
      [...written.map(wordsKey), ...standing],
    ];
    const isSameGround = sameContent(standsOn, this.#standsOn);
    const isSameDrawing = isSameGround && sameContent(drawnAs, this.#drawnAs);
    if (isSameDrawing && sameContent(says, this.#says)) return;
    if (!isSameGround) this.#isSeen = false;
    if (!isSameDrawing) [this.#looks, this.#grounds] = [[], new Map()];
    [this.#standsOn, this.#drawnAs, this.#says, this.#words] = [standsOn, drawnAs, says, undefined];
    // The next page on the same ground needs nothing at once: a TAKE doesn't wait for a look.
    const canWait = this.#isSeen && standing.every((key) => !isSameDrawing || this.#grounds.has(key));
    this.#nextLook = canWait ? now + SHORT_REST_MS : 0;
  }

  #look({ ground, before }: Standing, now: number): void {
    const wasSeen = this.#isSeen;
    const live = ground.flatMap(liveIds).map(this.#findPicture);
    this.#isSeen = live.every(isThere);
    // To draw a film itself takes long. A copy of its frame is there the next time.
    this.#isCopying = !this.#isCopying && live.some((picture) => isFilm(picture) && isFilm(quickToDraw(picture)));
    this.#nextLook = now + (this.#isSeen && !this.#isCopying ? REST_MS : SHORT_REST_MS);
    if (this.#isCopying) return;

    const isNew = this.#looks.length === 0;
    // Words are measured once, however long they stand.
    const written = before.filter(needsGround);
    const words = this.#words ?? written.map(standingWords);
    this.#words = words;
    const seen = seeGround(this.#painter, ground);
    const asked = words.flat().map((some) => lightFor(some, lightsBehind(some, seen)));
    this.#looks = [...this.#looks, Math.min(1, ...asked)].slice(-LOOKS);
    const least = Math.min(...this.#looks);
    if (isNew || Math.abs(least - this.#wanted) >= LEAST_CHANGE) this.#wanted = least;
    for (const [index, part] of written.entries()) {
      const key = standingKey(part, before);
      const banners = bannersBelow(part, before);
      const below = [...banners.map(groundKey), ...[...ground, ...banners].flatMap(paintedIn)];
      // Once for each ground, until somebody paints it otherwise: colours that changed with a film would flicker.
      const isKnown = sameContent(this.#grounds.get(key)?.below, below);
      if (isKnown || !banners.flatMap(liveIds).map(this.#findPicture).every(isThere)) continue;
      // Only the ground gives up light, and no banner in front of it.
      const [behind, share] =
        banners.length === 0 ? [seen, least] : [seeGround(this.#painter, [...ground, veil(1 - least), ...banners]), 1];
      const grounds = (words[index] ?? []).map((some) => groundOf(some, lightsBehind(some, behind), share));
      this.#grounds = new Map([...this.#grounds, [key, { below, grounds }]]);
    }
    if (!wasSeen) this.#light = this.#wanted;
    if (!this.#isSeen) [this.#looks, this.#grounds] = [[], new Map()];
  }

  #glide(now: number): void {
    const step = ((1 - LEAST_LIGHT) * (now - this.#movedAt)) / GLIDE_MS;
    this.#movedAt = now;
    if (Math.abs(this.#wanted - this.#light) <= step) this.#light = this.#wanted;
    else this.#light += this.#wanted > this.#light ? step : -step;
  }

  #lit({ ground, before }: Standing): Picture {
    const dark = (Math.round(((1 - this.#light) * STEPS) / (1 - LEAST_LIGHT)) / STEPS) * (1 - LEAST_LIGHT);
    const words = before.map((part) =>
      needsGround(part) ? onGround(part, this.#grounds.get(standingKey(part, before))?.grounds) : part,
    );
    return dark === 0 || ground.length === 0 ? [...ground, ...words] : [...ground, veil(dark), ...words];
  }
}

/** Without words, the ground is all that they would stand on. */
function standingIn(picture: Picture): Standing {
  const first = picture.findIndex(needsGround);
  const end = 1 + picture.slice(0, first < 0 ? undefined : first).findLastIndex(isGround);
  return { ground: picture.slice(0, end), before: picture.slice(end), hasWords: first >= 0 };
}

/** Other words may stand between it and the ground. */
const isBanner = (part: Part): boolean => part.kind === 'layer' && !part.isAway && isGround(part) && !needsGround(part);

const bannersBelow = (part: Part, before: Picture): Picture => before.slice(0, before.indexOf(part)).filter(isBanner);

const isThere = (picture: LivePicture | undefined): boolean => picture !== undefined && hasPicture(picture);

const isFilm = (picture: LivePicture | undefined): boolean => picture instanceof HTMLVideoElement;

const liveIds = (part: Part): readonly string[] =>
  part.kind === 'layer' ? part.parts.flatMap(({ content }) => (content.kind === 'live' ? content.layerId : [])) : [];

const partKey = (part: Part): string => (part.kind === 'layer' ? part.id : part.kind);

const standingKey = (part: Part, before: Picture): string =>
  [part, ...bannersBelow(part, before)].map(partKey).join(' on ');

function groundKey(part: Part): unknown {
  if (part.kind !== 'layer') return part;
  return [
    part.id,
    part.parts.map(({ content }) => (content.kind === 'live' ? sourceKey(content.source) : content.look.kind)),
  ];
}

function sourceKey(source: LiveSource): string | number {
  switch (source.type) {
    case 'video':
      return source.address;
    case 'camera':
      return source.deviceId;
    case 'shader':
      return source.style;
    case 'web':
    case 'gif':
      return source.url;
  }
}

/** A pattern goes on under a slider, and soon looks otherwise. */
const paramsIn = (part: Part): readonly unknown[] =>
  part.kind === 'layer'
    ? part.parts.flatMap(({ content }) =>
        content.kind === 'live' && content.source.type === 'shader' ? content.source.params : [],
      )
    : [];

const paintedIn = (part: Part): readonly unknown[] =>
  part.kind === 'layer' && isGround(part)
    ? part.parts.flatMap(({ key, content }) => (key === 'picture' && content.kind === 'painted' ? content.look : []))
    : [];

/** A clock says something else each second, in the same place. */
function wordsKey(part: Part): unknown {
  if (part.kind !== 'layer') return part;
  return [
    part.id,
    part.parts.map(({ content }) => content.kind === 'painted' && content.look.kind === 'title' && content.look.text),
  ];
}

/** The part with the colours that can be read on its ground. */
function onGround(part: Part, [ground, behindHeading = ground]: readonly number[] = []): Part {
  if (ground === undefined || behindHeading === undefined) return part;
  if (part.kind === 'text') return { ...part, headingColor: readableOn(behindHeading, part.headingColor) };
  if (part.kind !== 'layer') return part;
  return { ...part, parts: part.parts.map((one) => ({ ...one, content: writtenOn(ground, one.content) })) };
}

function writtenOn(ground: number, content: LayerPart['content']): LayerPart['content'] {
  if (content.kind !== 'painted') return content;
  const { look } = content;
  if (look.kind === 'title') return { ...content, look: titleOn(ground, look) };
  return look.kind === 'timer' ? { ...content, look: { ...look, color: readableOn(ground, look.color) } } : content;
}

const night: Painted = {
  kind: 'painted',
  look: { kind: 'ground', style: 'procedural', color: '#05070b', strength: 1 },
  filters: [],
  lean: null,
};

/** One colour: a few pixels are enough of it. */
const veilBox = { width: 16, height: 9 };
const larger = whole.width / veilBox.width;

/** Over the whole picture: on a part of it, it would look like a stain. */
const veil = (opacity: number): SceneLayer => ({
  kind: 'layer',
  id: ' light of the ground',
  box: veilBox,
  matrix: [larger, 0, 0, larger, 0, 0],
  blend: 'normal',
  glass: null,
  parts: [{ key: 'picture', content: night, size: veilBox, x: 8, y: 4.5, turn: 0, scale: 1, opacity, clipped: false }],
});
