/*
 * Picks at most one notice about the network, the most pressing first: a problem hides the other
 * two, and being offline hides the advice about the phone's warning.
 */
import type { NetworkReach } from '../../../shared/network-reach.ts';
import { Notice } from '../../kit/index.ts';

/** Beside a link for other devices: what stands between a phone and this computer. */
export function ReachNotes({ reach: { problem, isOffline, isSelfSigned } }: { readonly reach: NetworkReach }) {
  if (problem) return <Notice tone="error">{problem}</Notice>;
  if (isOffline) {
    return (
      <Notice tone="warn">
        This computer is in no local network, so the link works on this computer only. Join the building’s Wi-Fi or plug
        in its cable.
      </Notice>
    );
  }
  // With no problem, a network and no self-signed certificate, nothing is drawn.
  return (
    isSelfSigned && (
      <Notice>
        The phone warns once that the connection is not private. Tap “Advanced”, then “Proceed”; on an iPhone “Show
        Details”, then “visit this website”.
      </Notice>
    )
  );
}
