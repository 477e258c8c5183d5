import { Refusal } from '../../../shared/refusal.ts';
import { type Renewable, renewed } from '../../../shared/renewal.ts';
import type { EngineMaker } from '../engines.ts';
import {
  checkSnapshotDepth,
  type GlobalSnapshot,
  LONGEST_NAME,
  type RefusedSection,
  refusedWarnings,
  validateGlobalSnapshot,
} from '../model/global-snapshot.ts';
import { normalizeOwner } from '../model/owner.ts';
import type { Moment } from '../operation.ts';
import { nameSuccessor, type Successor } from '../operations/successor.ts';
import { currentMoment } from './moment.ts';
import { sentenceOf } from './sentence-of.ts';

/** How an area takes part in snapshots and project files, with a section of its own. */
export type SnapshotParticipant<T = unknown> = Renewable & {
  /** Lower phases are restored first. 0 when absent. */
  readonly phase?: number;
  /** A snapshot may lack the section; the area then stays as it is. */
  readonly optional?: boolean;
  /** Fetches from elsewhere what `capture` must have at hand. */
  prepareCapture?(): Promise<unknown>;
  /** Nothing in it is changed in place afterwards: a snapshot shares what is large with the state. */
  capture(): T;
  /** Throws a sentence for the operator when the section can't be restored. */
  validate(section: unknown): void;
  /** The section of a new project, given the present one. Absent: the present one. */
  blank?(section: T): T;
  /** Whatever is at work goes on. Returns what it had to leave out, a sentence each. */
  restore(section: T): Warnings | Promise<Warnings>;
};

// biome-ignore lint/suspicious/noConfusingVoidType: a restore that has nothing to say returns nothing
type Warnings = readonly string[] | void;

/** Beneath the snapshot and its `sections`. */
const SECTION_LEVEL = 2;

const phaseOf = ({ phase = 0 }: SnapshotParticipant): number => phase;

/** An area that must take part is missing. It may be there in a moment. */
export class AreaMissing extends Refusal {}

/** Captures the whole setup, and recalls it: nothing changes before every section was found good. */
export class SnapshotRegistry {
  private readonly required: readonly string[];
  private readonly moment: () => Moment;
  private readonly announce: (successor: Successor) => unknown;
  private readonly participants = new Map<string, SnapshotParticipant>();
  private recalling: Promise<unknown> | undefined;

  /** `announce`: hears what takes the project's place, and when that is over. */
  constructor(
    required: readonly string[] = [],
    moment: () => Moment = currentMoment,
    announce: (successor: Successor) => unknown = () => {},
  ) {
    this.required = required;
    this.moment = moment;
    this.announce = announce;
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
    let unprepared: Map<string, unknown>;
    do {
      await this.recalling;
      this.ready();
      unprepared = new Map();
      for (const [key, participant] of [...this.participants]) {
        await participant.prepareCapture?.().catch((problem) => unprepared.set(key, problem));
      }
    } while (this.recalling);
    return this.capture(owner, name, id, unprepared);
  }

  /** The present setup, to come back to. Refused when an area has nothing to come back to: then nothing may change. */
  async captureWayBack(owner: string, successor: string): Promise<GlobalSnapshot> {
    const setup = await this.captureAsync(owner, `Before ${successor}`.slice(0, LONGEST_NAME));
    const lost = Object.values(setup.refused ?? {}).find(({ section }) => section === undefined);
    if (lost) throw new Refusal(lost.refusal);
    return setup;
  }

  /** One area's trouble keeps nothing else from being saved: what its own check refuses is kept apart. */
  capture(
    owner: string,
    name: string,
    id = `snapshot-${this.moment().newId()}`,
    unprepared: ReadonlyMap<string, unknown> = new Map(),
  ): GlobalSnapshot {
    this.ready();
    const sections: Record<string, unknown> = {};
    const refused: Record<string, RefusedSection> = {};
    for (const [key, participant] of this.participants) {
      let section: unknown;
      try {
        if (unprepared.has(key)) throw unprepared.get(key);
        section = participant.capture();
        participant.validate(section);
        checkSnapshotDepth(section, SECTION_LEVEL);
        sections[key] = section;
      } catch (problem) {
        refused[key] = { refusal: sentenceOf(problem, 'It could not be read'), section: storable(section) };
      }
    }
    const [first] = Object.values(refused);
    if (first && Object.keys(sections).length === 0) throw new Refusal(first.refusal);
    const now = new Date(this.moment().now).toISOString();
    const snapshot = {
      version: 1,
      id,
      owner: normalizeOwner(owner),
      name: name.trim(),
      savedAt: now,
      createdAt: now,
      sections,
      ...(Object.keys(refused).length > 0 && { refused }),
    } satisfies GlobalSnapshot;
    validateGlobalSnapshot(snapshot, owner);
    return snapshot;
  }

