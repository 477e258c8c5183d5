import { useEffect, useState } from 'react';
import { Badge } from '../../kit/index.ts';
import { formatDuration } from '../../program/model/timer-display.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import type { Delivery } from '../model/delivery.ts';

export const sendStateWords = { off: 'OFF', sending: 'SENDING', warning: 'CHECK FEED', reconnecting: 'RECONNECTING' };

export const deliveryWords: Readonly<Record<Delivery['state'], string>> = {
  connecting: 'Connecting',
  sending: 'Sending',
  slow: 'Too slow',
  failed: 'Failed',
};

/** How the stream fares while it is live; otherwise its children. Red is left to the board and the button. */
export function SendBadge({ children }: { readonly children: string }) {
  const health = useSelected(({ streaming }) => streaming.live && streaming.health);
  if (!health) return <Badge>{children}</Badge>;
  return <Badge tone={health === 'sending' ? 'plain' : 'warn'}>{sendStateWords[health]}</Badge>;
}

/** The time since a moment of the wall clock. */
export function Elapsed({ since }: { readonly since: number }) {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const tick = () => setNow(Date.now());
    const timer = setInterval(tick, 500);
    tick();
    return () => clearInterval(timer);
  }, []);
  return formatDuration(Math.max(0, Math.floor((now - since) / 1000)));
}
