import { lazyView } from '../kit/lazy-view.ts';
import type { Area } from '../shell/area.ts';

const opener = lazyView(() => import('./views/ptz-cameras-button.tsx'));

/** Pictures that come over the network: cameras that the operator frames, and web links. */
export const cameras: Area = {
  name: 'cameras',
  slots: {
    'background-tools': opener,
    'camera-tools': opener,
    'quick-edit-layer': lazyView(() => import('./views/quick-edit-web-link.tsx')),
    'selected-layer-source': lazyView(() => import('./views/selected-web-link.tsx')),
  },
};
