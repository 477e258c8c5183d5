import { AUDIO_PORT, AUDIO_PORT_STATUS, isCaptureToken } from '../../shared/audio-port.ts';
import { asRecord } from '../../shared/record.ts';
import type { RelayOrder } from './port-relay.ts';
import PortRelay from './port-relay.ts?worker&inline';

/**
 * Takes the ports that the page hands over for native capture. No port can leave the page, and sound can't wait for its
 * thread: each gets a worker, with a road of its own.
 */
export function relayAudioPorts(secret: string): void {
  addEventListener('message', ({ source, origin, data, ports }) => {
    const { type, token, running } = asRecord(data);
    const [port] = ports;
    if (source !== window || origin !== location.origin || type !== AUDIO_PORT) return;
    if (!isCaptureToken(token) || !port || ports.length > 1) return;

    const relay = new PortRelay();
    relay.onmessage = ({ data: status }) => postMessage({ type: AUDIO_PORT_STATUS, ...asRecord(status) }, origin);
    relay.postMessage({ secret, token, running: running !== false, port } satisfies RelayOrder, [port]);
  });
}
