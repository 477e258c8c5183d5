import { sameContent } from '../../../shared/keep.ts';
import { hasPicture } from '../../video/engine/live-frames.ts';
import { imageCache } from '../looks/images.ts';
import type { ProgramState } from '../model/program-state.ts';
import { lastGood } from '../paint/last-good.ts';
import { forAudience } from '../scene/for-audience.ts';
import { imagesOf } from '../scene/look.ts';
import { type Picture, pictureOf, type Showing, showing } from '../scene/picture.ts';
import type { LayerPart, Live, SceneLayer } from '../scene/scene-layer.ts';
import { livePictures } from './live-pictures.ts';

/** Whatever isn't there by then comes into the open picture. */
const LONGEST_WAIT_MS = 1000;

/** What a layer plays, and the name under which it does. */
type Playing = { readonly name: string; readonly what: readonly unknown[] };

type Drawn = {
  readonly program: ProgramState;
  readonly showing: Showing;
  readonly picture: Picture;
  /** By the ids of the layers. */
  readonly playing: ReadonlyMap<string, Playing>;
};

/** Something that is there only after a while. */
type Need = { readonly name: string; readonly isThere: boolean };

export type Changing = {
  /** What the audience sees now. */
  readonly program: ProgramState;
  readonly picture: Picture;
  /** Of the next picture: they play unseen until they have a frame. */
  readonly coming: readonly SceneLayer[];
  /** Something of the next picture isn't there yet. */
  readonly isWaiting: boolean;
};

/**
 * Leads an audience from one picture to the next. The last one stays, and goes on moving, until the cameras, films,
 * patterns and images that the next one brings are there. A picture that brings none shows at once.
 */
export class Changeover {
  readonly #surface: string;
  readonly #namesMissing: boolean;
  readonly #keptPicture = lastGood<Picture[number]>();
  readonly #keptComing = lastGood<SceneLayer>();
  #showing: Showing | undefined;
  #shown: Drawn | undefined;
  #next: Drawn | undefined;
  /** Since when it is waited for what. */
  #lacking: ReadonlyMap<string, number> = new Map();
  #renamed = 0;

  /**
   * `namesMissing`: for the operator, whatever didn't come has a card with its name, and a monitor that opens isn't black
   * until all of it is there.
   */
  constructor(surface: string, namesMissing = false) {
    this.#surface = surface;
    this.#namesMissing = namesMissing;
  }

  /** Called with each frame. */
  at(program: ProgramState, now: number): Changing {
    const picture = this.#keptPicture(() => {
      this.#showing = showing(this.#showing, program.cue, now);
      const drawn = this.#draw(program, this.#showing, now);
      const isOpening = this.#namesMissing && !this.#shown;
      if (isOpening || this.#isWhole(drawn.picture)) {
        this.#shown = drawn;
        this.#next = undefined;
        return drawn.picture;
      }
      this.#next = drawn;
      return this.#shown ? this.#draw(this.#shown.program, this.#shown.showing, now).picture : [];
    });
    const coming = this.#keptComing(() => comingInto(picture, this.#next?.picture ?? []));
    return { program: this.#shown?.program ?? program, picture, coming, isWaiting: this.#next !== undefined };
  }

  #draw(program: ProgramState, began: Showing, now: number): Drawn {
    const playing = new Map<string, Playing>();
    const whole = pictureOf(program, { now, shownSince: began.since });
    const picture = (this.#namesMissing ? whole : forAudience(whole)).map((part) => {
      const live = part.kind === 'layer' && liveIn(part);
      if (!live) return part;
      const played = this.#playing(part.id, contentOf(live, program));
      playing.set(part.id, played);
      return played.name === part.id ? part : renamed(part, played.name);
    });
    return { program, showing: began, picture, playing };
  }

  /** What goes on playing keeps its name. A camera in the place of another gets a new one, or it would push that aside. */
  #playing(id: string, what: Playing['what']): Playing {
    const drawn = [this.#shown, this.#next];
    const same = drawn.map((one) => one?.playing.get(id)).find((one) => one && sameContent(one.what, what));
    if (same) return same;
    const isTaken = drawn.some((one) => one?.picture.some((part) => part.kind === 'layer' && part.id === id));
    if (isTaken) this.#renamed += 1;
    return { name: isTaken ? `${id} / ${this.#renamed}` : id, what };
  }

  /** All that is new in it is there, or has been waited for long enough. */
  #isWhole(picture: Picture): boolean {
    const lacking = this.#needsOf(picture).filter(({ isThere }) => !isThere);
    if (lacking.length === 0) {
      this.#lacking = new Map();
      return true;
    }
    const now = performance.now();
    const seen = new Set(this.#needsOf(this.#shown?.picture ?? []).map(({ name }) => name));
    const waited = lacking.map(
      ({ name }) => [name, seen.has(name) ? -Infinity : (this.#lacking.get(name) ?? now)] as const,
    );
    this.#lacking = new Map(waited);
    return waited.every(([, since]) => now - since >= LONGEST_WAIT_MS);
  }

  #needsOf(picture: Picture): readonly Need[] {
    return picture
      .flatMap((part) => (part.kind === 'layer' ? part.parts : []))
      .flatMap(({ content }: LayerPart): readonly Need[] => {
        if (content.kind === 'painted') return imagesOf(content.look).map(imageNeed);
        const { layerId: name, source, placeholder } = content;
        if (source.type === 'camera' && !source.deviceId) return [];
        const live = livePictures.find(this.#surface, name);
        const isCard = placeholder?.look.kind === 'placeholder';
        const standsIn = !isCard && placeholder && imagesOf(placeholder.look).every((one) => imageNeed(one).isThere);
        return [{ name, isThere: standsIn === true || (live !== undefined && hasPicture(live)) }];
      });
  }
}

const imageNeed = (address: string): Need => ({ name: address, isThere: imageCache.find(address) !== undefined });

const liveIn = ({ parts }: SceneLayer): Live | undefined =>
  parts.map(({ content }) => content).find((content) => content.kind === 'live');

/** A film and a pattern belong to their cue; a camera is the same in all of them, unless its background is removed. */
function contentOf({ source, treatment }: Live, { cue }: ProgramState): readonly unknown[] {
  const owner = cue.composition && cue.id;
  switch (source.type) {
    case 'camera':
      return [source.deviceId, source.captureId, treatment?.removal?.mode];
    case 'video':
      return [source.address, owner];
    case 'shader':
      return [source.style, owner];
    case 'web':
    case 'gif':
      return [source.url];
  }
}

const renamed = (layer: SceneLayer, name: string): SceneLayer => ({
  ...layer,
  id: name,
  parts: layer.parts.map((part) =>
    part.content.kind === 'live' ? { ...part, content: { ...part.content, layerId: name } } : part,
  ),
});

function comingInto(picture: Picture, next: Picture): readonly SceneLayer[] {
  const playing = new Set(picture.map((part) => part.kind === 'layer' && part.id));
  return next.filter((part) => part.kind === 'layer').filter((layer) => !playing.has(layer.id) && liveIn(layer));
}
