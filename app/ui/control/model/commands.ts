/**
 * Builds the catalogue of commands that a key or a controller can be bound to: a fixed list, and
 * three generated commands for each mixer strip. Strip ids are plain text that is written in one
 * place and taken apart in another, so the template in `stripCommands`, the type `StripCommandId`
 * and the pattern in `audioMidiTarget` must agree. Lookups build the catalogue anew at each call
 * and keep nothing, so their answer depends on the channel count that is passed in.
 */
export const midiWorkspaces = ['live', 'audio', 'lighting', 'library', 'compositor', 'streaming', 'ai'] as const;
export type MidiWorkspace = (typeof midiWorkspaces)[number];

/**
 * The key type demands a label for each workspace: a name added to `midiWorkspaces` fails to
 * compile until it has one here. No command can belong to `all` or `legacy`, which are only
 * labels.
 */
export const midiWorkspaceLabels: Readonly<Record<MidiWorkspace | 'all' | 'legacy', string>> = {
  all: 'All mapped workspaces',
  legacy: 'Legacy / unclassified',
  live: 'Live presentation',
  audio: 'Audio',
  lighting: 'Lighting',
  library: 'Library',
  compositor: 'Compositor',
  streaming: 'Streaming',
  ai: 'AI',
};

/** Something that a key or a controller can be bound to. */
export type WorkspaceMidiCommand = {
  readonly id: string;
  readonly label: string;
  /** A level, or an action. */
  readonly kind: 'fader' | 'button';
  readonly workspace: MidiWorkspace;
};

/**
 * `as const` keeps each id and kind as a literal type, from which `CommandId` is drawn;
 * `satisfies` checks the rows without widening them. With a plain type annotation, `CommandId`
 * would become any string.
 */
const singleCommands = [
  { id: 'audio.bank-next', label: 'Audio next bank', kind: 'button', workspace: 'audio' },
  { id: 'audio.bank-previous', label: 'Audio previous bank', kind: 'button', workspace: 'audio' },
  { id: 'audio.master-fader', label: 'Audio master fader', kind: 'fader', workspace: 'audio' },
  { id: 'take-live', label: 'Take selected cue live', kind: 'button', workspace: 'live' },
  { id: 'next-cue', label: 'Next cue', kind: 'button', workspace: 'live' },
  { id: 'previous-cue', label: 'Previous cue', kind: 'button', workspace: 'live' },
  { id: 'blackout', label: 'Fade to black', kind: 'button', workspace: 'live' },
  { id: 'clear-graphics', label: 'Clear graphics', kind: 'button', workspace: 'live' },
  { id: 'stream-clean', label: 'Clean stream toggle', kind: 'button', workspace: 'streaming' },
  { id: 'next-lines', label: 'Next lyric lines', kind: 'button', workspace: 'live' },
  { id: 'previous-lines', label: 'Previous lyric lines', kind: 'button', workspace: 'live' },
  { id: 'next-preview-lines', label: 'Next preview lyric lines', kind: 'button', workspace: 'live' },
  { id: 'previous-preview-lines', label: 'Previous preview lyric lines', kind: 'button', workspace: 'live' },
  { id: 'composition-play', label: 'Composition play / pause', kind: 'button', workspace: 'compositor' },
  { id: 'text-size', label: 'Live text size', kind: 'fader', workspace: 'live' },
  { id: 'timeline-position', label: 'Timeline position', kind: 'fader', workspace: 'compositor' },
  { id: 'selected-layer-opacity', label: 'Selected layer opacity', kind: 'fader', workspace: 'compositor' },
  { id: 'selected-layer-scale', label: 'Selected layer scale', kind: 'fader', workspace: 'compositor' },
  { id: 'selected-layer-rotate', label: 'Selected layer rotation', kind: 'fader', workspace: 'compositor' },
  { id: 'selected-layer-x', label: 'Selected layer X position', kind: 'fader', workspace: 'compositor' },
  { id: 'selected-layer-y', label: 'Selected layer Y position', kind: 'fader', workspace: 'compositor' },
] as const satisfies readonly WorkspaceMidiCommand[];

/** The commands that every console has, whatever its mixer; of one kind, where one is named. */
export type CommandId<Kind extends WorkspaceMidiCommand['kind'] = WorkspaceMidiCommand['kind']> = Extract<
  (typeof singleCommands)[number],
  { kind: Kind }
>['id'];

const stripParts = ['fader', 'mute', 'select'] as const;
export type StripPart = (typeof stripParts)[number];
export type StripCommandId = `audio.${'channel' | 'slot'}-${number}.${StripPart}`;

/**
 * Strips count from 1 and their parts stay together: a count of 2 gives channel-1 fader, mute and
 * select, then the same for channel-2. A count of 0 gives none.
 */
function stripCommands(strip: string, name: string, count: number): readonly WorkspaceMidiCommand[] {
  return Array.from({ length: count }, (_, index) => index + 1).flatMap((n) =>
    stripParts.map((part) => ({
      id: `audio.${strip}-${n}.${part}`,
      label: `Audio ${name} ${n} ${part}`,
      kind: part === 'fader' ? 'fader' : 'button',
      workspace: 'audio',
    })),
  );
}

/** The catalogue, for a mixer of so many channels. */
export function workspaceMidiCommands(channels = 48): readonly WorkspaceMidiCommand[] {
  // Nine slots are listed whatever the bank size, as nine is the larger size that
  // `audioMidiTarget` takes. With banks of 8, the commands of slot 9 are in the catalogue but mean
  // no channel.
  return [
    ...stripCommands('channel', 'channel', channels),
    ...stripCommands('slot', 'bank slot', 9),
    ...singleCommands,
  ];
}

export const singleCommandLabel = (id: CommandId): string =>
  singleCommands.find((command) => command.id === id)?.label ?? id;

/**
 * A strip beyond the mixer is not found: with 8 channels, `audio.channel-9.mute` gives undefined,
 * and `commandLabel` then shows the bare id.
 */
export const findCommand = (id: string, channels: number): WorkspaceMidiCommand | undefined =>
  workspaceMidiCommands(channels).find((command) => command.id === id);

export const commandLabel = (id: string, channels: number): string => findCommand(id, channels)?.label ?? id;

export type AudioMidiTarget = { readonly index: number; readonly action: StripPart };

/** The channel that a strip's command means now. A slot is a strip of the controller, and follows the bank. */
export function audioMidiTarget(
  id: string,
  bank: number,
  bankSize: number,
  count: number,
): AudioMidiTarget | undefined {
  // An id that does not match leaves all the parts undefined, so the next line turns it away. That
  // line also narrows `action`, since the pattern lets any word through.
  const [, strip, digits, action] = /^audio\.(channel|slot)-(\d+)\.(\w+)$/.exec(id) ?? [];
  if (action !== 'fader' && action !== 'mute' && action !== 'select') return undefined;
  // This holds for channel ids too, although they do not use the bank: a bad bank or bank size
  // yields no target for either.
  if (!Number.isInteger(bank) || bank < 0 || (bankSize !== 8 && bankSize !== 9)) return undefined;
  const n = Number(digits);
  if (n < 1 || (strip === 'slot' && n > bankSize)) return undefined;
  // Ids count from 1 and the index from 0. Slot 3 in bank 2 of size 8 is 2 * 8 + 3 - 1 = 18;
  // channel 3 is 2 in every bank.
  const index = (strip === 'slot' ? bank * bankSize : 0) + n - 1;
  // The last bank may be only partly filled: of 18 channels, index 18 does not exist, so that slot
  // does nothing.
  return index < count ? { index, action } : undefined;
}
