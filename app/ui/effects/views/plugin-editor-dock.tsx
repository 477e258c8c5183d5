/*
 * Shows the controls of one VST3 plug-in in a strip's chain. The dock follows the chain through
 * `usePlugins` and decides between a notice, a spinner and the controls. `Controls` then hands the
 * bridge a placeholder element for the plug-in's own editor and offers parameter sliders below it.
 * If docking fails, a notice takes the placeholder's place and the sliders are opened.
 */
import { X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { Button, Disclosure, Icon, Notice, Spinner } from '../../kit/index.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { dockEditor } from '../engine/dock-editor.ts';
import type { Vst3Rack } from '../engine/vst3-rack.ts';
import { PluginParameters } from './plugin-parameters.tsx';
import css from './plugins.module.css';
import { usePlugins } from './use-rack.ts';

/** `label`: the strip's name. */
export type Vst3EditorSelection = { readonly id: string; readonly index: number; readonly label: string };

type PluginEditorDockProps = {
  readonly rack: Vst3Rack;
  readonly selection: Vst3EditorSelection;
  readonly onClose: () => void;
};

/** The pane in which the host stands a plug-in's own editor. */
export function PluginEditorDock({ rack, selection: { id, index, label }, onClose }: PluginEditorDockProps) {
  const { list, process, trouble } = usePlugins(rack, id);
  // The selection holds a position, which may have no insert any more. `insert` is then undefined:
  // the heading says so, and neither notices nor controls are drawn.
  const insert = list[index];
  // Without a bridge there is nothing to edit with, so that message goes before whatever trouble
  // the chain reports.
  const problem = rack.library.bridge ? trouble : 'VST3 editing requires Corvellan Desktop';
  // The arrow has no braces on purpose of its result: whatever `prepareEditor` returns is what
  // React gets as the cleanup.
  useEffect(() => rack.prepareEditor(id), [rack, id]);
  return (
    <section className={css.dock} aria-label="Plugin editor">
      <header>
        <h3>
          {label} / {insert?.name ?? 'Effect removed'}
        </h3>
        <Button tone="quiet" icon title="Close effect controls" aria-label="Close effect controls" onClick={onClose}>
          <Icon of={X} />
        </Button>
      </header>
      {insert && problem && <Notice tone="error">{problem}</Notice>}
      {insert && trouble && rack.library.bridge && (
        <p className={css.note}>
          To try it again, press “Retry skipped plugins” under Tools in Audio, then right-click the effect and choose
          “Reload effect”.
        </p>
      )}
      {insert && !problem && !process && <Spinner>Loading effect controls…</Spinner>}
      {insert && !problem && process && (
        <Controls key={`${id} ${index} ${insert.classId}`} {...{ rack, process, index }} chainId={id} />
      )}
    </section>
  );
}

type ControlsProps = {
  readonly rack: Vst3Rack;
  readonly chainId: string;
  readonly index: number;
  /**
   * Used here only for its identity: a different object makes the effect dock the editor again.
   */
  readonly process: object;
};

/**
 * Mounted under a key of chain, index and class id, so another plug-in in the same place starts
 * without the size or failure of the one before.
 */
function Controls({ rack, chainId, index, process }: ControlsProps) {
  const place = useRef<HTMLDivElement>(null);
  const [size, setSize] = useState<{ readonly width: number; readonly height: number }>();
  // The failure is stored with the process it happened in. Once another process takes over, the
  // comparison below no longer matches and the placeholder comes back in the same render, in time
  // for the effect to find it.
  const [failed, setFailed] = useState<{ readonly process: object; readonly sentence: string }>();
  const failure = failed?.process === process && failed.sentence;

  useEffect(() => {
    const { bridge } = rack.library;
    if (!bridge || !place.current) return;
    // The first report only sets the starting count. Without that, merely opening an editor with
    // earlier edits would be noted as an edit.
    let seenEdits: number | undefined;
    return dockEditor(bridge, {
      chain: chainId,
      index,
      placeholder: place.current,
      onDocked({ width, height, edits }) {
        // A difference of up to one pixel keeps the old object, and React then has no new state to
        // draw. From 800 × 600, a report of 801 × 600 is ignored, while 801 × 601 is about 1.41
        // away and is taken.
        setSize((was) => (was && Math.hypot(was.width - width, was.height - height) <= 1 ? was : { width, height }));
        if (seenEdits !== undefined && edits !== seenEdits) rack.noteEdit(chainId);
        seenEdits = edits;
      },
      onFailure(problem) {
        setFailed({ process, sentence: sentenceOf(problem, 'The editor could not be opened') });
        // While no sound runs, only a question tells that the plug-in has died: then the sliders are of no use either.
        rack.captureChain(chainId).catch(() => {});
      },
    });
  }, [rack, chainId, index, process]);

  return (
    <div className={css.controls}>
      {failure ? (
        <Notice>{failure}. Use the parameter controls below.</Notice>
      ) : (
        <div ref={place} className={css.placeholder} style={size}>
          {!size && <Spinner>Loading effect controls…</Spinner>}
        </div>
      )}
      <Disclosure title="Effect parameters" open={failure ? true : undefined}>
        <PluginParameters {...{ rack, chainId, index }} />
      </Disclosure>
    </div>
  );
}
