/** Who sings a line. */
export type SingerRole = 'lead' | 'crowd' | 'music';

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
