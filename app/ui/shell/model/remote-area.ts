import { Refusal } from '../../../shared/refusal.ts';
import {
  type CommandTypeIn,
  isRemoteId,
  type RemoteCommand,
  type RemoteCommandType,
  type RemoteScope,
  SHORT_TEXT,
} from '../../../shared/remote-command.ts';
import { LONGEST_CATALOG, LONGEST_DETAIL, type RemoteAreaView, type RemoteItem } from '../../../shared/remote-state.ts';

/** What one scope shows to phones and agents, and how it does their commands. */
export type RemoteArea = {
  /** Made when somebody asks, so it costs nothing while nobody does. */
  view(): RemoteAreaView;
  /** Checks first and changes afterwards. Fails with a `Refusal` for the sender. */
  execute(command: RemoteCommand): unknown;
};

/** One entry for each of these types: the compiler asks for all of them. */
export type CommandTable<Type extends RemoteCommandType, Result = unknown> = {
  readonly [One in Type]: (command: RemoteCommand<One>) => Result;
};

/** Does a command by its entry in the table. */
export function doByTable<Type extends RemoteCommandType, Result>(
  table: Partial<CommandTable<RemoteCommandType, Result>>,
  command: RemoteCommand<Type>,
): Result {
  const entry = table[command.type];
  if (!entry) throw new Refusal('Unsupported remote command');
  return entry(command);
}

export type ScopeTable<Scope extends RemoteScope> = CommandTable<CommandTypeIn<Scope>>;

export const short = (text: string): string => text.slice(0, SHORT_TEXT);

/** The first entries as a controller may get them. One whose id no command could name is left out. */
export function catalogOf<T>(
  entries: readonly T[],
  describe: (entry: T, index: number) => RemoteItem,
  most = LONGEST_CATALOG,
): readonly RemoteItem[] {
  return entries
    .slice(0, most)
    .map(describe)
    .filter(({ id }) => isRemoteId(id))
    .map((item) => ({
      ...item,
      name: short(item.name),
      ...(item.detail !== undefined && { detail: item.detail.slice(0, LONGEST_DETAIL) }),
    }));
}

/** The entry that a command names. It may have gone since the sender looked. */
export function stillThere<T extends { readonly id: string }>(entries: readonly T[], id: string, refusal: string): T {
  const entry = entries.find((one) => one.id === id);
  if (!entry) throw new Refusal(refusal);
  return entry;
}
