/**
 * Holds the fixed text of the feature checklist: for each part of the program a status, what a
 * test needs and the checks a person can carry out. The dialog draws one disclosure per entry, in
 * array order. A result is kept and exported under `<section>:<index>`, so names and positions
 * here are keys as well as text: the check that begins "Add a built-in effect" is third under
 * Audio, and its result is stored as `Audio:2`. No check is carried out by the program, and no
 * result flows back into this list.
 */
export type FeatureChecklistSection = {
  /**
   * Must be unique in the list, because it is the React key of the section and the first half of
   * each result's key. Two sections with one name would share their results: a choice for the
   * first check of one would show at the first check of the other. After a renaming, files that
   * were exported earlier still carry the old name and no longer match.
   */
  readonly section: string;
  /**
   * Written by hand: it doesn't follow the results, so a section keeps its status even when each
   * of its checks was marked as passed. It is shown behind the section's name, as in "Audio —
   * Partial", and only Incomplete makes a section start open. The check state `incomplete` is a
   * separate thing that a person picks for a single check.
   */
  readonly status: 'Available' | 'Partial' | 'Incomplete';
  /** What a test needs, and what is missing or was never tried. In step with `docs/limits.md`. */
  readonly requirements: string;
  /** Exported results name a check by its position. */
  readonly checks: readonly string[];
};

/**
 * The order of the sections matters only on screen, but the order of the checks inside one is part
 * of the result keys. A new check put first under Live would move "Step through its slides with
 * the keyboard." from `Live:1` to `Live:2`, and an older export would then be read against the
 * wrong text; adding at the end avoids that. Texts within a section must differ, since each is a
 * React key. The browser test relies on the uDMX check, on Audio's status and third check, and on
 * exactly one Incomplete section.
 */
