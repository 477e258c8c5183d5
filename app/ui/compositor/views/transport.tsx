import { FastForward, type LucideIcon, Pause, Play, Repeat, Rewind, Square } from 'lucide-react';
import { controlMappingProps } from '../../control/model/control-mapping.ts';
import { Button, type ButtonProps, Icon, Row, Slider, Tooltip } from '../../kit/index.ts';
import { useRun, useSelected, useShell } from '../../shell/views/use-shell.ts';
import { inSeconds, timelineExtent } from '../model/timeline.ts';
import { nudgePlayhead, seekPlayhead, stopPlayback, toggleLooping, togglePlayback } from '../operations/playhead.ts';
import { sendCompositionToPlaylist } from '../operations/send.ts';
import css from './compositor.module.css';
import { usePlayhead } from './use-playhead.ts';

/** Seconds. */
const SLIDER_STEP = 0.25;

export function Transport() {
  const playing = useSelected((state) => state.compositor.playing);
  const looping = useSelected((state) => state.compositor.looping);
  return (
    <Row role="group" aria-label="Composition playback controls" wrap style={{ flex: 'none' }}>
      <Button
        {...controlMappingProps('composition-play', 'Play / pause composition  Space')}
        pressed={playing}
        style={{ width: 80 }}
        onClick={useRun(togglePlayback)}
      >
        <Icon of={playing ? Pause : Play} />
        {playing ? 'Pause' : 'Play'}
      </Button>
      <Key of={Rewind} text="Rewind" keys="J" aria-label="Rewind playhead" onClick={useRun(nudgePlayhead, -1)} />
      <Key of={Square} text="Stop" keys="Home" onClick={useRun(stopPlayback)} />
      <Key of={FastForward} text="Forward" keys="L" aria-label="Forward playhead" onClick={useRun(nudgePlayhead, 1)} />
      <Button pressed={looping} onClick={useRun(toggleLooping)}>
        <Icon of={Repeat} />
        Loop
      </Button>
      <Tooltip text="Adds the composition to the playlist, ready in Preview">
        <Button tone="primary" onClick={useRun(sendCompositionToPlaylist)}>
          Send
        </Button>
      </Tooltip>
      <Position />
    </Row>
  );
}

type KeyProps = ButtonProps & { readonly of: LucideIcon; readonly text: string; readonly keys: string };

function Key({ of, text, keys, ...button }: KeyProps) {
  return (
    <Tooltip text={text} keys={keys}>
      <Button {...button}>
        <Icon of={of} />
        {text}
      </Button>
    </Tooltip>
  );
}

function Position() {
  const shell = useShell();
  const time = usePlayhead();
  const extent = useSelected((state) => timelineExtent(state.compositor));
  return (
    <Row grow style={{ minWidth: 140 }}>
      <Slider
        {...controlMappingProps('timeline-position')}
        aria-label="Composition time"
        grow
        max={extent}
        step={SLIDER_STEP}
        value={usePlayhead(SLIDER_STEP)}
        onChange={({ target }) => shell.run(seekPlayhead, target.valueAsNumber)}
      />
      <span className={css.readout}>{inSeconds(time)}</span>
    </Row>
  );
}
