/*
 * Carries scene ids through the browser's drag and drop: begin writes them with a token into the
 * drag data, and a folder's handlers read them back and pass them to move.
 */
import { type DragEvent, useState } from 'react';
import { isListOf, isText } from '../../../../shared/check.ts';
import { asRecord } from '../../../../shared/record.ts';
import { useConsole } from '../use-desk.ts';

const TYPE = 'application/x-corvellan-scenes';

/** Scenes that are dragged onto a folder. One from another window's library is ignored: its ids mean another show. */
export function useSceneDrag(move: (ids: readonly string[], folderId: string) => void) {
  const desk = useConsole();
  // Made once for each mounted hook, so begin and target must come from the same call of
  // useSceneDrag.
  const [token] = useState(() => crypto.randomUUID());

  const read = (text: string): readonly string[] | undefined => {
    try {
      const { token: theirs, ids } = asRecord(JSON.parse(text));
      const isOurs = theirs === token && isListOf(isText)(ids);
      // One unknown id rejects the whole drag.
      return isOurs && ids.every((id) => desk.show.scenes.some((scene) => scene.id === id)) ? ids : undefined;
    } catch {
      return undefined;
    }
  };
  return {
    begin({ dataTransfer }: DragEvent, ids: readonly string[]): void {
      dataTransfer.setData(TYPE, JSON.stringify({ token, ids }));
      dataTransfer.effectAllowed = 'move';
    },
    /** The props of a folder's button. */
    target: (folderId: string) => ({
      onDragOver(drag: DragEvent): void {
        // During dragover the browser reveals the data's types but not its content, so the token
        // can't be checked before the drop. Without preventDefault the browser would refuse the
        // drop.
        if (!drag.dataTransfer.types.includes(TYPE)) return;
        drag.preventDefault();
        drag.dataTransfer.dropEffect = 'move';
      },
      onDrop(drag: DragEvent): void {
        drag.preventDefault();
        const ids = read(drag.dataTransfer.getData(TYPE));
        if (ids) move(ids, folderId);
      },
    }),
  };
}
