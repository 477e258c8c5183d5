import { type Check, isFlag, isOneOf, isText, isTextLike, isWholeWithin, isWithin } from './check.ts';
import { isRecord, type Loose } from './record.ts';
import { Refusal } from './refusal.ts';

// What phones and agents may ask for. The refusals travel back to them unchanged: their words are part of the protocol.

export const remoteScopes = ['queues', 'lighting', 'audio', 'streaming'] as const;
export type RemoteScope = (typeof remoteScopes)[number];
export const isRemoteScope = isOneOf(remoteScopes);

export const backgroundKinds = ['All', 'Generated', 'Shared', 'Uploaded video'] as const;
export type BackgroundKind = (typeof backgroundKinds)[number];

export const SHORT_TEXT = 160;

export const isShortString = (value: unknown, max = SHORT_TEXT): value is string =>
  isText(value) && value.length <= max;
export const isRemoteId = (value: unknown): value is string => isShortString(value) && value !== '';

/** Gives one field of a command with its type, or refuses the command. */
type Field<T> = (value: unknown, command: Loose) => T;

const field =
  <T>(check: Check<T>, refusal: string): ((value: unknown) => T) =>
  (value) => {
    if (!check(value)) throw new Refusal(refusal);
    return value;
  };

const item = field(isRemoteId, 'Choose an available item');
const onOff = field(isFlag, 'Choose on or off');
const level = (least: number, most: number) => field(isWithin(least, most), 'Level or position is out of range');
const [fraction, fader] = [level(0, 1), level(0, 1.25)];
const seen = field(isRemoteId, 'Refresh the selection before changing it');
const isStep = isOneOf([-1, 1]);
const isClockAction = isOneOf(['start', 'pause', 'reset']);

const NO_WORDS = 'Invalid library search or reference';
const words = field(isShortString, NO_WORDS);
const reference = field((value): value is string => isShortString(value) && value.trim() !== '', NO_WORDS);

const NO_VERSE = 'Choose a verse direction and current preview';
const sameBackground: Field<string> = (value, { id }) =>
  field(isOneOf([item(id)]), 'Refresh the selected background')(value);
const songLine: Field<number> = (value) =>
  field(isWholeWithin(0, Infinity), 'Choose a song line')(level(0, 100_000)(value));

const quizAction = field(
  isOneOf(['start', 'pause', 'reset', 'reveal', 'hide', 'previous', 'next']),
  'Invalid Q&A action',
);
const question = field(isTextLike(/^\d{1,3}$/), 'Refresh the current question');

const [NO_TEXT, NO_SCORE] = ['Invalid scoreboard text', 'Invalid scoreboard score'];
const boardField = field(isOneOf(['home', 'away', 'title', 'period']), NO_TEXT);
const boardText: Field<string> = (value, { expected }) => {
  if (!isShortString(value, { home: 50, away: 50, title: 80, period: 40 }[boardField(expected)]))
    throw new Refusal(NO_TEXT);
  return value;
};

/** `expected` is what the sender saw: the computer refuses when it shows something else by now. */
type Entry = {
  readonly scope: RemoteScope;
  readonly id?: Field<string>;
  readonly value?: Field<number | boolean | string>;
  readonly expected?: Field<string>;
};

