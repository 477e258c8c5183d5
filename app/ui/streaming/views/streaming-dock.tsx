/*
 * Shows the outgoing picture, the state of each ready destination, the recording and the sound
 * level in one dock. The picture is copied from the stream's pixel surface and the levels come
 * from the stream's audio engine, both outside the app state; signs and delivery lines are read
 * from that state. When a camera is sent directly, a notice over the picture follows that camera's
 * stream and says why it can't be seen yet.
 */
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { Row } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import { QUIETEST_DB } from '../../mixer/model/master.ts';
import { streamChannel } from '../../outputs/model/channels.ts';
import { OwnPictureNotice } from '../../outputs/views/own-picture-notice.tsx';
import { MonitorDock } from '../../program/views/monitor-dock.tsx';
import { pinMonitors } from '../../shell/operations/workspace.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { cameraStreamCache } from '../../video/engine/camera-streams.ts';
import { cameraNotice } from '../../video/engine/network-camera.ts';
import { streamPixelSurface } from '../engine/picture/stream-pixel-surface.ts';
import { streamAudio } from '../engine/stream-audio.ts';
import { isDestinationReady } from '../model/destination.ts';
import { directCamera } from '../model/stream-picture.ts';
import { deliveryWords, Elapsed, sendStateWords } from './signs.tsx';
import { StereoLevelMeters } from './sound/stereo-level-meters.tsx';
import css from './streaming-dock.module.css';

/** What goes out, and whether it arrives: large enough to be read from across the booth. */
export default function StreamingDock() {
  const shell = useShell();
  const pinned = useSelected(({ workspace }) => workspace.monitorDockPinned);
  // Undefined means that no camera is sent directly, which brings up the own-picture notice. An
  // empty id still counts as a direct camera, one not chosen yet, so the tests compare with
  // undefined and not for truth. The key builds the notice anew for each camera, so no message of
  // the last one lingers.
  const camera = useSelected(directCamera);
  return (
    <MonitorDock
      label="Streaming Preview"
      storageKey="corvellan-streaming-dock-size-v1"
      pinned={pinned}
      onPinChange={(next) => shell.run(pinMonitors, next)}
      tools={<Row grow />}
    >
      <div className={names(css.body, !pinned && css.loose)}>
        <div className={css.place}>
          <StreamPicture />
          {camera !== undefined && <CameraProblem key={camera} deviceId={camera} />}
        </div>
        <AirBoard />
      </div>
      {camera === undefined && <OwnPictureNotice channelId={streamChannel.id} />}
    </MonitorDock>
  );
}

/** A copy of half the size, which is smooth and quick: showing the stream's own canvas would cost the page 10 ms a frame. */
function StreamPicture() {
  const surface = useEngine(streamPixelSurface);
  const live = useSelected(({ streaming }) => streaming.live);
  const copy = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const context = copy.current?.getContext('2d', { alpha: false });
    // The watcher's return value is handed to React as cleanup, which ends the copying on unmount.
    // Each picture is scaled to the full 960 by 540 of this canvas, whatever size it arrives in.
    return surface.watch((canvas) => context?.drawImage(canvas, 0, 0, context.canvas.width, context.canvas.height));
  }, [surface]);
  return (
    <canvas
      ref={copy}
      width={960}
      height={540}
      aria-label="Live stream output pixels"
      className={css.picture}
      data-live={live || undefined}
    />
  );
}

const LOOK_MS = 500;

/** For the operator alone: until the camera has a picture, viewers see the one before it, or Streaming Program. */
function CameraProblem({ deviceId }: { readonly deviceId: string }) {
  const [problem, setProblem] = useState(deviceId ? '' : 'Choose a streaming camera.');
  useEffect(() => {
    if (!deviceId) return;
    // Holds the latest stream for the timer below; it is undefined again when the camera fails,
    // and the timer then leaves the failure message standing.
    let camera: MediaStream | undefined;
    const end = cameraStreamCache.follow(deviceId, (stream, failure) => {
      camera = stream;
      setProblem(stream ? cameraNotice(stream) : failure?.message || 'Camera unavailable');
    });
    // The notice is asked for again because it can change while the stream object stays the same,
    // and then follow has nothing new to report.
    const timer = setInterval(() => camera && setProblem(cameraNotice(camera)), LOOK_MS);
    return () => {
      clearInterval(timer);
      end();
    };
  }, [deviceId]);
  // A closing full stop is replaced, not doubled: "Camera unavailable" and "Camera unavailable."
  // both become "Camera unavailable. This picture is sent instead." Without a problem the
  // paragraph stays, empty.
  return (
    <p role="status" className={css.over}>
      {problem && `${problem.replace(/\.?$/, '.')} This picture is sent instead.`}
    </p>
  );
}

/** All that can fail on air, each in its place. */
function AirBoard() {
  const streaming = useSelected((state) => state.streaming);
  const { live, starting, health, liveSince, recording, recordingSince, destinations, deliveries } = streaming;
  // Only used while live. Otherwise the sign reads CONNECTING during a start and OFF AIR at rest.
  const onAir = health === 'sending' ? 'LIVE' : sendStateWords[health];
  return (
    <div className={css.board}>
      <p className={css.sign} data-health={live ? health : undefined}>
        <span>{live ? onAir : starting ? 'CONNECTING' : 'OFF AIR'}</span>
        <span>{live && <Elapsed since={liveSince} />}</span>
      </p>
      <div className={css.lines}>
        {destinations.filter(isDestinationReady).map(({ id, name }) => {
          // A destination without a delivery has no state: it reads Standby before the broadcast
          // and stays blank during it.
          const state = deliveries[id]?.state;
          return (
            <p key={id} className={css.line} data-state={state ?? 'ready'}>
              <span>{name}</span>
              <span>{state ? deliveryWords[state] : !live && 'Standby'}</span>
            </p>
          );
        })}
        <p className={css.line} data-state={recording ? 'recording' : 'ready'}>
          <span>Recording</span>
          <span>{recording ? <Elapsed since={recordingSince} /> : 'Off'}</span>
        </p>
      </div>
      <Sound />
    </div>
  );
}

/** Silence is the fault that nobody in the hall notices. */
function Sound() {
  const { levels } = useEngine(streamAudio);
  const isSent = useSelected(({ streaming }) => streaming.live || streaming.recording);
  // The snapshot is a plain boolean, so React draws this again only when silence begins or ends,
  // not at each change of level. The louder side decides: sound on the right alone is not silence.
  // subscribe is passed without its object, so it must not depend on `this`.
  const isSilent = useSyncExternalStore(levels.subscribe, () => {
    const { left, right } = levels.get();
    return Math.max(left, right) <= QUIETEST_DB;
  });
  return (
    <div className={css.sound}>
      <StereoLevelMeters label="Streaming audio meters" levels={levels} />
      {isSent && isSilent && <strong className={css.silent}>No sound</strong>}
    </div>
  );
}
