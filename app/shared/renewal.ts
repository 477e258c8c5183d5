// Records grow, and old ones must stay readable. What came later stands in a table beside the record's check.
import { isRecord, type Loose } from './record.ts';

/** Gives an old value what it lacks. Whatever lacks nothing, or is something else altogether, comes back as it is. */
export type Renewal = (old: unknown) => unknown;

/** A check, for one. Without a renewal, nothing ever came later. */
export type Renewable = { readonly renew?: Renewal };

/** What was stored by any release, as this one stores it. It isn't checked yet. */
export const renewed = ({ renew }: Renewable, old: unknown): unknown => (renew ? renew(old) : old);

/** `later`: what came later, with the value that old records get. `members`: those that may have grown themselves. */
export function recordRenewal(later: Loose, members: Readonly<Record<string, Renewable>>): Renewal | undefined {
  const growing = Object.entries(members).filter(([, { renew }]) => renew);
  const additions = Object.entries(later);
  if (growing.length === 0 && additions.length === 0) return undefined;
  return (old) => {
    if (!isRecord(old)) return old;
    const changes = [
      ...additions.filter(([name]) => old[name] === undefined),
      ...growing
        .map(([name, member]) => [name, renewed(member, old[name])] as const)
        .filter(([name, value]) => value !== old[name]),
    ];
    return changes.length > 0 ? { ...old, ...Object.fromEntries(changes) } : old;
  };
}

/** Of a list, or of a record that holds its entries by their ids. */
export function entryRenewal({ renew }: Renewable): Renewal | undefined {
  if (!renew) return undefined;
  return (old) => {
    if (Array.isArray(old)) {
      const entries = old.map(renew);
      return entries.every((entry, place) => entry === old[place]) ? old : entries;
    }
    if (!isRecord(old)) return old;
    const entries = Object.entries(old).map(([id, entry]) => [id, renew(entry)] as const);
    return entries.every(([id, entry]) => entry === old[id]) ? old : Object.fromEntries(entries);
  };
}
