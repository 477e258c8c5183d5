/*
 * The words of a song or Bible cue become a caption at the foot of the stream's picture.
 * `libraryFeed` derives text and look from the state, or gives nothing when no words are due.
 * `drawLibraryFeed` has `layOut` find the rows and their size, then places them by their distance
 * from the last line. `LibraryFeedSheet` keeps the result as a bitmap and compares the feed by
 * identity, so a new object is painted again even if its words are equal.
 */
import { steady } from '../../../../shared/keep.ts';
import type { Brush } from '../../../program/looks/brush.ts';
import { facesLoaded, measureFace } from '../../../program/looks/faces.ts';
import { brokenAtPauses, measuredText } from '../../../program/looks/line-breaks.ts';
import { programPage } from '../../../program/model/derived.ts';
import { cueFont, cueTextColor } from '../../../program/scene/cue-text.ts';
import { songHeading } from '../../../queue/model/song-heading.ts';
import { cueDisplayLines } from '../../../queue/model/song-lines.ts';
import type { State } from '../../../state.ts';

/** The words on Program, as they are laid over the stream. */
export type LibraryFeed = {
  readonly title: string;
  readonly lines: readonly string[];
  readonly color: string;
  readonly font: string;
  readonly bold: boolean;
  readonly italic: boolean;
  readonly uppercase: boolean;
};

export const libraryFeed = steady((state: State): LibraryFeed | undefined => {
  const { streaming, program } = state;
  if (!streaming.settings.receiveLibraryFeed || program.blackout || program.graphicsCleared) return undefined;
  // The song of the playlist waits there, and nobody sees it.
  if (program.liveTabMode === 'layer') return undefined;
  const cue = programPage(program);
  if (cue.type !== 'song' && cue.type !== 'bible') return undefined;
  const { bold, italic, uppercase } = program.textFormat;
  return {
    title: cue.type === 'song' ? songHeading(cue) : cue.title,
    lines: cueDisplayLines(cue),
    color: cueTextColor(cue.type, program.textFormat),
    font: cueFont(cue.type, program.textFormat),
    bold,
    italic,
    uppercase,
  };
});

/** Shares of the picture's width or height. */
const [WIDTH, HEIGHT, LAST_LINE] = [0.86, 0.23, 0.93];
const LINE_SPACING = 1.22;
const MOST_TRIES = 80;

/** The largest letters at which all rows fit into the foot of the picture. */
function layOut({ lines, uppercase, font, bold, italic }: LibraryFeed, width: number, height: number) {
  const face = { family: font, weight: bold ? 900 : 600, italic };
  const shown = lines.map((line) => (uppercase ? line.toUpperCase() : line));
  // On a height of 1080 the letters start at 46.4 pixels and the rows may take 248.4. Four rows
  // need 226.6 and fit; five need 283.3, and fit only after two steps, at 39.3. The last try is
  // taken as it is, so the loop ends.
  for (let [size, tries] = [0.043 * height, 1]; ; size *= 0.92, tries += 1) {
    // Widths are in multiples of the letter size, as `measureFace` is given no size. Smaller
    // letters raise the limit, so the rows have to be broken anew on each round.
    const limit = (WIDTH * width) / size;
    const measured = measuredText(shown, (text) => measureFace(text, face), limit);
    const rows = brokenAtPauses(measured, limit).flat();
    if (rows.length * size * LINE_SPACING <= HEIGHT * height || tries === MOST_TRIES) return { rows, size, face };
  }
}

export function drawLibraryFeed(context: OffscreenCanvasRenderingContext2D, feed: LibraryFeed): void {
  const { width, height } = context.canvas;
  const { rows, size, face } = layOut(feed, width, height);
  // Without rows the title is not written either.
  if (rows.length === 0) return;
  const write = (text: string, rowsAbove: number, gap = 0) => {
    const place = [width / 2, LAST_LINE * height - rowsAbove * LINE_SPACING * size - gap, WIDTH * width] as const;
    // The outline goes first: painted after the filling, it would cover the inner edge of the
    // letters.
    context.strokeText(text, ...place);
    context.fillText(text, ...place);
  };
  context.save();
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.lineJoin = 'round';
  context.lineWidth = Math.max(1, 0.003 * height);
  context.strokeStyle = 'rgb(0 0 0 / 90%)';
  context.fillStyle = feed.color;
  context.shadowColor = '#000';
  context.shadowBlur = 0.005 * height;
  context.font = `${face.italic ? 'italic ' : ''}${face.weight} ${size}px ${face.family}`;
  // The last row gets 0 and stays at 93% of the height, however many there are; earlier rows stand
  // above it. The title then takes the place above the first.
  for (const [at, { text }] of rows.entries()) write(text, rows.length - 1 - at);
  context.font = `700 ${0.022 * height}px ${face.family}`;
  write(feed.title, rows.length, 0.012 * height);
  context.restore();
}

/** Soft shadows are too dear for every frame: the feed is painted when its words change, and copied in between. */
export class LibraryFeedSheet {
  /**
   * The sheet belongs to this object, which closes it when a new one takes its place.
   */
  #kept: { readonly made: readonly unknown[]; readonly sheet: ImageBitmap } | undefined;

  draw(context: Brush, feed: LibraryFeed): void {
    const { width, height } = context.canvas;
    // Rows are broken by measured letters, so a change in what `facesLoaded` returns has to bring
    // a new sheet, even if the words stay.
    const made = [feed, width, facesLoaded()];
    if (!this.#kept?.made.every((part, at) => part === made[at])) {
      const brush = new OffscreenCanvas(width, height).getContext('2d');
      if (!brush) return;
      drawLibraryFeed(brush, feed);
      // Closing frees the old bitmap's pixels at once rather than whenever it is collected.
      this.#kept?.sheet.close();
      this.#kept = { made, sheet: brush.canvas.transferToImageBitmap() };
    }
    // Nothing of it stands higher.
    const top = Math.floor(0.6 * height);
    // One rectangle serves as source and target, so the sheet is copied without scaling or
    // shifting. On a height of 1080 it starts at 648.
    const foot = [0, top, width, height - top] as const;
    context.drawImage(this.#kept.sheet, ...foot, ...foot);
  }
}
