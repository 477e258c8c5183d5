import { Refusal } from '../../../shared/refusal.ts';
import { type Renewable, renewed } from '../../../shared/renewal.ts';
import type { EngineMaker } from '../engines.ts';
import { type GlobalSnapshot, validateGlobalSnapshot } from '../model/global-snapshot.ts';
import { normalizeOwner } from '../model/owner.ts';
import type { Moment } from '../operation.ts';
import { currentMoment } from './moment.ts';

/** How an area takes part in snapshots and project files, with a section of its own. */
export type SnapshotParticipant<T = unknown> = Renewable & {
  /** Lower phases are restored first. 0 when absent. */
  readonly phase?: number;
  /** A snapshot may lack the section; the area then stays as it is. */
  readonly optional?: boolean;
  /** Fetches from elsewhere what `capture` must have at hand. */
  prepareCapture?(): Promise<unknown>;
  capture(): T;
  /** Throws a sentence for the operator when the section can't be restored. */
  validate(section: unknown): void;
  /** The section of a new project, given the present one. Absent: the present one. */
  blank?(section: T): T;
  /** Returns what it had to leave out, a sentence each. */
  restore(section: T): Warnings | Promise<Warnings>;
};

// biome-ignore lint/suspicious/noConfusingVoidType: a restore that has nothing to say returns nothing
type Warnings = readonly string[] | void;

const phaseOf = ({ phase = 0 }: SnapshotParticipant): number => phase;

/** An area that must take part is missing. It may be there in a moment. */
export class AreaMissing extends Refusal {}

/** Captures the whole setup, and recalls it: nothing changes before every section was found good. */
export class SnapshotRegistry {
  private readonly required: readonly string[];
  private readonly moment: () => Moment;
  private readonly participants = new Map<string, SnapshotParticipant>();
  private recalling: Promise<unknown> | undefined;

  constructor(required: readonly string[] = [], moment: () => Moment = currentMoment) {
    this.required = required;
    this.moment = moment;
  }

  ready(): void {
    const missing = this.required.find((key) => !this.participants.has(key));
    if (missing) throw new AreaMissing(`${missing} workspace is unavailable; complete snapshot canceled`);
  }

  register<T>(key: string, participant: SnapshotParticipant<T>): () => void {
    const held = participant as SnapshotParticipant;
    this.participants.set(key, held);
    return () => {
      if (this.participants.get(key) === held) this.participants.delete(key);
    };
  }

  /** Waits for the end of a recall that is under way: until then the areas don't fit each other. */
  async settled(): Promise<void> {
    do await this.recalling;
    while (this.recalling);
  }

  /** Waits for a recall that is under way: a snapshot never holds half of one setup and half of another. */
  async captureAsync(owner: string, name: string, id?: string): Promise<GlobalSnapshot> {
    do {
      await this.recalling;
      this.ready();
      for (const participant of [...this.participants.values()]) await participant.prepareCapture?.();
    } while (this.recalling);
    return this.capture(owner, name, id);
  }

  capture(owner: string, name: string, id = `snapshot-${this.moment().newId()}`): GlobalSnapshot {
    this.ready();
    const sections: Record<string, unknown> = {};
    for (const [key, participant] of this.participants) {
      const section = structuredClone(participant.capture());
      participant.validate(section);
      sections[key] = section;
    }
    const now = new Date(this.moment().now).toISOString();
    const snapshot = {
      version: 1,
      id,
      owner: normalizeOwner(owner),
      name: name.trim(),
      savedAt: now,
      createdAt: now,
      sections,
    } satisfies GlobalSnapshot;
    validateGlobalSnapshot(snapshot, owner);
    return snapshot;
  }

  /**
   * Fails before anything changed, unless a restore itself fails; then the `previous` setup comes back first. Returns
   * what could not be restored, a sentence each.
   */
  async recall(snapshot: unknown, owner: string, previous?: GlobalSnapshot): Promise<readonly string[]> {
    if (this.recalling) throw new Refusal('A snapshot is already being recalled');
    this.ready();
    validateGlobalSnapshot(snapshot, owner);
    const sections = this.renewed(snapshot.sections);
    this.validate(sections);

    const restoring = this.restore(sections).catch(async (problem) => {
      if (previous) await this.restore(previous.sections).catch((second) => console.error(second));
      throw problem;
    });
    this.recalling = restoring.catch(() => {});
    try {
      return await restoring;
    } finally {
      this.recalling = undefined;
    }
  }

  /** The setup of a new project, made from the present one. */
  blankProjectFrom(current: GlobalSnapshot): GlobalSnapshot {
    const sections = Object.entries(current.sections).map(([key, section]) => {
      const participant = this.participants.get(key);
      return [key, participant?.blank ? participant.blank(section) : section];
    });
    return { ...current, name: 'Untitled project', sections: Object.fromEntries(sections) };
  }

  /** Of any release, as this one captures them. */
  private renewed(sections: GlobalSnapshot['sections']): GlobalSnapshot['sections'] {
    const entries = Object.entries(sections);
    return Object.fromEntries(
      entries.map(([key, section]) => [key, renewed(this.participants.get(key) ?? {}, section)]),
    );
  }

  private validate(sections: GlobalSnapshot['sections']): void {
    for (const [key, participant] of this.participants) {
      if (Object.hasOwn(sections, key)) participant.validate(sections[key]);
      else if (!participant.optional) throw new Refusal(`Snapshot is missing ${key}`);
    }
    const stranger = Object.keys(sections).find((key) => !this.participants.has(key));
    if (stranger) throw new Refusal(`${stranger} workspace is unavailable; recall canceled`);
  }

  close(): void {
    this.participants.clear();
  }

  private async restore(sections: GlobalSnapshot['sections']): Promise<readonly string[]> {
    const ordered = [...this.participants]
      .filter(([key]) => Object.hasOwn(sections, key))
      .sort(([a], [b]) => Number(b === 'workspace') - Number(a === 'workspace') || a.localeCompare(b));
    const phases = [...new Set(ordered.map(([, participant]) => phaseOf(participant)))].sort((a, b) => a - b);

    const warnings: string[] = [];
    for (const phase of phases) {
      const group = ordered.filter(([, participant]) => phaseOf(participant) === phase);
      const ends = await Promise.allSettled(
        group.map(async ([key, participant]) => participant.restore(structuredClone(sections[key]))),
      );
      for (const end of ends) {
        if (end.status === 'rejected') throw end.reason;
        warnings.push(...(end.value ?? []));
      }
    }
    return warnings;
  }
}

/** A snapshot without one of these would be half a setup. */
const required = ['workspace', 'lighting', 'lighting-playback', 'smart-lighting', 'screens', 'guests', 'audio-output'];

export const snapshotRegistry: EngineMaker<SnapshotRegistry> = () => new SnapshotRegistry(required);
