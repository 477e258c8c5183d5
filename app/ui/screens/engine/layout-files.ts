import { sameContent } from '../../../shared/keep.ts';
import { downloadJson } from '../../shell/engine/download.ts';
import { Signal } from '../../shell/signal.ts';
import type { Status } from '../../shell/status.ts';
import type { VenueLayoutCollection } from '../model/venue.ts';
import { checkVenueFileSize, parseVenueLayoutFile, VENUE_FILE_NAME, venueLayoutFileText } from '../model/venue-file.ts';

import type { ScreenWindows } from './screen-windows.ts';
import type { VenueEditor } from './venue-editor.ts';

/** The venues of a file, and those that the operator agrees to lose for them. */
type ImportReview = { readonly collection: VenueLayoutCollection; readonly expected: VenueLayoutCollection };

/** Carries venues to other computers, and brings theirs in once the operator has seen what they replace. */
export class LayoutFiles {
  readonly review = new Signal<ImportReview | null>(null);
  readonly #venues: VenueEditor;
  readonly #windows: Pick<ScreenWindows, 'closeAll'>;
  readonly #message: Status;
  #reading: Blob | undefined;

  constructor(venues: VenueEditor, windows: Pick<ScreenWindows, 'closeAll'>, message: Status) {
    this.#venues = venues;
    this.#windows = windows;
    this.#message = message;
  }

  export(): void {
    try {
      downloadJson(venueLayoutFileText(this.#collection), VENUE_FILE_NAME);
      this.#message.say('Screen layout download requested. Media files are not included.');
    } catch (problem) {
      this.#message.fail(problem, 'Screen layout export failed.');
    }
  }

  async read(file: Blob): Promise<void> {
    this.cancel();
    this.#reading = file;
    try {
      checkVenueFileSize(file.size);
      const collection = parseVenueLayoutFile(await file.text());
      if (this.#reading === file) this.review.set({ collection, expected: this.#collection });
    } catch (problem) {
      if (this.#reading === file) this.#message.fail(problem, 'Screen layout import failed.');
    }
  }

  async accept(): Promise<void> {
    const review = this.review.get();
    if (!review || !this.#stillHolds(review)) return;
    if (!(await this.#windows.closeAll())) {
      return this.#message.fail(
        'Some screen windows could not be closed. Close them manually before importing layouts.',
      );
    }
    // Windows take a moment to close, and the operator may have gone on.
    if (this.review.get() !== review || !this.#stillHolds(review)) return;
    this.cancel();
    this.#venues.import(review.collection);
    this.#message.say('Imported layouts are unsaved. Review feeds and assign displays before opening any output.');
  }

  cancel(): void {
    this.#reading = undefined;
    this.review.set(null);
  }

  get #collection(): VenueLayoutCollection {
    return this.#venues.layouts.get().collection;
  }

  /** Ends a review that was overtaken by an edit. */
  #stillHolds({ expected }: ImportReview): boolean {
    if (sameContent(expected, this.#collection)) return true;
    this.cancel();
    this.#message.fail('Layouts changed during review. Import the file again; your edits were preserved.');
    return false;
  }
}
