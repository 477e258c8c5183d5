/** For every new record of a show, whatever its kind. By it, `withProfiles` knows a profile that came with a light. */
export const newLightId = (): string => `light-${crypto.randomUUID()}`;
