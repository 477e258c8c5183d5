import type { GuestPeerSignal } from '../../../../shared/guest-room.ts';
import { stopTracks } from '../../../shell/engine/live-track.ts';

export type GuestPeer = {
  readonly pc: RTCPeerConnection;
  /** Fails when the connection refuses what the other end has sent. */
  accept(signal: GuestPeerSignal): Promise<void>;
  offer(): Promise<void>;
  /** It accepts and reports nothing afterwards. */
  close(): void;
};

/** One end of a call. The host offers; the guest answers, with the tracks of `answerWith`. */
export function createGuestPeer(
  iceServers: RTCIceServer[],
  send: (signal: GuestPeerSignal) => Promise<unknown>,
  onStream: (stream: MediaStream) => void,
  onState: (state: RTCPeerConnectionState) => void,
  answerWith?: MediaStream,
): GuestPeer {
  const pc = new RTCPeerConnection({ iceServers });
  const received = new MediaStream();
  /** Candidates may overtake the description that they belong to. */
  const early: RTCIceCandidateInit[] = [];
  const closing = new AbortController();

  pc.ontrack = ({ track }) => {
    received.addTrack(track);
    onStream(received);
  };
  pc.onconnectionstatechange = () => onState(pc.connectionState);
  pc.onicecandidate = ({ candidate }) => {
    if (!candidate?.candidate) return;
    send({ type: 'ice', candidate: { ...candidate.toJSON() } }).catch(
      () => closing.signal.aborted || onState('failed'),
    );
  };

  async function describe(type: 'offer' | 'answer'): Promise<void> {
    const description = await (type === 'offer' ? pc.createOffer() : pc.createAnswer());
    await pc.setLocalDescription(description);
    await send({ type, sdp: description.sdp ?? '' });
  }

  /** A connection that is closed meanwhile leaves its promises open for ever, and so would whoever waits for them. */
  const closed = new Promise((resolve) => closing.signal.addEventListener('abort', resolve));
  const whileOpen = async (work: Promise<void>) => void (await Promise.race([work, closed]));

  async function accept(signal: GuestPeerSignal): Promise<void> {
    if (closing.signal.aborted) return;
    if (signal.type === 'ice') {
      if (pc.remoteDescription) await pc.addIceCandidate(signal.candidate);
      else early.push(signal.candidate);
      return;
    }
    await pc.setRemoteDescription(signal);
    for (const candidate of early.splice(0)) await pc.addIceCandidate(candidate);
    if (signal.type !== 'offer') return;
    // Only now do the tracks find the places that the offer has for them.
    if (answerWith) for (const track of answerWith.getTracks()) pc.addTrack(track, answerWith);
    await describe('answer');
  }

  return {
    pc,
    accept: (signal) => whileOpen(accept(signal)),
    offer: () => whileOpen(describe('offer')),
    close() {
      closing.abort();
      pc.ontrack = null;
      pc.onicecandidate = null;
      pc.onconnectionstatechange = null;
      pc.close();
      stopTracks(received);
    },
  };
}
