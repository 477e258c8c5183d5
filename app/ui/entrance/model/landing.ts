/**
 * Holds the words and the picture of the landing page. The list of tab names is the source for the
 * rest: LandingTab is derived from it, and the content record is keyed by that type, so a new name
 * without content doesn't compile.
 */
export const landingTabs = ['Present', 'Stream', 'Mix', 'Light', 'Remote'] as const;
/**
 * Gives the union of the five names. Without `as const` on the list this would widen to string,
 * and the record below would no longer have to hold an entry for each tab.
 */
export type LandingTab = (typeof landingTabs)[number];

/**
 * The tuple fixes the number of tags at three; a missing or a fourth one is a type error.
 */
type TabContent = { readonly title: string; readonly text: string; readonly tags: readonly [string, string, string] };

export const landingTabContent: Readonly<Record<LandingTab, TabContent>> = {
  Present: {
    title: 'Every word. Every screen.',
    text: 'Put songs, scripture and media in the order of the service. See each cue in Preview, then take it to the projector, the stage and the foyer.',
    tags: ['Bible & lyrics', 'Queues & layers', 'Multiple outputs'],
  },
  Stream: {
    title: 'Your room, reaching further.',
    text: 'Send picture and sound to several destinations at once, and keep a recording. Guests call in from their own browser, and wait backstage until you bring them on.',
    tags: ['Camera & guests', 'Lower thirds', 'Multiple destinations'],
  },
  Mix: {
    title: 'A complete sound workspace.',
    text: 'Give each microphone a strip with its own effects, and route it to the room, the stream or your headphones. Record every input to a file of its own.',
    tags: ['Mixer & routing', 'VST3 & instruments', 'Multitrack recording'],
  },
  Light: {
    title: 'Make the whole stage part of the story.',
    text: 'Patch your lights, save their looks as scenes, and play them by hand or from a controller. They go out over sACN, Art-Net or a USB interface.',
    tags: ['Fixtures & groups', 'Scenes & chases', 'MIDI control'],
  },
  Remote: {
    title: 'More hands. One shared show.',
    text: 'A helper scans a code with a phone on the same network. You approve each device, and choose what it may control.',
    tags: ['Phone & tablet', 'Approved controls', 'Direct media uploads'],
  },
};

/**
 * The size is written by hand, 1536 by 1024 or 3 to 2, and has to change together with the
 * picture.
 */
export const LandingStageImage = {
  src: '/landing/stage.webp',
  width: 1536,
  height: 1024,
  alt: 'A church production desk before a lit stage, joining presentation, camera and guest video, multitrack audio and mobile controls.',
} as const;
