import { isFlag, isOptional, isRecordOf, isText } from '../../../shared/check.ts';

/** A translation of the Bible, by the code that the passage service knows it by. */
export type BibleVersion = {
  readonly id: string;
  readonly name: string;
  readonly language: string;
  /** Added by the operator. */
  readonly imported?: boolean;
};

export const isBibleVersion = isRecordOf<BibleVersion>({
  id: isText,
  name: isText,
  language: isText,
  imported: isOptional(isFlag),
});

/** The one version that is put together from whole chapters. */
export const SWAHILI_TRANSLATION_ID = 'swh_ulb';

export const bibleVersionList: readonly BibleVersion[] = [
  { id: 'web', language: 'English', name: 'World English Bible' },
  { id: 'kjv', language: 'English', name: 'King James Version' },
  { id: 'bbe', language: 'English', name: 'Bible in Basic English' },
  { id: 'asv', language: 'English', name: 'American Standard Version' },
  { id: 'swh_ulb', language: 'Swahili', name: 'Swahili Unlocked Literal Bible' },
  { id: 'cuv', language: 'Chinese', name: 'Chinese Union Version' },
  { id: 'bkr', language: 'Czech', name: 'Bible kralicka' },
  { id: 'clementine', language: 'Latin', name: 'Clementine Latin Vulgate' },
  { id: 'almeida', language: 'Portuguese', name: 'Joao Ferreira de Almeida' },
  { id: 'rccv', language: 'Romanian', name: 'Corrected Cornilescu' },
  { id: 'cherokee', language: 'Cherokee', name: 'Cherokee New Testament' },
];