  /**
   * Fails before anything changed, unless a restore itself fails; then the `previous` setup comes back first. Returns
   * what could not be restored, a sentence each. `successor`: it is no moment of this service, but takes its place.
   */
  async recall(
    snapshot: unknown,
    owner: string,
    previous?: GlobalSnapshot,
    successor: Successor = null,
  ): Promise<readonly string[]> {
    if (this.recalling) throw new Refusal('A snapshot is already being recalled');
    this.ready();
    validateGlobalSnapshot(snapshot, owner);
    const { sections, refused } = this.readable(snapshot);
    this.validate(sections, refused);

    this.announce(successor);
    const restoring = this.restore(sections).then(
      (warnings) => [...warnings, ...refusedWarnings(refused)],
      async (problem) => {
        this.announce('failed');
        if (previous) await this.putBack(previous);
        throw problem;
      },
    );
    this.recalling = restoring.catch(() => {});
    try {
      return await restoring;
    } finally {
      this.recalling = undefined;
      this.announce(null);
    }
  }

  /** The setup of a new project, made from the present one. */
  blankProjectFrom(current: GlobalSnapshot): GlobalSnapshot {
    const { refused, ...rest } = current;
    const sections = Object.entries(allSections(current)).map(([key, section]) => {
      const participant = this.participants.get(key);
      return [key, participant?.blank ? participant.blank(section) : section];
    });
    return { ...rest, name: 'Untitled project', sections: Object.fromEntries(sections) };
  }

  /** What was refused when the snapshot was made may be readable by now. */
  private readable(snapshot: GlobalSnapshot): Required<Pick<GlobalSnapshot, 'sections' | 'refused'>> {
    const sections = this.renewed(snapshot.sections);
    const refused: Record<string, RefusedSection> = {};
    for (const [key, one] of Object.entries(snapshot.refused ?? {})) {
      const section = renewed(this.participants.get(key) ?? {}, one.section);
      try {
        this.participants.get(key)?.validate(section);
        sections[key] = section;
      } catch {
        refused[key] = one;
      }
    }
    return { sections, refused };
  }

  /** Of any release, as this one captures them. */
  private renewed(sections: GlobalSnapshot['sections']): Record<string, unknown> {
    const entries = Object.entries(sections);
    return Object.fromEntries(
      entries.map(([key, section]) => [key, renewed(this.participants.get(key) ?? {}, section)]),
    );
  }

  private validate(sections: GlobalSnapshot['sections'], refused: GlobalSnapshot['sections']): void {
    for (const [key, participant] of this.participants) {
      if (Object.hasOwn(sections, key)) participant.validate(sections[key]);
      else if (!participant.optional && !Object.hasOwn(refused, key)) throw new Refusal(`Snapshot is missing ${key}`);
    }
    const stranger = Object.keys(sections).find((key) => !this.participants.has(key));
    if (stranger) throw new Refusal(`${stranger} workspace is unavailable; recall canceled`);
  }

  close(): void {
    this.participants.clear();
  }

  private async restore(sections: GlobalSnapshot['sections']): Promise<readonly string[]> {
    const warnings: string[] = [];
    for (const ends of this.phases(sections)) {
      for (const end of await ends()) {
        if (end.status === 'rejected') throw end.reason;
        warnings.push(...(end.value ?? []));
      }
    }
    return warnings;
  }

  /** As much as can be: an area that fails again doesn't keep the others where they are. */
  private async putBack(previous: GlobalSnapshot): Promise<void> {
    for (const ends of this.phases(allSections(previous))) {
      for (const end of await ends()) if (end.status === 'rejected') console.error(end.reason);
    }
  }

  private phases(sections: GlobalSnapshot['sections']): (() => Promise<readonly PromiseSettledResult<Warnings>[]>)[] {
    const ordered = [...this.participants]
      .filter(([key]) => Object.hasOwn(sections, key))
      .sort(([a], [b]) => Number(b === 'workspace') - Number(a === 'workspace') || a.localeCompare(b));
    const phases = [...new Set(ordered.map(([, participant]) => phaseOf(participant)))].sort((a, b) => a - b);
    return phases.map((phase) => () => {
      const group = ordered.filter(([, participant]) => phaseOf(participant) === phase);
      return Promise.allSettled(group.map(async ([key, participant]) => participant.restore(sections[key])));
    });
  }
}

/** With those that the areas' own checks have refused. */
const allSections = ({ sections, refused = {} }: GlobalSnapshot): GlobalSnapshot['sections'] => ({
  ...sections,
  ...Object.fromEntries(Object.entries(refused).map(([key, { section }]) => [key, section])),
});

/** As much of it as a file can hold. */
function storable(section: unknown): unknown {
  try {
    return section === undefined ? undefined : JSON.parse(JSON.stringify(section));
  } catch {
    return undefined;
  }
}

/** A snapshot without one of these would be half a setup. */
const required = ['workspace', 'lighting', 'lighting-playback', 'smart-lighting', 'screens', 'guests', 'audio-output'];

export const snapshotRegistry: EngineMaker<SnapshotRegistry> = (shell) =>
  new SnapshotRegistry(required, currentMoment, (successor) => shell.run(nameSuccessor, successor));
