import { lazyView } from '../kit/lazy-view.ts';
import type { Area } from '../shell/area.ts';

/** The owner's side of the service. Only the administrator gets its tab. */
export const admin: Area = {
  name: 'admin',
  slots: { 'admin-panels': lazyView(() => import('./views/admin-panels.tsx')) },
};