export const featureChecklistSections: readonly FeatureChecklistSection[] = [
  {
    section: 'Live',
    status: 'Available',
    requirements: 'Needs nothing but this computer. A second display shows what the congregation would see.',
    checks: [
      'Choose a song, see it in Preview, and TAKE it to Program.',
      'Step through its slides with the keyboard.',
      'Change the background while the words stay.',
      'Fade to black, and bring the picture back.',
    ],
  },
  {
    section: 'Library',
    status: 'Available',
    requirements:
      'Scripture comes from the Bibles that are installed on this computer. Uploaded films play without sound and aren’t converted: one that the browser can’t play isn’t shown.',
    checks: [
      'Look up a passage, and add it to a playlist.',
      'Write a song, and find it again by its title.',
      'Upload a picture and a film, and show both.',
    ],
  },
  {
    section: 'Compositor / capture / LUT',
    status: 'Available',
    requirements:
      'Needs a camera, and a graphics card for moving pictures under a grade, LUT or key. Never tried with a real camera, green wall or graphics card; network cameras and web links are 720p at 15 pictures a second, without sound.',
    checks: [
      'Add a lower third, move and resize it, and undo that.',
      'Put a camera or a shared window on Program.',
      'Find a network camera, move it, and recall a preset.',
      'Apply a LUT and a grade to a layer.',
      'Remove a camera’s background.',
    ],
  },
  {
    section: 'Screens',
    status: 'Partial',
    requirements:
      'Needs a second display; a receiver on another device needs CORVELLAN_NETWORK_ADDRESS. Tried on virtual displays only; windows opened in Screens close when a display comes or goes, and network cameras and web links don’t reach receivers.',
    checks: [
      'Send Program to the second display.',
      'Show a stage screen with a layout of its own.',
      'Give two screens different pictures.',
      'Open an output on another device of the network.',
      'Unplug a display, and plug it in again.',
    ],
  },
  {
    section: 'Audio',
    status: 'Partial',
    requirements:
      'Needs a microphone and headphones; more than two channels of a device, and VST3 plug-ins, need the desktop program on Linux. Tried with virtual sound devices only, never with a real desk or by ear.',
    checks: [
      'Start the mixer, and hear a microphone on its strip.',
      'Route a strip to a bus and to the headphones.',
      'Add a built-in effect and a VST3 plug-in, and bypass each.',
      'Record a multitrack take, and play it back.',
      'Arrange a song with an instrument, save it, and open it again.',
    ],
  },
  {
    section: 'Streaming / recording',
    status: 'Partial',
    requirements:
      'Needs ffmpeg, a server’s address and a key; connecting an account needs your own app at the platform. Tried against a local server, never against the real platforms or with a graphics card’s encoder.',
    checks: [
      'Go live to a private destination, and watch it there.',
      'Check at the destination that sound and picture agree.',
      'Send to two destinations at once.',
      'Record, and play the saved file.',
      'Invite a guest, and bring them on air.',
    ],
  },
  {
    section: 'AI',
    status: 'Partial',
    requirements:
      'Pictures need your own key in CORVELLAN_AI_KEY, and cost money; that call has never met the real provider. The AI Studio makes no videos, and agents need the desktop program.',
    checks: [
      'Make a picture from a description.',
      'Use that picture in a layer.',
      'Let an agent take a cue through AI Agent Control.',
      'End the agent’s access, and see its next command refused.',
    ],
  },
  {
    section: 'MIDI / OSC / timecode',
    status: 'Partial',
    requirements:
      'Needs a MIDI controller, and the lighting companion for OSC. Tried with virtual ports and made-up timecode, never with a real controller; LTC is read from recordings only.',
    checks: [
      'Teach a button of the controller to TAKE.',
      'Teach a fader, and see the controller follow the screen.',
      'Export the MIDI mappings, and import them again.',
      'Recall a lighting scene by OSC.',
      'Watch incoming MIDI timecode lock, and get lost when it stops.',
    ],
  },
  {
    section: 'Lighting authoring',
    status: 'Available',
    requirements:
      'Needs no light: a show plays in simulation, and one that has a light with named choices, such as gobos, only there. Only a few generic fixtures are included until the fixture library is fetched with npm run fixtures.',
    checks: [
      'Patch a light, and move its faders.',
      'Save a scene, and recall it with a fade.',
      'Play a cue list with GO.',
      'Run an effect on a group.',
      'Import a fixture’s file, or describe it channel by channel.',
      'Place the lights in the 3D stage view.',
    ],
  },
  {
    section: 'Physical lighting / Hue',
    status: 'Partial',
    requirements:
      'Needs the lighting companion and your lights, and CORVELLAN_HUE_HARDWARE=1 for Hue; output turns on by itself once an interface and a show are ready. sACN and Art-Net were heard by a software receiver; no real USB interface, Hue bridge or smart lamp was ever tried.',
    checks: [
      'Send a scene over sACN.',
      'Send a scene over Art-Net.',
      'Send a scene through a USB interface.',
      'Pull the grand master, and press blackout.',
      'Choose Output Off, restart, and see that it stays off.',
      'Find a WLED or LIFX lamp, and dim it.',
      'Connect a Tuya bulb, and change its color.',
      'Pair a Hue bridge, and fade to a look.',
    ],
  },
  {
    section: 'Account / recovery',
    status: 'Available',
    requirements:
      'Accounts lie on this computer, and no e-mail is sent: a password link is written to a file that only its owner can read. Backups need the administrator’s password.',
    checks: [
      'Create an account, sign out, and sign in again.',
      'Ask for a password link, and use it once.',
      'Save a project, and open it after a restart.',
      'Make a backup, and read it back with npm run restore.',
    ],
  },
  {
    section: 'Unfinished integrations',
    status: 'Incomplete',
    requirements:
      'No installer is built: the program runs from source, and was tried on Linux only. uDMX interfaces have no driver, and there is no ASIO input.',
    checks: [
      'Install and update the program on Windows or a Mac.',
      'Drive lights through a uDMX interface.',
      'Capture a desk through its ASIO driver.',
    ],
  },
];
