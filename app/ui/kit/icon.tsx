import type { LucideIcon } from 'lucide-react';

/** A drawing of the icon library at the one size. It says nothing to a screen reader: the control around it has the words. */
export function Icon({ of: Drawing }: { readonly of: LucideIcon }) {
  return <Drawing size={16} strokeWidth={1.75} aria-hidden="true" />;
}
