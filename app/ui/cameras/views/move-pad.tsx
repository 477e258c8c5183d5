import { type KeyboardEvent, useEffect, useRef } from 'react';
import type { PtzCameraInfo, PtzVelocity } from '../../../shared/ptz.ts';
import { Alarm } from '../../../shared/waiting.ts';
import { Button, Column, Slider } from '../../kit/index.ts';
import css from './cameras.module.css';
import { usePtzDesk } from './use-ptz-desk.ts';

/** For a press that has no release, as a screen reader makes it. */
const NUDGE_MS = 220;
/**
 * A held key repeats. On air the page keeps its focus whatever window is in front, and hears neither the key's release
 * nor that it has gone: the silence tells.
 */
const FIRST_REPEAT_MS = 1100;
const NEXT_REPEAT_MS = 300;

export function MovePad({ camera: { id, capabilities } }: { readonly camera: PtzCameraInfo }) {
  const { desk, speed, busy } = usePtzDesk();
  const { panTilt, zoom, home } = capabilities;
  const turn = (label: string, pan: number, tilt: number) => (
    <HoldButton label={label} velocity={{ pan, tilt, zoom: 0 }} disabled={busy || !panTilt} />
  );
  return (
    <Column>
      <p className={css.label}>Hold a control to move. Release it to stop.</p>
      <div className={css.pad}>
        {turn('Up left', -1, 1)}
        {turn('Up', 0, 1)}
        {turn('Up right', 1, 1)}
        {turn('Left', -1, 0)}
        <Button size="large" onClick={() => void desk.runPtzAction({ op: 'stop', id })}>
          Stop
        </Button>
        {turn('Right', 1, 0)}
        {turn('Down left', -1, -1)}
        {turn('Down', 0, -1)}
        {turn('Down right', 1, -1)}
      </div>
      <div className={css.zoom}>
        <HoldButton label="Zoom out" velocity={{ pan: 0, tilt: 0, zoom: -1 }} disabled={busy || !zoom} />
        <HoldButton label="Zoom in" velocity={{ pan: 0, tilt: 0, zoom: 1 }} disabled={busy || !zoom} />
      </div>
      {home && (
        <Button disabled={busy} onClick={() => void desk.runPtzAction({ op: 'home', id })}>
          Home position
        </Button>
      )}
      {!panTilt && !zoom && (
        <p className={css.note}>
          This camera does not advertise continuous movement. Use its saved positions if available.
        </p>
      )}
      <Slider
        label="Movement speed"
        aria-label="PTZ movement speed"
        min={0.05}
        max={1}
        step={0.05}
        value={speed}
        reading={`${Math.round(speed * 100)}%`}
        onChange={({ target }) => {
          desk.stopPtzMove();
          desk.state.change({ speed: target.valueAsNumber });
        }}
      />
    </Column>
  );
}

type HoldProps = { readonly label: string; readonly velocity: PtzVelocity; readonly disabled: boolean };

function HoldButton({ label, velocity, disabled }: HoldProps) {
  const { desk } = usePtzDesk();
  const held = useRef<() => void>(undefined);
  const silence = useRef(new Alarm());
  const start = () => {
    held.current = desk.hold(velocity);
    return held.current;
  };
  const end = () => {
    silence.current.stop();
    held.current?.();
  };
  // A button that goes away hears no release.
  useEffect(() => () => held.current?.(), []);
  const press = ({ repeat }: KeyboardEvent) => {
    if (!repeat) start();
    if (!repeat || silence.current.isSet) silence.current.set(repeat ? NEXT_REPEAT_MS : FIRST_REPEAT_MS, end);
  };
  const onKey = (act: (event: KeyboardEvent) => void) => (event: KeyboardEvent) => {
    if (event.key !== ' ' && event.key !== 'Enter') return;
    event.preventDefault();
    act(event);
  };
  return (
    <Button
      size="large"
      disabled={disabled}
      onPointerDown={({ button, currentTarget, pointerId }) => {
        if (button !== 0) return;
        currentTarget.setPointerCapture(pointerId);
        start();
      }}
      onPointerUp={end}
      onLostPointerCapture={end}
      onBlur={end}
      onKeyDown={onKey(press)}
      onKeyUp={onKey(end)}
      onClick={({ detail }) => {
        const stop = detail === 0 && start();
        if (stop) setTimeout(stop, NUDGE_MS);
      }}
    >
      {label}
    </Button>
  );
}
