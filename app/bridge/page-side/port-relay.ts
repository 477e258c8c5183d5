// A worker that carries one capture between the host and its processor, and ends with the road.
import { AUDIO_PORT_STATUS, type AudioPortStatus } from '../../shared/audio-port.ts';
import { PORT_MESSAGE } from '../../shared/bridge.ts';
import { asRecord } from '../../shared/record.ts';
import { Road } from './road.ts';

export type RelayOrder = {
  readonly secret: string;
  readonly token: string;
  readonly running: boolean;
  readonly port: MessagePort;
};

self.onmessage = ({ data: { secret, token, running, port } }: MessageEvent<RelayOrder>) => {
  let latest: unknown;
  const tell = (status: unknown) => {
    latest = status;
    postMessage(status);
  };
  const road = new Road(secret, () => {
    // Also a host that has died closes the road, and says nothing.
    const error = latest ? undefined : 'Audio transport could not attach';
    if (asRecord(latest).ok !== false) tell({ token, ok: false, error } satisfies AudioPortStatus);
    // A port has no event for its closing, and only this end can still reach the processor.
    port.postMessage({ stop: true });
    close();
  });
  road.listen(AUDIO_PORT_STATUS, tell);
  road.listen(PORT_MESSAGE, (message) => port.postMessage(message));
  port.onmessage = ({ data }) => road.tell(PORT_MESSAGE, data);
  road.ask('audioPort', { token, running }).then(
    (status) => {
      tell(status);
      if (!asRecord(status).ok) road.close();
    },
    () => road.close(),
  );
};
