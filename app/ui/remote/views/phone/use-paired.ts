import { createContext, useContext, useState } from 'react';
import type { RemoteCommand } from '../../../../shared/remote-command.ts';
import type { RemoteAreaView } from '../../../../shared/remote-state.ts';
import type { Paired } from '../../engine/phone/phone.ts';

export type AreaProps = { readonly view: RemoteAreaView };

export const PairedContext = createContext<Paired | null>(null);

export function usePaired(): Paired {
  const paired = useContext(PairedContext);
  if (!paired) throw new Error('No pairing above this view');
  return paired;
}

/** What a press of the cues asks for, by what its phone's earlier presses have left. */
export type CueCommand = (view: RemoteAreaView) => RemoteCommand;

/** For one control: whether something that it sent is still under way, and how it sends. */
export function useSend() {
  const { link } = usePaired();
  const [count, setCount] = useState(0);
  async function send(command: RemoteCommand | CueCommand): Promise<void> {
    setCount((before) => before + 1);
    await (typeof command === 'function' ? link.follow(command) : link.send(command));
    setCount((before) => before - 1);
  }
  return [count > 0, send] as const;
}
