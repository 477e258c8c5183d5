import { type SingerRole, singerRoleLabel, singerSigns } from '../model/singer-role.ts';

/** Who sings the line behind it. As high as the letters around it. */
export function SingerRoleIcon({ role }: { readonly role: SingerRole }) {
  return (
    <svg
      role="img"
      aria-label={singerRoleLabel(role)}
      className={`song-role-icon ${role}`}
      width="1em"
      height="1em"
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={2}
      strokeLinecap="round"
      strokeLinejoin="round"
    >
      <path d={singerSigns[role]} />
    </svg>
  );
}
