/*
 * Takes the host's requests from the bridge, queues them in state and draws the first. Every
 * request gets a promise that its dialog's answer resolves; the same step removes it, which brings
 * up the next.
 */
import { useEffect, useState } from 'react';
import type { DesktopBridge } from '../../../shared/bridge.ts';
import { Endings } from '../../../shared/endings.ts';
import type { FileChoice, MessageBox } from '../../../shared/host-dialogs.ts';
import { FileDialog } from './file-dialog.tsx';
import { MessageBoxDialog } from './message-box-dialog.tsx';

type Asked = { readonly box: MessageBox } | { readonly choice: FileChoice };

type Question = Asked & { readonly id: number; readonly settle: (answer?: string) => void };

/** The host's boxes and file dialogs, one at a time in the order of asking. */
export function HostQuestions({ bridge }: { readonly bridge: DesktopBridge }) {
  const [questions, setQuestions] = useState<readonly Question[]>([]);

  useEffect(() => {
    let lastId = 0;
    const ask = (asked: Asked) =>
      new Promise<string | undefined>((resolve) => {
        const id = ++lastId;
        const settle = (answer?: string) => {
          // settle runs long after it was made, so it filters the queue as it is then, not as it
          // was at the time of asking.
          setQuestions((waiting) => waiting.filter((question) => question.id !== id));
          resolve(answer);
        };
        setQuestions((waiting) => [...waiting, { ...asked, id, settle }]);
      });
    return new Endings([
      bridge.answer('message-box', async (box) => (await ask({ box })) ?? box.cancel),
      bridge.answer('choose-file', (choice) => ask({ choice })),
      bridge.answer('withdraw-questions', (message) => {
        // A message removes the boxes with that text and leaves file dialogs alone. Without a
        // message the whole queue goes.
        const isLeft = (one: Question) => message !== undefined && !('box' in one && one.box.message === message);
        setQuestions((waiting) => waiting.filter(isLeft));
      }),
    ]).end;
  }, [bridge]);

  const [first] = questions;
  // The id as key gives two questions of the same kind in a row a fresh dialog each.
  if (!first) return null;
  if ('box' in first) return <MessageBoxDialog key={first.id} box={first.box} onAnswer={first.settle} />;
  return <FileDialog key={first.id} choice={first.choice} folders={bridge.folders} onAnswer={first.settle} />;
}
