import { AUDIO_PORT, AUDIO_PORT_STATUS, type AudioPortStatus, isCaptureToken } from '../../shared/audio-port.ts';
import { PORT_MESSAGE } from '../../shared/bridge.ts';
import { asRecord } from '../../shared/record.ts';
import { Road } from './road.ts';

/** Takes the ports that the page hands over for native capture. No port can leave the page: each gets a road of its own. */
export function relayAudioPorts(secret: string): void {
  addEventListener('message', ({ source, origin, data, ports }) => {
    const { type, token, running } = asRecord(data);
    const [port] = ports;
    if (source !== window || origin !== location.origin || type !== AUDIO_PORT) return;
    if (!isCaptureToken(token) || !port || ports.length > 1) return;

    const tell = (status: unknown) => postMessage({ type: AUDIO_PORT_STATUS, ...asRecord(status) }, origin);
    const road = new Road(secret, () => port.close());
    road.listen(AUDIO_PORT_STATUS, tell);
    road.listen(PORT_MESSAGE, (message) => port.postMessage(message));
    port.addEventListener('close', () => road.close());
    road.ask('audioPort', { token, running: running !== false }).then(
      (status) => {
        tell(status);
        if (asRecord(status).ok) port.onmessage = (message) => road.tell(PORT_MESSAGE, message.data);
        else road.close();
      },
      () => {
        tell({ token, ok: false, error: 'Audio transport could not attach' } satisfies AudioPortStatus);
        road.close();
      },
    );
  });
}
