const manualChannels = Array.from({ length: 64 }, (_, index) => `channel${index + 1}`);

/** Everything that a channel of a light can control. */
export const fixtureAttributes: readonly string[] = [
  ...['intensity', 'red', 'green', 'blue', 'white', 'amber', 'uv', 'pan', 'tilt', 'zoom', 'iris'],
  ...manualChannels,
];

/** How the lighting console stands around its show: what is selected and set, and what its forms hold. */
export const defaultConsoleWorkspace = () => ({
  section: 'Live Console',
  selected: [],
  programmer: {},
  groupLevels: {},
  master: 1,
  blackout: false,
  advanced: false,
  worksheetOpen: false,
  sceneName: 'New scene',
  fadeMs: 1500,
  fadeCurve: 'linear',
  includeDiscrete: true,
  mask: fixtureAttributes,
  profileId: 'generic-dimmer',
  universe: 1,
  fixtureName: 'Fixture 1',
  group: 'Stage',
  query: '',
  profileJson: '',
});
