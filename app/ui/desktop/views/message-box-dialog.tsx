import { useRef } from 'react';
import type { MessageBox } from '../../../shared/host-dialogs.ts';
import { Button, Dialog } from '../../kit/index.ts';

type MessageBoxProps = { readonly box: MessageBox; readonly onAnswer: (button: string) => void };

/** One of the host's questions. A warning's way on is amber: something is lost by it. */
export function MessageBoxDialog({ box, onAnswer }: MessageBoxProps) {
  const { kind, message, detail, buttons, preferred, cancel } = box;
  const focus = useRef<HTMLButtonElement>(null);
  const main = buttons.find((name) => name !== cancel);
  const tone = kind === 'warning' ? 'warn' : 'primary';
  // As in every dialog here: the way out first, the main action last.
  const row = [cancel, ...buttons.filter((name) => name !== cancel).toReversed()];
  return (
    <Dialog
      open
      title={message}
      initialFocus={focus}
      onClose={() => onAnswer(cancel)}
      actions={row.map((name) => (
        <Button
          key={name}
          ref={name === preferred ? focus : undefined}
          tone={name === main ? tone : 'plain'}
          // The next question takes this one's place: a double click or a key held down must not answer it unread.
          onClick={({ detail: clicks }) => clicks < 2 && onAnswer(name)}
          onKeyDown={(press) => press.repeat && press.preventDefault()}
        >
          {name}
        </Button>
      ))}
    >
      {detail}
    </Dialog>
  );
}
