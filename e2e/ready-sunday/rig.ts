import type { LightingCue, LightingEffect } from '../../app/shared/lighting/collections.ts';
import { type LightingShow, newLightingShow, type PatchedFixture } from '../../app/shared/lighting/show.ts';
import type { StagePlacement } from '../../app/shared/lighting/stage-placement.ts';
import { defaultStageRoom, type RoomObject } from '../../app/shared/lighting/stage-room.ts';

type Color = readonly [red: number, green: number, blue: number];

const amber: Color = [1, 0.45, 0.08];
const warm: Color = [1, 0.72, 0.4];
const white: Color = [1, 1, 0.95];
const blue: Color = [0.08, 0.2, 1];
const violet: Color = [0.5, 0.1, 1];
const rose: Color = [1, 0.12, 0.35];

const hung: StagePlacement = { x: 0, y: 5.6, z: 0.8, yaw: 0, pitch: -58, beamAngle: 24, panRange: 0, tiltRange: 0 };

const light = (
  name: string,
  group: string,
  profileId: string,
  address: number,
  place: Partial<StagePlacement>,
): PatchedFixture => {
  const stagePlacement = { ...hung, ...place };
  const { x, z } = stagePlacement;
  const id = name.toLowerCase().replaceAll(' ', '-');
  return { id, name, group, profileId, universe: 1, address, x: 0.5 + x / 12, y: Math.min(1, z / 8), stagePlacement };
};

const faces = ['Face left', 'Face right'].map((name, side) =>
  light(name, 'Front', 'generic-dimmer', 1 + side, { x: 5 * side - 2.5, z: 8, yaw: 180, pitch: -48, beamAngle: 30 }),
);
const wash = [1, 2, 3, 4].map((place) =>
  light(`Wash ${place}`, 'Wash', 'generic-3', 3 * place + 7, { x: 2.6 * place - 6.5 }),
);
const floor = ['Floor left', 'Floor right'].map((name, side) =>
  light(name, 'Floor', 'generic-3', 31 + 3 * side, {
    ...{ x: 9 * side - 4.5, y: 0.8, z: 0.7, beamAngle: 16 },
    ...{ yaw: side ? -35 : 35, pitch: 42 },
  }),
);

const objects: readonly RoomObject[] = [
  { kind: 'truss', name: 'Back truss', x: 0, y: 5.7, z: 0.8, width: 10, height: 0.3, depth: 0.3, color: '#6b7280' },
  { kind: 'screen', name: 'Screen', x: 0, y: 2.6, z: 0.1, width: 4.6, height: 2.6, depth: 0.1, color: '#1f3a5f' },
  { kind: 'box', name: 'Pulpit', x: -1.8, y: 0.6, z: 4.6, width: 0.7, height: 1.1, depth: 0.5, color: '#7a5533' },
  { kind: 'speaker', name: 'PA left', x: -5.6, y: 3.2, z: 5, width: 0.5, height: 1.4, depth: 0.5, color: '#2b2f36' },
  { kind: 'speaker', name: 'PA right', x: 5.6, y: 3.2, z: 5, width: 0.5, height: 1.4, depth: 0.5, color: '#2b2f36' },
].map((object, place) => ({ ...object, id: `object-${place}`, yaw: 0 }) as RoomObject);

/** The look of each part of the service: how bright the faces are, and the colours of the wash, in turn, and of the floor. */
const looks = {
  Welcome: { faces: 0.8, wash: [warm, amber], floor: amber },
  Praise: { faces: 0.55, wash: [rose, amber, violet, blue], floor: rose },
  Worship: { faces: 0.35, wash: [blue, violet], floor: violet },
  Scripture: { faces: 0.7, wash: [blue, white], floor: blue },
  Sermon: { faces: 1, wash: [warm], floor: warm },
  Prayer: { faces: 0.2, wash: [violet, blue], floor: blue },
} as const satisfies Record<string, { faces: number; wash: readonly Color[]; floor: Color }>;

const colored = ([red, green, blue]: Color, intensity: number) => ({ intensity, red, green, blue });

const scenes = Object.entries(looks).map(([name, look]) => ({
  ...{ id: name.toLowerCase(), name, fadeMs: 2500, favorite: true },
  look: Object.fromEntries([
    ...faces.map(({ id }) => [id, { intensity: look.faces }]),
    ...wash.map(({ id }, place) => [id, colored(look.wash[place % look.wash.length] ?? white, 0.9)]),
    ...floor.map(({ id }) => [id, colored(look.floor, 0.7)]),
  ]),
}));

const order = ['Welcome', 'Praise', 'Worship', 'Scripture', 'Sermon', 'Prayer', 'Praise'] as const;

const cues = order.map(
  (name, place): LightingCue => ({
    ...{ id: `cue-${place + 1}`, number: String(place + 1), name, sceneId: name.toLowerCase() },
    ...{ fadeMs: 3000, delayMs: 0, followMs: null, block: false },
  }),
);

const rainbow: LightingEffect = {
  ...{ id: 'slow-rainbow', name: 'Slow rainbow', fixtureIds: wash.map(({ id }) => id) },
  ...{ attribute: 'red', waveform: 'rainbow', bpm: 4, low: 0, high: 1, spread: 0.5, reverse: false },
};

/** Eight lights on universe 1, a scene for each part of the service, and the list that plays them. */
export const rig: LightingShow = {
  ...newLightingShow(),
  name: 'Grace Church',
  stageRoom: { ...defaultStageRoom, depth: 11, objects },
  fixtures: [...faces, ...wash, ...floor],
  scenes,
  cueLists: [{ id: 'service', name: 'Sunday service', tracking: false, cues }],
  effects: [rainbow],
};
