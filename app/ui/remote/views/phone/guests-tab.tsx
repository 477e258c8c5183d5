import { Row } from '../../../kit/layout.tsx';
import { Badge, EmptyState } from '../../../kit/signs.tsx';
import { Card, Sheet } from './parts.tsx';
import { Press } from './press.tsx';
import type { AreaProps } from './use-paired.ts';

export function GuestsTab({ view: { items, live, recording, receiveLibrary } }: AreaProps) {
  return (
    <Sheet
      head={
        <Row>
          <Badge tone={live ? 'live' : 'plain'}>{live ? 'STREAM LIVE' : 'Stream off'}</Badge>
          <Badge tone={recording ? 'live' : 'plain'}>{recording ? 'RECORDING' : 'Not recording'}</Badge>
        </Row>
      }
      foot={
        <>
          <Press pressed={receiveLibrary} command={{ type: 'stream.library', value: !receiveLibrary }}>
            Words on the stream: {receiveLibrary ? 'on' : 'off'}
          </Press>
          <Press size="large" command={{ type: 'guest.camera' }}>
            Return to camera
          </Press>
        </>
      }
    >
      {items.length === 0 && <EmptyState title="No guests">Invite them under Streaming, on the computer.</EmptyState>}
      {items.map(({ id, name, live }) => (
        <Card
          key={id}
          title={name}
          sign={<Badge tone={live ? 'live' : 'ready'}>{live ? 'ON AIR' : 'BACKSTAGE'}</Badge>}
        >
          <Press tone={live ? 'plain' : 'air'} command={{ type: 'guest.live', id, value: !live }}>
            {live ? 'Send backstage' : 'Bring on air'}
          </Press>
        </Card>
      ))}
    </Sheet>
  );
}
