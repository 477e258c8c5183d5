import { useContext } from 'react';
import { Loading } from '../../kit/loading.tsx';
import type { SlotName } from '../../slots.ts';
import { EnginesContext } from './use-engine.ts';

/** A place in one area's view that other areas fill. */
export function Slot({ name }: { readonly name: SlotName }) {
  return useContext(EnginesContext)?.areas.map(({ name: area, slots }) => {
    const View = slots?.[name];
    return (
      View && (
        <Loading key={area}>
          <View />
        </Loading>
      )
    );
  });
}
