import { loopbackIceServers } from '../../../video/engine/loopback-ice.ts';

const MOST_QUEUED = 64;

/** Both ends are on this computer: no server outside it helps them find each other. */
export function newLoopbackPeer(onCandidate: (candidate: RTCIceCandidateInit) => void): RTCPeerConnection {
  const pc = new RTCPeerConnection({ iceServers: loopbackIceServers() });
  pc.onicecandidate = ({ candidate }) => candidate && onCandidate(candidate.toJSON());
  return pc;
}

/** A candidate may overtake the description that it belongs to. */
export async function addOrQueueIce(
  pc: RTCPeerConnection | undefined,
  queue: RTCIceCandidateInit[],
  candidate: RTCIceCandidateInit,
): Promise<void> {
  if (pc?.remoteDescription) await pc.addIceCandidate(candidate);
  else if (queue.length < MOST_QUEUED) queue.push(candidate);
}

export async function flushQueuedIce(pc: RTCPeerConnection, queue: RTCIceCandidateInit[]): Promise<void> {
  for (const candidate of queue.splice(0)) await pc.addIceCandidate(candidate);
}

/** This end's offer, or its answer to the other's. */
export async function describe(pc: RTCPeerConnection): Promise<RTCSessionDescriptionInit> {
  const own = await (pc.remoteDescription ? pc.createAnswer() : pc.createOffer());
  await pc.setLocalDescription(own);
  return own;
}
