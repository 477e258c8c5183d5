import type { ComponentProps } from 'react';
import type { RemoteCommand } from '../../../../shared/remote-command.ts';
import { Button, type ButtonProps } from '../../../kit/button.tsx';
import { ListRow } from '../../../kit/list-row.tsx';
import { type CueCommand, useSend } from './use-paired.ts';

type Sends = {
  /** Without one the control is disabled. A function makes it at the press. */
  readonly command: RemoteCommand | (() => RemoteCommand) | undefined;
  /** Two taps mean twice, as with lines and points. Any other control waits for the answer to the first. */
  readonly repeats?: boolean;
};

/** What makes a button send its command, and show at once that it is under way. */
export function usePress({ command, repeats }: Sends) {
  const [isUnderWay, send] = useSend();
  return {
    'data-under-way': isUnderWay,
    disabled: !command,
    onClick() {
      if (command && (repeats || !isUnderWay)) void send(typeof command === 'function' ? command() : command);
    },
  };
}

/** The same for one that means the cue which this phone's earlier presses bring to Preview. */
export function useCuePress(command: CueCommand) {
  const [isUnderWay, send] = useSend();
  return { 'data-under-way': isUnderWay, onClick: () => void (isUnderWay || send(command)) };
}

export function Press({ command, repeats, ...button }: Sends & Omit<ButtonProps, 'onClick' | 'disabled'>) {
  return <Button {...button} {...usePress({ command, repeats })} />;
}

export function PressRow({ command, ...row }: Pick<Sends, 'command'> & ComponentProps<typeof ListRow>) {
  return <ListRow {...row} {...usePress({ command })} />;
}
