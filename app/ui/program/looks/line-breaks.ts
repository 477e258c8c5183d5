/** The width of a text in ems. */
export type Measure = (text: string) => number;

/** Words that stand on one row of the picture, and their width in ems. */
export type Row = {
  readonly text: string;
  readonly width: number;
  /** It goes on with the word before it. */
  readonly isRest?: boolean;
};

/** A text whose words have been measured; it can be broken to any width without measuring again. */
export type MeasuredText = { readonly lines: readonly (readonly Row[])[]; readonly blank: number };

/** A word that is wider than `longest` (a web address, as a rule) comes in pieces. */
export function measuredText(lines: readonly string[], measure: Measure, longest: number): MeasuredText {
  const word = (text: string): readonly Row[] => {
    const width = measure(text);
    return width <= longest ? [{ text, width }] : pieces(text, measure, longest);
  };
  return {
    lines: lines.map((line) => line.split(/\s+/).filter(Boolean).flatMap(word)),
    blank: measure(' '),
  };
}

/** The letters of a text as a reader counts them: an accent, a flag or a skin tone is no letter of its own. */
export function splitGraphemes(text: string): readonly string[] {
  return [...new Intl.Segmenter().segment(text)].map(({ segment }) => segment);
}

function pieces(text: string, measure: Measure, longest: number): readonly Row[] {
  const letters = splitGraphemes(text).map((letter) => ({ text: letter, width: measure(letter), isRest: true }));
  return joined(letters, 0, longest).map((piece, at) => ({ ...piece, isRest: at > 0 }));
}

/** The rows of each line, broken at blanks. A word that is wider than the limit has a row to itself. */
export function broken({ lines, blank }: MeasuredText, limit: number): readonly (readonly Row[])[] {
  return lines.map((words) => joined(words, blank, limit));
}

/** As `broken`, with the rows of a line as even as they can be: no last word is left alone under a full row. */
export function evenlyBroken({ lines, blank }: MeasuredText, limit: number): readonly (readonly Row[])[] {
  return lines.map((words) => evenRows(words, blank, limit));
}

function evenRows(words: readonly Row[], blank: number, limit: number): readonly Row[] {
  let rows = joined(words, blank, limit);
  for (;;) {
    const tighter = joined(words, blank, widest(rows) - 0.001);
    if (tighter.length > rows.length || widest(tighter) >= widest(rows)) return rows;
    rows = tighter;
  }
}

/** What takes more rows is no line that is said in one breath. */
const MOST_BREATH_ROWS = 4;
const pause = /[,.;:!?…–—،؛؟]\p{P}*$/u;

/** As `evenlyBroken`, but a row ends where people breathe, after a comma or full stop, if one is near. */
export function brokenAtPauses({ lines, blank }: MeasuredText, limit: number): readonly (readonly Row[])[] {
  return lines.map((words) => {
    const even = evenRows(words, blank, limit);
    if (even.length < 2 || even.length > MOST_BREATH_ROWS) return even;
    const parted = words
      .flatMap(({ text }, at) => (pause.test(text) ? [[words.slice(0, at + 1), words.slice(at + 1)]] : []))
      .map((parts) => parts.flatMap((part) => evenRows(part, blank, limit)))
      .filter((rows) => rows.length === even.length && widest(rows) <= 2 * narrowest(rows));
    return parted.sort((one, other) => widest(one) - widest(other))[0] ?? even;
  });
}

export function widest(rows: readonly Row[]): number {
  return rows.reduce((width, row) => Math.max(width, row.width), 0);
}

function narrowest(rows: readonly Row[]): number {
  return Math.min(...rows.map(({ width }) => width));
}

/** `blank`: the width of what stands between two words. */
function joined(parts: readonly Row[], blank: number, limit: number): readonly Row[] {
  const rows: Row[] = [];
  for (const part of parts) {
    const last = rows.at(-1);
    const [glue, gap] = part.isRest ? ['', 0] : [' ', blank];
    const width = last ? last.width + gap + part.width : 0;
    if (last && width <= limit) rows[rows.length - 1] = { text: last.text + glue + part.text, width };
    else rows.push(part);
  }
  return rows;
}
