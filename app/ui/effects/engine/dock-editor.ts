import type { Vst3Bridge, Vst3EditorDockReply } from '../../../shared/vst3-request.ts';
import { Alarm } from '../../../shared/waiting.ts';
import { editorPlace } from './editor-place.ts';

const PLACING_MS = 100;

type Docking = {
  readonly chain: string;
  readonly index: number;
  readonly placeholder: HTMLElement;
  onDocked(reply: Vst3EditorDockReply): void;
  /** It isn't tried again. */
  onFailure(problem: unknown): void;
};

/** Keeps a plug-in's own editor over the placeholder, wherever that moves, until the returned function is called. */
export function dockEditor(
  bridge: Vst3Bridge,
  { chain, index, placeholder, onDocked, onFailure }: Docking,
): () => void {
  const hide = () => bridge({ op: 'editor-dock', chain, index, hide: true }).catch(() => {});
  const again = new Alarm();
  let isShown = false;
  let ended = false;

  async function place(): Promise<void> {
    const where = editorPlace(placeholder);
    try {
      const reply = where && (await bridge({ op: 'editor-dock', chain, index, ...where }));
      if (!reply && isShown) await hide();
      isShown = reply !== undefined;
      // The host may have looked for the window longer than the last request to hide took.
      if (ended) return void (isShown && hide());
      if (reply) onDocked(reply);
    } catch (problem) {
      // A popped-out window that has just closed is no failure of the editor.
      const hasMoved = editorPlace(placeholder)?.windowKey !== where?.windowKey;
      if (ended) return;
      if (!hasMoved) return onFailure(problem);
    }
    again.set(PLACING_MS, place);
  }

  void place();
  return () => {
    ended = true;
    again.stop();
    void hide();
  };
}
