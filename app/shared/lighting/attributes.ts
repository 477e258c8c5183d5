export const colorAttributes = ['red', 'green', 'blue', 'white', 'amber', 'uv'] as const;
const namedAttributes = ['intensity', ...colorAttributes, 'pan', 'tilt', 'zoom', 'iris'] as const;

/** What a channel controls. Lights that are patched channel by channel have numbered ones. */
export type FixtureAttribute = (typeof namedAttributes)[number] | `channel${number}`;

export const manualChannelAttributes = Array.from(
  { length: 64 },
  (_, index): FixtureAttribute => `channel${index + 1}`,
);

export const fixtureAttributes: readonly FixtureAttribute[] = [...namedAttributes, ...manualChannelAttributes];

const among = (attributes: readonly FixtureAttribute[]) => {
  const known = new Set<unknown>(attributes);
  return (value: unknown): value is FixtureAttribute => known.has(value);
};

export const isFixtureAttribute = among(fixtureAttributes);
export const isManualChannelAttribute: (value: unknown) => boolean = among(manualChannelAttributes);
export const isColorAttribute: (value: unknown) => boolean = among(colorAttributes);

/** How a look names a slot of named choices. */
export const discreteAttribute = (slot: number): string => `discrete-${slot}`;
