import { createContext, useContext } from 'react';
import { useSelected } from '../../shell/views/use-shell.ts';
import { type LayerPlace, placeInSight } from '../operations/edited-layer.ts';

/** For an editor that stays with its copy of a layer while Preview goes on. */
export const EditedPlace = createContext<LayerPlace | undefined>(undefined);

/** The copy of a layer that the controls below an editor change. */
export function useLayerPlace(): LayerPlace {
  const inSight = useSelected(placeInSight);
  return useContext(EditedPlace) ?? inSight;
}
