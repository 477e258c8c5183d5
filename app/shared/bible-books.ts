export type BibleBook = {
  /** As every reference that we write spells it. */
  readonly name: string;
  /** Other spellings, in lower case. No two books share one. */
  readonly aliases: readonly string[];
  readonly chapters: number;
};

type Row = readonly [usfm: string, name: string, chapters: number, ...aliases: string[]];

const table: readonly Row[] = [
  ['GEN', 'Genesis', 50, 'ge', 'gen'],
  ['EXO', 'Exodus', 40, 'ex', 'exo'],
  ['LEV', 'Leviticus', 27, 'lev'],
  ['NUM', 'Numbers', 36, 'nu', 'num'],
  ['DEU', 'Deuteronomy', 34, 'deut', 'dt'],
  ['JOS', 'Joshua', 24, 'josh'],
  ['JDG', 'Judges', 21, 'judg'],
  ['RUT', 'Ruth', 4, 'ru'],
  ['1SA', '1 Samuel', 31, '1 sam', '1sam', 'i samuel'],
  ['2SA', '2 Samuel', 24, '2 sam', '2sam', 'ii samuel'],
  ['1KI', '1 Kings', 22, '1 kgs', '1kgs'],
  ['2KI', '2 Kings', 25, '2 kgs', '2kgs'],
  ['1CH', '1 Chronicles', 29, '1 chr', '1chr'],
  ['2CH', '2 Chronicles', 36, '2 chr', '2chr'],
  ['EZR', 'Ezra', 10, 'ezr'],
  ['NEH', 'Nehemiah', 13, 'neh'],
  ['EST', 'Esther', 10, 'est'],
  ['JOB', 'Job', 42, 'jb'],
  ['PSA', 'Psalm', 150, 'ps', 'psa', 'psalm', 'psalms'],
  ['PRO', 'Proverbs', 31, 'prov', 'pr'],
  ['ECC', 'Ecclesiastes', 12, 'ecc'],
  ['SNG', 'Song of Solomon', 8, 'song', 'songs', 'sos'],
  ['ISA', 'Isaiah', 66, 'isa'],
  ['JER', 'Jeremiah', 52, 'jer'],
  ['LAM', 'Lamentations', 5, 'lam'],
  ['EZK', 'Ezekiel', 48, 'ezek'],
  ['DAN', 'Daniel', 12, 'dan'],
  ['HOS', 'Hosea', 14, 'hos'],
  ['JOL', 'Joel', 3, 'jl'],
  ['AMO', 'Amos', 9, 'am'],
  ['OBA', 'Obadiah', 1, 'obad'],
  ['JON', 'Jonah', 4, 'jon'],
  ['MIC', 'Micah', 7, 'mic'],
  ['NAM', 'Nahum', 3, 'nah'],
  ['HAB', 'Habakkuk', 3, 'hab'],
  ['ZEP', 'Zephaniah', 3, 'zeph'],
  ['HAG', 'Haggai', 2, 'hag'],
  ['ZEC', 'Zechariah', 14, 'zech'],
  ['MAL', 'Malachi', 4, 'mal'],
  ['MAT', 'Matthew', 28, 'matt', 'mt'],
  ['MRK', 'Mark', 16, 'mk'],
  ['LUK', 'Luke', 24, 'lk'],
  ['JHN', 'John', 21, 'jn', 'joh'],
  ['ACT', 'Acts', 28, 'ac'],
  ['ROM', 'Romans', 16, 'rom', 'ro'],
  ['1CO', '1 Corinthians', 16, '1 cor', '1cor'],
  ['2CO', '2 Corinthians', 13, '2 cor', '2cor'],
  ['GAL', 'Galatians', 6, 'gal'],
  ['EPH', 'Ephesians', 6, 'eph'],
  ['PHP', 'Philippians', 4, 'phil'],
  ['COL', 'Colossians', 4, 'col'],
  ['1TH', '1 Thessalonians', 5, '1 thess', '1thess'],
  ['2TH', '2 Thessalonians', 3, '2 thess', '2thess'],
  ['1TI', '1 Timothy', 6, '1 tim', '1tim'],
  ['2TI', '2 Timothy', 4, '2 tim', '2tim'],
  ['TIT', 'Titus', 3, 'tit'],
  ['PHM', 'Philemon', 1, 'phlm'],
  ['HEB', 'Hebrews', 13, 'heb'],
  ['JAS', 'James', 5, 'jas'],
  ['1PE', '1 Peter', 5, '1 pet', '1pet'],
  ['2PE', '2 Peter', 3, '2 pet', '2pet'],
  ['1JN', '1 John', 5, '1 jn', '1jn'],
  ['2JN', '2 John', 1, '2 jn', '2jn'],
  ['3JN', '3 John', 1, '3 jn', '3jn'],
  ['JUD', 'Jude', 1, 'jud'],
  ['REV', 'Revelation', 22, 'rev'],
];

/** In the order in which they are read, with the chapters of English Bibles. */
export const bibleBooks: readonly BibleBook[] = table.map(([, name, chapters, ...aliases]) => ({
  name,
  aliases,
  chapters,
}));

/** The three letters by which publishers of Bible texts know a book, by its name. */
export const usfmBookCodes: ReadonlyMap<string, string> = new Map(table.map(([code, name]) => [name, code]));
