/*
 * Draws one guest of the room: the standing, the buttons, a picture and, once there is a stream,
 * the colour controls. The member comes from the room and the call is undefined until the host has
 * called that guest, so much of the card hangs on whether there is a call. Presses go to the guest
 * host engine, and the card changes when new props arrive.
 */
import type { GuestMember } from '../../../../shared/guest-room.ts';
import { Badge, Button, Column, Disclosure, Notice, Row } from '../../../kit/index.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { CaptureColorPanels } from '../../../video/views/capture-color-panels.tsx';
import { guestHost } from '../../engine/guests/guest-host.ts';
import type { GuestCall } from '../../engine/guests/guest-room-sight.ts';
import streaming from '../streaming.module.css';
import { GuestVideo } from './guest-video.tsx';
import css from './guests.module.css';

type GuestCardProps = { readonly member: GuestMember; readonly call: GuestCall | undefined; readonly busy: boolean };

/** The buttons stand first: no picture that comes moves them out of sight. What takes a guest off air waits for nothing. */
export function GuestCard({ member, call, busy }: GuestCardProps) {
  const host = useEngine(guestHost);
  // While the host is busy, "Bring on air" is locked but "Take off air" is not: with `busy` and
  // `live` both true, `busy && !live` is false and `isReady` alone decides. Disconnect likewise
  // stays open for a guest who is live or in the background. In `data-state`, "live" goes before
  // the state of the connection.
  return (
    <article aria-label={member.name} className={streaming.card} data-state={call?.live ? 'live' : call?.state}>
      <Row>
        <h3 className={streaming.title}>{member.name}</h3>
        <Standing call={call} />
      </Row>
      <Row wrap gap={4}>
        <Button tone={call ? 'plain' : 'primary'} disabled={busy} onClick={() => host.previewGuest(member)}>
          {call ? 'Reconnect' : 'Preview guest'}
        </Button>
        <Button
          tone="air"
          disabled={(busy && !call?.live) || !call?.isReady}
          onClick={() => host.toggleGuestLive(member)}
        >
          {call?.live ? 'Take off air' : 'Bring on air'}
        </Button>
        <Button
          tone="quiet"
          disabled={busy && !call?.live && !call?.backgroundLive}
          style={{ marginLeft: 'auto', paddingInline: 4 }}
          onClick={() => host.removeGuest(member)}
        >
          Disconnect
        </Button>
      </Row>
      {call?.backgroundLive && !call.live && (
        <Notice tone="warn">Seen as the background, and not heard until you bring them on air.</Notice>
      )}
      {call && (
        <div className={css.picture}>
          <Picture call={call} />
        </div>
      )}
      {call?.state === 'failed' && (
        <>
          <Notice tone="error">Connection failed. Ask the guest to retry; restrictive networks require a relay.</Notice>
          <p className={streaming.hint}>Once the connection works, press Reconnect to call them again.</p>
        </>
      )}
      {call?.stream && (
        <Disclosure title="Picture and sound">
          <Column gap={8}>
            <p className={streaming.hint}>
              Audio meters, input routing, mute and faders are in the Audio tab. Choose the multitrack master bus in
              Streaming to send the mix.
            </p>
            <CaptureColorPanels
              gradeTitle="Guest color grading"
              value={call.colors}
              onChange={(part) => host.treatGuest(member.id, part)}
              report={(sentence) => host.status.say(sentence)}
            />
          </Column>
        </Disclosure>
      )}
    </article>
  );
}

/**
 * The order decides: a guest who is both background and live reads BACKGROUND, and being live goes
 * before the state of the connection. What remains is shown by its own state word, plain while
 * connecting and as a warning otherwise, as for "failed".
 */
function Standing({ call }: Pick<GuestCardProps, 'call'>) {
  if (!call) return <Badge>Waiting backstage</Badge>;
  if (call.backgroundLive) return <Badge tone="live">BACKGROUND</Badge>;
  if (call.live) return <Badge tone="live">ON AIR</Badge>;
  if (call.state === 'connected') return <Badge tone="ready">BACKSTAGE</Badge>;
  return <Badge tone={call.state === 'connecting' ? 'plain' : 'warn'}>{call.state}</Badge>;
}

/**
 * Goes from what is missing to what can be drawn: no usable stream, then a camera that is off,
 * then the picture itself. The camera is asked about after the stream, so "Camera off" is said
 * only of a guest whose stream is ready.
 */
function Picture({ call: { isReady, state, stream, hasCamera, surface } }: { readonly call: GuestCall }) {
  if (!stream || !isReady) return state === 'connecting' ? 'Calling…' : 'No picture';
  if (!hasCamera) return 'Camera off';
  // Without a canvas the stream is played as it comes. With one, the canvas element itself is
  // moved into the card; a DOM node has a single parent, so placing it elsewhere as well would
  // take it from here. React calls the ref with null when it lets go of the element, hence the
  // `?.`.
  if (!surface) return <GuestVideo stream={stream} />;
  // The very canvas that the stream is painted from.
  return <div role="img" aria-label="Guest camera preview" ref={(place) => place?.replaceChildren(surface)} />;
}
