import { catalogSongEntry, parseHymnList, type SongPack } from './song-pack.ts';

const HYMNAL = 'Tenzi za Ibada';
export const HYMNAL_INITIALS = 'TZI';
export const COUNTERPARTS_FOLDER = `${HYMNAL} in English`;
const HYMNS = 360;

/** The first hymns, each with the English one that it translates where the second pack lists it. */
const namedHymns: readonly (readonly [swahili: string, english?: string])[] = [
  ['Yesu Kwetu ni Rafiki', 'What a Friend We Have in Jesus'],
  ['Mwamba Wenye Imara', 'Rock of Ages'],
  ['Usinipite Mwokozi', 'Pass Me Not, O Gentle Savior'],
  ['Ni Salama Rohoni Mwangu', 'It Is Well with My Soul'],
  ['Cha Kutumaini Sina', 'My Hope Is Built on Nothing Less'],
  ['Karibu na Wewe', 'Nearer, My God, to Thee'],
  ['Kaa Nami', 'Abide with Me'],
  ['Bwana Mungu Nashangaa Kabisa'],
  ['Nina Haja Nawe'],
  ['Kumtegemea Mwokozi'],
  ['Yote kwa Yesu'],
  ['Sioshwi Dhambi Zangu'],
  ['Msalabani pa Mwokozi'],
  ['Nitwae Hivi Nilivyo'],
  ['Damu Imebubujika'],
  ['Bwana U Sehemu Yangu'],
  ['Ni Tabibu wa Karibu'],
  ['Jina la Yesu Salamu'],
  ['Hata Ndimi Elfu Elfu'],
  ['Twamsifu Mungu'],
];

const hymnList = Array.from(
  { length: HYMNS },
  (_, index) => `${index + 1} ${namedHymns[index]?.[0] ?? `Wimbo Namba ${index + 1}`}`,
).join('\n');

const gospelClassics = [
  'Blessed Assurance',
  'His Eye Is on the Sparrow',
  'Take My Hand, Precious Lord',
  'Oh Happy Day',
  'Leaning on the Everlasting Arms',
  'The Old Rugged Cross',
  "I'll Fly Away",
  'Just a Closer Walk with Thee',
  'Great Is Thy Faithfulness',
  'Swing Low, Sweet Chariot',
  'Wade in the Water',
  'This Little Light of Mine',
  'Down by the Riverside',
  'Victory in Jesus',
  'Soon and Very Soon',
];

const worshipToday = [
  'Goodness of God',
  'Way Maker',
  'What a Beautiful Name',
  'Build My Life',
  'Holy Forever',
  'Gratitude',
  'King of Kings',
  'Living Hope',
  'Great Are You Lord',
  'In Christ Alone',
  'The Blessing',
  'I Speak Jesus',
];

const pack = (
  id: string,
  name: string,
  rest: Pick<SongPack, 'description' | 'sourceNote' | 'caution' | 'items'>,
): SongPack => ({
  id,
  name,
  folder: name,
  ...rest,
});

export const songPackCatalog: readonly SongPack[] = [
  pack('swahili-hymnal', HYMNAL, {
    description: `${HYMNS} numbered Swahili hymn titles. Lyrics are placeholders until licensed or verified public-domain text is added.`,
    sourceNote: `Our own numbering: ${namedHymns.length} well-known hymns, then numbers to name after your hymn book.`,
    caution: `Only ${namedHymns.length} have titles; ${HYMNS - namedHymns.length} are numbers for you to name.`,
    items: parseHymnList(hymnList, HYMNAL, `${HYMNAL} catalog`),
  }),
  pack('swahili-hymnal-english', COUNTERPARTS_FOLDER, {
    description: `The known English counterparts of selected hymns of ${HYMNAL}.`,
    sourceNote: 'Titles of the English originals.',
    items: namedHymns.flatMap(([, english], index) =>
      english
        ? catalogSongEntry(english, `English counterpart / ${HYMNAL_INITIALS} ${index + 1}`, COUNTERPARTS_FOLDER)
        : [],
    ),
  }),
  pack('gospel-classics', 'Gospel Classics', {
    description: 'Gospel songs and spirituals that most congregations know. Add licensed lyrics before presenting.',
    sourceNote: 'Our own choice from the common repertoire.',
    items: gospelClassics.map((title) => catalogSongEntry(title, 'Classic gospel list', 'Gospel Classics')),
  }),
  pack('worship-today', 'Worship Today', {
    description: 'Worship songs that are widely sung now. Add licensed lyrics before presenting.',
    sourceNote: 'Our own choice from the common repertoire.',
    items: worshipToday.map((title) => catalogSongEntry(title, 'Popular worship list', 'Worship Today')),
  }),
];
