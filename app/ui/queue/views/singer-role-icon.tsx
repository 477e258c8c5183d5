import { MicVocal, Music, Users } from 'lucide-react';
import { type SingerRole, singerRoleLabel } from '../model/singer-role.ts';

const signs = { lead: MicVocal, crowd: Users, music: Music };

/** Who sings the line behind it. As high as the letters around it. */
export function SingerRoleIcon({ role }: { readonly role: SingerRole }) {
  const Sign = signs[role];
  return <Sign role="img" aria-label={singerRoleLabel(role)} className={`song-role-icon ${role}`} size="1em" />;
}