// biome-ignore format: a table reads by its rows
const vocabulary = {
  'library.search':         { scope: 'queues', value: words },
  'library.preview':        { scope: 'queues', id: item },
  'library.scripture':      { scope: 'queues', value: reference },
  'library.verse':          { scope: 'queues', value: field(isStep, NO_VERSE), expected: field(isRemoteId, NO_VERSE) },
  'background.search':      { scope: 'queues', value: words },
  'background.filter':      { scope: 'queues', value: field(isOneOf(backgroundKinds), 'Choose a background library') },
  'background.page':        { scope: 'queues', value: field(isWholeWithin(0, 100_000), 'Choose a background page') },
  'background.select':      { scope: 'queues', id: item },
  'background.apply':       { scope: 'queues', id: item, expected: sameBackground },
  'quiz.add':               { scope: 'queues' },
  'quiz.control':           { scope: 'queues', id: item, value: quizAction, expected: question },
  'quiz.select':            { scope: 'queues', id: item, value: field(isWholeWithin(0, 199), 'Invalid question'), expected: question },
  'scoreboard.duration':    { scope: 'queues', id: item, value: field(isWithin(1, 3_599_999), 'Choose a duration from 1 to 3599999 seconds') },
  'scoreboard.configure':   { scope: 'queues', id: item, value: boardText, expected: boardField },
  'scoreboard.add':         { scope: 'queues' },
  'scoreboard.score':       { scope: 'queues', id: item, value: field(isWholeWithin(-10, 10), NO_SCORE), expected: field(isOneOf(['home', 'away']), NO_SCORE) },
  'scoreboard.clock':       { scope: 'queues', id: item, value: field(isClockAction, 'Invalid scoreboard clock') },
  'live.mode':              { scope: 'queues', value: field(isOneOf(['playlist', 'layer']), 'Choose playlist or layers') },
  'layer.select':           { scope: 'queues', id: item },
  'layer.visible':          { scope: 'queues', id: item, value: onOff },
  'layer.opacity':          { scope: 'queues', id: item, value: fraction },
  'layer.move':             { scope: 'queues', id: item, value: field(isStep, 'Invalid layer direction') },
  'layer.take':             { scope: 'queues', expected: seen },
  'layer.playback':         { scope: 'queues', value: onOff },
  'layer.restart':          { scope: 'queues' },
  'layer.timer':            { scope: 'queues', id: item, value: field(isClockAction, 'Choose start, pause or reset') },
  'queue.select':           { scope: 'queues', id: item },
  'queue.take':             { scope: 'queues', id: item },
  'queue.next':             { scope: 'queues' },
  'queue.previous':         { scope: 'queues' },
  'queue.lines.next':       { scope: 'queues' },
  'queue.lines.previous':   { scope: 'queues' },
  'queue.lines.select':     { scope: 'queues', value: songLine, expected: seen },
  'queue.blackout':         { scope: 'queues', value: onOff },
  'queue.clear':            { scope: 'queues', value: onOff },
  'effect.enabled':         { scope: 'queues', id: item, value: onOff },
  'effect.amount':          { scope: 'queues', id: item, value: fraction },
  'effect.bypass':          { scope: 'queues', value: onOff },
  'light.scene':            { scope: 'lighting', id: item },
  'light.master':           { scope: 'lighting', value: fraction },
  'light.blackout':         { scope: 'lighting', value: onOff },
  'light.timeline.pause':   { scope: 'lighting', id: item },
  'light.timeline.resume':  { scope: 'lighting', id: item },
  'light.timeline.play':    { scope: 'lighting', id: item },
  'light.timeline.stop':    { scope: 'lighting' },
  'light.timeline.seek':    { scope: 'lighting', id: item, value: level(0, 1e12) },
  'light.timeline.loop':    { scope: 'lighting', id: item, value: onOff },
  'light.group':            { scope: 'lighting', id: item, value: fraction },
  'light.fixture.select':   { scope: 'lighting', id: item },
  'light.channel':          { scope: 'lighting', id: item, value: fraction, expected: seen },
  'light.programmer.clear': { scope: 'lighting' },
  'audio.fader':            { scope: 'audio', id: item, value: fader },
  'audio.mute':             { scope: 'audio', id: item, value: onOff },
  'audio.master':           { scope: 'audio', value: fader },
  'audio.pan':              { scope: 'audio', id: item, value: level(-1, 1) },
  'audio.solo':             { scope: 'audio', id: item, value: onOff },
  'audio.solo.clear':       { scope: 'audio' },
  'audio.master.mute':      { scope: 'audio', value: onOff },
  'audio.monitor':          { scope: 'audio', value: fader },
  'guest.live':             { scope: 'streaming', id: item, value: onOff },
  'guest.camera':           { scope: 'streaming' },
  'stream.library':         { scope: 'streaming', value: onOff },
} as const satisfies Record<string, Entry>;

type Vocabulary = typeof vocabulary;
export type RemoteCommandType = keyof Vocabulary;

export type CommandTypeIn<Scope extends RemoteScope> = {
  [Type in RemoteCommandType]: Vocabulary[Type]['scope'] extends Scope ? Type : never;
}[RemoteCommandType];

type Fields<Row> = { readonly [Name in Exclude<keyof Row, 'scope'>]: Row[Name] extends Field<infer T> ? T : never };

/** A command that has passed its check: it has the fields that its row names, with their types. */
export type RemoteCommand<Type extends RemoteCommandType = RemoteCommandType> = {
  [One in Type]: { readonly type: One; readonly id?: string; readonly expected?: string } & Fields<Vocabulary[One]>;
}[Type];

const isType = (value: unknown): value is RemoteCommandType => isText(value) && Object.hasOwn(vocabulary, value);
const isKey = isOneOf(['type', 'id', 'value', 'expected']);

export function assertRemoteCommand(command: unknown): asserts command is RemoteCommand {
  if (!isRecord(command) || !isType(command.type) || !Object.keys(command).every(isKey)) {
    throw new Refusal('Unsupported remote command');
  }
  const { id, value, expected } = command;
  const row: Entry = vocabulary[command.type];
  row.id?.(id, command);
  if (id !== undefined && !isRemoteId(id)) throw new Refusal('Invalid item');
  row.value?.(value, command);
  row.expected?.(expected, command);
  if (expected !== undefined && !isShortString(expected)) throw new Refusal('Invalid expected selection');
}

export const scopeOf = ({ type }: RemoteCommand): RemoteScope => vocabulary[type].scope;

/** The scope that its sender must have been granted. */
export function validateRemoteCommand(command: unknown): RemoteScope {
  assertRemoteCommand(command);
  return scopeOf(command);
}

export const listRemoteCommands = () => Object.entries(vocabulary).map(([type, { scope }]) => ({ type, scope }));
