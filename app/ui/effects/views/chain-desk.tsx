import { type ReactNode, useState } from 'react';
import { type CoreProcessor, isCoreProcessor } from '../model/processors.ts';
import { EffectLibrary, type EffectLibraryProps } from './effect-library.tsx';
import { ProcessorEditor } from './processor-editor.tsx';
import css from './track-effects.module.css';
import { useChain } from './use-rack.ts';

export type ChainDeskProps = Omit<EffectLibraryProps, 'edited' | 'onEdit'> & {
  readonly coreEditor?: (key: CoreProcessor) => ReactNode;
};

/** What an effects window holds: the chain, and beside it the editor of what was chosen there. */
export default function ChainDesk({ coreEditor, ...library }: ChainDeskProps) {
  const { rack, stripId, label } = library;
  const [instance, edit] = useState<string>();
  const chain = useChain(rack, stripId);
  // An undo or a preset may have taken it away.
  const isThere = instance !== undefined && (isCoreProcessor(instance) || chain.some(({ id }) => id === instance));
  return (
    <div className={css.desk}>
      <EffectLibrary {...library} edited={instance} onEdit={edit} />
      <div className={css.pane}>
        {isThere ? (
          <ProcessorEditor rack={rack} selection={{ id: stripId, instance, label }}>
            {isCoreProcessor(instance) && coreEditor?.(instance)}
          </ProcessorEditor>
        ) : (
          <p className={css.nothing}>Select an effect to edit its controls.</p>
        )}
      </div>
    </div>
  );
}
