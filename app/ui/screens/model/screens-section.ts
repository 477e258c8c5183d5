import { fixedOutputChannels } from '../../outputs/model/channels.ts';
import { buildVenuePreset, type VenueLayout, type VenuePreset } from './venue.ts';

const outputWith = (feed: string): string | null =>
  fixedOutputChannels.find((channel) => channel.feed === feed)?.id ?? null;

function screensSection(preset: VenuePreset, venue: VenueLayout) {
  return {
    collection: { version: 1, activeId: venue.id, venues: [venue] },
    selectedId: venue.screens[0]?.id ?? '',
    preset,
    displayMode: 'virtual',
    rehearsing: false,
    rehearsalId: '',
    timer: { elapsedMilliseconds: 0, running: false },
  };
}

/** The screens of a room that nobody has drawn yet. */
export const firstScreens = () =>
  screensSection('3+2', buildVenuePreset('3+2', 'main-hall', 'Main hall', outputWith('program'), outputWith('stage')));

/** The screens of a new project. */
export const newProjectScreens = () =>
  screensSection(
    'single',
    buildVenuePreset('single', 'new-venue', 'New venue', outputWith('program'), outputWith('stage')),
  );
