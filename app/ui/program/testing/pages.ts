import { type CueType, cueAccentColors } from '../../queue/model/cue.ts';
import { defaultProgramState, type ProgramState } from '../model/program-state.ts';
import { defaultTextFormat } from '../model/text-format.ts';

/** Lines of every length, in words that everybody may project. Those in Swahili were written for this list. */
const hymns: Readonly<Record<string, string>> = {
  'Amazing Grace': `Amazing grace! how sweet the sound,
That saved a wretch like me!
I once was lost, but now am found,
Was blind, but now I see.`,
  'Holy, Holy, Holy': `Holy, holy, holy! Lord God Almighty!
Early in the morning our song shall rise to Thee;
Holy, holy, holy, merciful and mighty!
God in three Persons, blessed Trinity!`,
  'It Is Well with My Soul': `#Lead
When peace, like a river, attendeth my way,
When sorrows like sea billows roll;
#Crowd
Whatever my lot, Thou hast taught me to say,
It is well, it is well with my soul.`,
  'Blessed Assurance': `Perfect submission, perfect delight,
Visions of rapture now burst on my sight;
Angels descending bring from above
Echoes of mercy, whispers of love.`,
  'When I Survey': `When I survey the wondrous cross
On which the Prince of glory died,
My richest gain I count but loss,
And pour contempt on all my pride.`,
  'Immortal, Invisible': `Immortal, invisible, God only wise,
In light inaccessible hid from our eyes,
Most blessed, most glorious, the Ancient of Days,
Almighty, victorious, Thy great name we praise.`,
  'Everlasting Arms': `What a fellowship, what a joy divine,
Leaning on the everlasting arms;
Leaning, leaning, safe and secure from all alarms;
Leaning, leaning, leaning on the everlasting arms.`,
  'What a Friend': `What a friend we have in Jesus, all our sins and griefs to bear!
What a privilege to carry everything to God in prayer!`,
  'Battle Hymn': `Mine eyes have seen the glory of the coming of the Lord;
He is trampling out the vintage where the grapes of wrath are stored.`,
  'Be Thou My Vision': `Be Thou my vision, O Lord of my heart;
Naught be all else to me, save that Thou art.
Thou my best thought, by day or by night,
Waking or sleeping, Thy presence my light.`,
  'Joy to the World': `Joy to the world! the Lord is come;
Let earth receive her King;
Let every heart prepare Him room,
And heaven and nature sing,
And heaven and nature sing,
And heaven, and heaven and nature sing.`,
  Doxology: `Praise God, from whom all blessings flow;
Praise Him, all creatures here below;
Praise Him above, ye heavenly host;
Praise Father, Son, and Holy Ghost.`,
  'Ein feste Burg': `Ein feste Burg ist unser Gott,
ein gute Wehr und Waffen.
Er hilft uns frei aus aller Not,
die uns jetzt hat betroffen.`,
  'Großer Gott': `Großer Gott, wir loben dich;
Herr, wir preisen deine Stärke.
Vor dir neigt die Erde sich
und bewundert deine Werke.`,
  'Lobe den Herren': `Lobe den Herren, den mächtigen König der Ehren,
meine geliebete Seele, das ist mein Begehren.
Kommet zuhauf, Psalter und Harfe, wacht auf,
lasset den Lobgesang hören!`,
  'Stille Nacht': `Stille Nacht, heilige Nacht!
Alles schläft, einsam wacht
nur das traute, hochheilige Paar.
Holder Knabe im lockigen Haar,
schlaf in himmlischer Ruh,
schlaf in himmlischer Ruh.`,
  'Castillo fuerte': `Castillo fuerte es nuestro Dios,
defensa y buen escudo;
con su poder nos librará
en este trance agudo.`,
  'Santo, santo, santo': `¡Santo, santo, santo! Señor omnipotente,
siempre el labio mío loores te dará;
santo, santo, santo, te adoro reverente,
Dios en tres personas, bendita Trinidad.`,
  'Asante, Bwana': `Asante, Bwana, kwa neema yako,
umetuongoza usiku na mchana;
tunakuimbia kwa furaha kuu,
jina lako litukuzwe milele na milele.`,
  'Njoni, tumwimbie': `Njoni, tumwimbie Mungu wetu aliye mwema,
mbingu na nchi zimejaa utukufu wake.`,
};

/** Passages of one verse and of twelve. */
const passages: Readonly<Record<string, string>> = {
  'Numbers 6:24': 'Yahweh bless you, and keep you.',
  'Matthew 5:1-12': `Seeing the multitudes, he went up onto the mountain. When he had sat down, his disciples came to him.
He opened his mouth and taught them, saying,
“Blessed are the poor in spirit, for theirs is the Kingdom of Heaven.
Blessed are those who mourn, for they shall be comforted.
Blessed are the gentle, for they shall inherit the earth.
Blessed are those who hunger and thirst for righteousness, for they shall be filled.
Blessed are the merciful, for they shall obtain mercy.
Blessed are the pure in heart, for they shall see God.
Blessed are the peacemakers, for they shall be called children of God.
Blessed are those who have been persecuted for righteousness’ sake, for theirs is the Kingdom of Heaven.
Blessed are you when people reproach you, persecute you, and say all kinds of evil against you falsely, for my sake.
Rejoice, and be exceedingly glad, for great is your reward in heaven. For that is how they persecuted the prophets who were before you.”`,
};

const formats = { 'as shipped': {}, 'all capitals': { uppercase: true }, 'the largest letters': { size: 90 } };

/** Each of them on Program, in each format. */
export const pages: readonly { readonly name: string; readonly program: ProgramState }[] = Object.entries(
  formats,
).flatMap(([format, change]) => {
  const page = (type: CueType, [title, content]: readonly [string, string]) => {
    const cue = { ...defaultProgramState.cue, type, title, content, reference: '', accent: cueAccentColors[type] };
    const program = { ...defaultProgramState, cue, textFormat: { ...defaultTextFormat, ...change } };
    return { name: `${title}, ${format}`, program };
  };
  return [
    ...Object.entries(hymns).map((hymn) => page('song', hymn)),
    ...Object.entries(passages).map((passage) => page('bible', passage)),
  ];
});
