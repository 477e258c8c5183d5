import { lazy } from 'react';
import type { Area } from '../shell/area.ts';

const opener = lazy(() => import('./views/ptz-cameras-button.tsx'));

/** Pictures that come over the network: cameras that the operator frames, and web links. */
export const cameras: Area = {
  name: 'cameras',
  slots: {
    'background-tools': opener,
    'camera-tools': opener,
    'quick-edit-layer': lazy(() => import('./views/quick-edit-web-link.tsx')),
    'selected-layer-source': lazy(() => import('./views/selected-web-link.tsx')),
  },
};
