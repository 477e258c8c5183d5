import { type ReactNode, useEffect, useState } from 'react';
import { type CoreProcessor, isCoreProcessor } from '../model/processors.ts';
import { type Edited, EffectLibrary, type EffectLibraryProps } from './effect-library.tsx';
import { PluginEditorDock } from './plugin-editor-dock.tsx';
import { ProcessorEditor } from './processor-editor.tsx';
import css from './track-effects.module.css';
import { useChain } from './use-rack.ts';

export type ChainDeskProps = Omit<EffectLibraryProps, 'edited' | 'onEdit'> & {
  readonly coreEditor?: (key: CoreProcessor) => ReactNode;
  /** dB: the most that the strip's own processors turn down. */
  readonly coreReduction?: () => number;
};

/** What an effects window holds: the chain, and beside it the editor of what was chosen there. */
export default function ChainDesk({ coreEditor, coreReduction, ...library }: ChainDeskProps) {
  const { rack, plugins, stripId, label, isReturn } = library;
  const [instance, edit] = useState<Edited>();
  useEffect(() => plugins.prepareEditor(stripId), [plugins, stripId]);
  const chain = useChain(rack, stripId);
  // An undo or a preset may have taken it away.
  const isThere =
    typeof instance === 'string' && (isCoreProcessor(instance) || chain.some(({ id }) => id === instance));
  return (
    <div className={css.desk}>
      <EffectLibrary {...library} edited={instance} onEdit={edit} />
      <div className={css.pane}>
        {typeof instance === 'number' ? (
          <PluginEditorDock
            rack={plugins}
            selection={{ id: stripId, index: instance, label }}
            onClose={() => edit(undefined)}
          />
        ) : isThere ? (
          <ProcessorEditor {...{ rack, coreReduction, isReturn }} selection={{ id: stripId, instance, label }}>
            {isCoreProcessor(instance) && coreEditor?.(instance)}
          </ProcessorEditor>
        ) : (
          <p className={css.nothing}>Select an effect to edit its controls.</p>
        )}
      </div>
    </div>
  );
}
