import { keep, sameContent } from '../../../shared/keep.ts';
import type { KeptRecord } from '../../shell/engine/kept-record.ts';
import type { KeyValueStore } from '../../shell/engine/storage.ts';
import { Signal } from '../../shell/signal.ts';
import type { Status } from '../../shell/status.ts';
import { alignGesture, type Guides, type Offset } from '../model/align.ts';
import { isEditable, type Layouts, openLayouts } from '../model/layouts.ts';
import type { ScreenGesture } from '../model/screen-box.ts';
import {
  activeVenue,
  MOST_VENUES,
  type VenueLayout,
  type VenueLayoutCollection,
  type VenueScreen,
} from '../model/venue.ts';
import { type EditSetting, editScreen, importLayouts, type LayoutEdit, withVenue } from '../operations/edit-layouts.ts';

import { keptVenues, type Saving, saveVenues } from './venue-store.ts';

export type ScreenDrag = {
  /** By the distance from where it began. Within `reach` of a line of the plan it rests there. */
  move(offset: Offset, reach: Offset): void;
  drop(): void;
  cancel(): void;
};

const UNREADABLE = 'Saved screen layouts could not be read. Existing data preserved; saving is blocked.';

const NO_ROOM: Saving = {
  ok: false,
  message: `Not saved: with your saved venues there would be more than ${MOST_VENUES}. Save layouts replaces them.`,
};

const lackingIn = (venues: readonly VenueLayout[]) => (venue: VenueLayout) => !venues.some(({ id }) => id === venue.id);

/** The venues of an account while they are edited, and their way to the store. */
export class VenueEditor {
  readonly layouts: Signal<Layouts>;
  /** `null` while no screen is dragged. */
  readonly guides = new Signal<Guides | null>(null);
  readonly #kept: KeptRecord<VenueLayoutCollection>;
  readonly #setting: () => EditSetting;
  readonly #message: Status;
  /** What the last recall added. Left as it came, it goes with the next: its snapshot or file still has it. */
  #borrowed: readonly VenueLayout[] = [];

  constructor(store: KeyValueStore, key: string, setting: () => EditSetting, message: Status) {
    this.#kept = keptVenues(store, key);
    this.#setting = setting;
    this.#message = message;
    this.layouts = new Signal(
      openLayouts(this.#kept.value, this.#kept.isDamaged ? UNREADABLE : null, setting().outputs),
    );
  }

  edit<A extends readonly unknown[]>(edit: LayoutEdit<A>, ...args: A): void {
    const layouts = this.layouts.get();
    if (layouts.storageError) return;
    try {
      const edited = edit(layouts, this.#setting(), ...args);
      this.layouts.change(this.guides.get() ? { ...edited, before: layouts.before } : edited);
      this.#message.say('');
    } catch (problem) {
      this.#message.fail(problem, 'Screen edit refused');
    }
  }

  /** Nothing where the venue can't be changed, or another screen is being dragged. */
  drag(screen: VenueScreen, gesture: ScreenGesture): ScreenDrag | undefined {
    const layouts = this.layouts.get();
    if (!isEditable(layouts) || this.guides.get()) return undefined;
    const venue = activeVenue(layouts.collection);
    const others = venue.screens.filter(({ id }) => id !== screen.id);
    this.guides.set({});
    const drop = () => this.guides.set(null);
    return {
      move: (offset, reach) => {
        const { box, guides } = alignGesture(screen, gesture, offset, others, reach);
        // Not before it moves: a click that only selects leaves the last change to be undone.
        this.layouts.change({ before: venue });
        this.edit(editScreen, screen.id, box);
        this.guides.set(keep(this.guides.get(), guides));
      },
      drop,
      cancel: () => {
        this.edit((now) => withVenue(now, (active) => (active.id === venue.id ? venue : active)));
        drop();
      },
    };
  }

  get savedVenues(): readonly VenueLayout[] {
    return this.#kept.value?.venues ?? [];
  }

  /** Saved venues that a snapshot doesn't know stay beside its own: nothing else may hold a room planned since. */
  async recall(recalled: Pick<Layouts, 'collection' | 'selectedId' | 'preset'>): Promise<Saving> {
    this.#giveUpDamaged();
    const { collection } = recalled;
    const own = this.savedVenues.filter((venue) => !this.#borrowed.some((other) => sameContent(venue, other)));
    const venues = [...collection.venues, ...own.filter(lackingIn(collection.venues))];
    const fits = venues.length <= MOST_VENUES;
    this.layouts.change({ ...recalled, collection: fits ? { ...collection, venues } : collection, dirty: true });
    if (!fits) return NO_ROOM;
    const saving = await this.store();
    if (saving.ok) this.#borrowed = collection.venues.filter(lackingIn(own));
    return saving;
  }

  /** Venues of a file. */
  import(collection: VenueLayoutCollection): void {
    this.#giveUpDamaged();
    this.edit(importLayouts, collection);
  }

  async store(): Promise<Saving> {
    const { collection } = this.layouts.get();
    const saving = await saveVenues(this.#kept, collection);
    if (saving.ok && this.layouts.get().collection === collection) this.layouts.change({ dirty: false });
    return saving;
  }

  async save(): Promise<void> {
    const { ok, message } = await this.store();
    if (ok) this.#borrowed = [];
    if (ok) this.#message.say(message);
    else this.#message.fail(message);
  }

  /** Others have come in the place of venues that can't be read. The next save sets those aside. */
  #giveUpDamaged(): void {
    if (!this.#kept.isDamaged) return;
    this.#kept.giveUpStored();
    this.layouts.change({ storageError: null });
  }
}
