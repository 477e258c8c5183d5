import { type RefusalCode, refusalCodeIn } from '../refusal.ts';

/** In what companions say that send no code. Ours keeps these words too, since consoles of that time look for them. */
const signs: readonly (readonly [sign: RegExp, code: RefusalCode])[] = [
  [/Another lighting console owns/i, 'lights-taken'],
  [/Pairing required|401/, 'console-unpaired'],
  [/fresh engine frames/, 'frames-awaited'],
  [/change is pending/, 'change-pending'],
];

/** `header`: null from a companion that sends only its sentence. */
export function companionRefusalCode(header: string | null, sentence: string): RefusalCode | undefined {
  return header === null ? signs.find(([sign]) => sign.test(sentence))?.[1] : refusalCodeIn(header);
}
