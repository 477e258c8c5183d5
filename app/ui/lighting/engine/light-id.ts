/** For every new record of a show, whatever its kind. */
export const newLightId = (): string => `light-${crypto.randomUUID()}`;
