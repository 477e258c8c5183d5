export const singerRoles = ['lead', 'crowd', 'music'] as const;

/** Who sings a line. */
export type SingerRole = (typeof singerRoles)[number];

const MARKER =
  /^\s*#\s*(?:(lead|leader|solo)|(crowd|congregation|all|everyone)|(?:music|instrumental|band))\b\s*[:/-]?\s*/i;

/** The role that a line such as `#Lead` or `#Crowd: Amen` sets from there on. */
export function detectSingerRole(line: string): SingerRole | undefined {
  const marker = MARKER.exec(line);
  if (!marker) return undefined;
  if (marker[1]) return 'lead';
  return marker[2] ? 'crowd' : 'music';
}

export function stripRoleMarker(line: string): string {
  return line.replace(MARKER, '');
}

export function singerRoleLabel(role: SingerRole): string {
  if (role === 'lead') return 'Lead';
  return role === 'crowd' ? 'Crowd' : 'Music';
}

/** Their signs, as lines of 2 on a square of 24: the page and the stream draw the same. */
export const singerSigns: Readonly<Record<SingerRole, string>> = {
  lead: 'M12 2.5a3 3 0 0 1 3 3v6a3 3 0 0 1-6 0v-6a3 3 0 0 1 3-3ZM5 11a7 7 0 0 0 14 0M12 18v3.5',
  crowd:
    'M9 4a3.5 3.5 0 1 1 0 7 3.5 3.5 0 1 1 0-7ZM2.5 20a6.5 6.5 0 0 1 13 0M16 4.4a3.5 3.5 0 0 1 0 6.2M18.2 14.4a6.5 6.5 0 0 1 3.3 5.6',
  music: 'M9 18V5.5L20 3v13M9 18a3 3 0 1 1-6 0 3 3 0 1 1 6 0ZM20 16a3 3 0 1 1-6 0 3 3 0 1 1 6 0Z',
};
