/** For a peer connection between two windows of this computer: with these it also stands without any network. */
export function loopbackIceServers(): RTCIceServer[] {
  return window.corvellanStun ? [{ urls: window.corvellanStun }] : [];
}
