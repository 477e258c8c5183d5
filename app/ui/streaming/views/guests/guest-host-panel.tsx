/*
 * Draws the host's side of the guest room: creating it, its layout, a card per member, the
 * invitation and ending it. Room, members and calls come from the guest host engine's signals, and
 * presses go back to that engine. Whether the stream runs and how the mixer is set come from the
 * shell's state, and decide how the count is coloured and whether a notice tells that guests go
 * unheard.
 */
import { Badge, Button, Choice, Grid, Notice, Panel, Row, StatusLine } from '../../../kit/index.ts';
import { names } from '../../../kit/names.ts';
import { guestOfSource } from '../../../mixer/model/devices.ts';
import { openWorkspace } from '../../../shell/operations/workspace.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useRun, useSelected } from '../../../shell/views/use-shell.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { CREATE_A_ROOM, guestHost } from '../../engine/guests/guest-host.ts';
import { streamAudio } from '../../engine/stream-audio.ts';
import { streamAudioSourceOf } from '../../model/stream-audio.ts';
import streaming from '../streaming.module.css';
import { GuestCard } from './guest-card.tsx';
import css from './guests.module.css';
import { Invitation } from './invitation.tsx';

/**
 * Shown as the hover title of the button that creates the room.
 */
const HOW_IT_GOES =
  'Share one link with as many people as you want. Guests wait backstage until you select them. You can bring multiple guests on air together; there is no fixed guest-count limit.';

export function GuestHostPanel() {
  const host = useEngine(guestHost);
  const { room, members, calls, layout, service } = useSignal(host.sight);
  const { text, isBusy: busy } = useSignal(host.status);
  // A guest who is both live and the background counts once.
  const onAir = calls.filter(({ live, backgroundLive }) => live || backgroundLive).length;
  // Without a stream, only those in the program background are seen by anybody.
  const streams = useSelected(({ streaming }) => streaming.live);
  // Colours the badge, while `onAir` gives its number. One live guest, not in the background and
  // with no stream running, reads "1 on air" in the plain tone; when the stream starts, the same
  // badge turns live.
  const seen = calls.some(({ live, backgroundLive }) => backgroundLive || (live && streams));
  // Before there is a room, the status line is hidden while it holds just the standing invitation
  // to create one, which the button above already says; any other status is shown. "Return to
  // camera" needs a guest who is live: one who is only the background does not enable it. A member
  // without a call gets an undefined `call`, and the card then shows them as waiting. The notice
  // about sound is left out until there is a call.
  return (
    <Panel
      aria-label="Live stream guests"
      data-guest-room={room ? 'open' : 'none'}
      overline="Guest invitations"
      title="Bring people into your stream"
      tools={
        <span className={names(onAir === 0 && streaming.spare)}>
          <Badge tone={seen ? 'live' : 'plain'}>{onAir} on air</Badge>
        </span>
      }
    >
      {room ? (
        <div className={css.head}>
          <Row wrap>
            <Button disabled={!calls.some(({ live }) => live)} onClick={() => host.returnToCamera()}>
              Return to camera
            </Button>
            <Choice
              grow
              style={{ minWidth: 150 }}
              aria-label="Guest layout"
              title="Guest layout"
              of={{ grid: 'Full guest grid', strip: 'Guests over program' }}
              value={layout}
              onValue={(next) => host.setLayout(next)}
            />
          </Row>
          <StatusLine of={host.status} />
        </div>
      ) : (
        <>
          <Button busy={busy} title={HOW_IT_GOES} onClick={() => host.createRoom()}>
            Create guest invitation
          </Button>
          <div hidden={text === CREATE_A_ROOM}>
            <StatusLine of={host.status} />
          </div>
        </>
      )}
      {service === 'lost' && (
        <Notice tone="error">
          Guest service connection lost. Guests were taken off air. Reconnect them when service returns.
        </Notice>
      )}
      {room && (
        <>
          {members.length === 0 ? (
            <p className={css.nobody}>No guests yet. Send the invitation link to get started.</p>
          ) : (
            <Grid least={260} gap={8} style={{ alignItems: 'start' }}>
              {members.map((member) => (
                <GuestCard
                  key={member.id}
                  member={member}
                  call={calls.find((call) => call.member.id === member.id)}
                  busy={busy}
                />
              ))}
            </Grid>
          )}
          {calls.length > 0 && <UnheardNotice />}
          <Invitation room={room} busy={busy} />
          <Row>
            <Button disabled={busy} onClick={() => host.endRoom()}>
              End guest room
            </Button>
          </Row>
        </>
      )}
    </Panel>
  );
}

/** A guest's sound has one way into the stream: through a mixer that runs. */
function UnheardNotice() {
  // The hooks all stand above the first return, as React needs them called in the same order on
  // each render. At most one notice is drawn, and the widest cause goes first: a wrong source or a
  // stopped mixer leaves all guests unheard, whatever the channels say.
  const audio = useEngine(streamAudio);
  const isStereo = useSelected((state) => streamAudioSourceOf(state.streaming.settings) === 'stereo-input');
  const isRunning = useSelected(({ mixer }) => mixer.running);
  // Names the guests that no armed channel takes as its input. With Anna and Ben in the room and
  // one armed channel on Anna's source, this gives "Ben"; if that channel is disarmed, it gives
  // "Anna, Ben". Joining inside the selector gives a string, which compares equal from one run to
  // the next when the names are the same, as a new array would not.
  const unseated = useSelected(({ streaming, mixer: { channels } }) =>
    streaming.guests
      .filter(({ id }) => !channels.some((one) => one.armed && guestOfSource(one.inputSource) === id))
      .map(({ name }) => name)
      .join(', '),
  );
  const openAudio = useRun(openWorkspace, 'audio', 'Audio');
  // The stereo input goes past the mixer's channels, so neither starting the mixer nor arming a
  // channel is offered here.
  if (isStereo)
    return <Notice tone="warn">The stream carries the stereo input: guests are seen, and not heard.</Notice>;
  // The button chooses the master bus as the stream's audio source.
  if (!isRunning) {
    const start = <Button onClick={() => audio.chooseStreamAudioSource('master-bus')}>Start audio</Button>;
    return (
      <Notice tone="warn" action={start}>
        The mixer is stopped: guests hear nothing, and nobody hears them.
      </Notice>
    );
  }
  // Every guest has an armed channel, or there are none to name.
  if (!unseated) return null;
  return (
    <Notice tone="warn" action={<Button onClick={openAudio}>Open Audio</Button>}>
      No armed channel of the mixer has {unseated} as its input: nobody hears them.
    </Notice>
  );
}
