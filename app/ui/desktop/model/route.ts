/**
 * Picks a window's route from its address: the backgrounds path wins, then output=program in the
 * query, then the admin path.
 */
export type Route = 'program' | 'backgrounds' | 'admin' | 'app';

/** What a window shows, by its address. */
export function chosenRoute({ pathname, search }: { readonly pathname: string; readonly search: string }): Route {
  if (pathname === '/desktop-backgrounds') return 'backgrounds';
  if (/[?&]output=program(&|$)/.test(search)) return 'program';
  return pathname === '/admin' ? 'admin' : 'app';
}
