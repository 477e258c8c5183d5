/*
 * Lists the show's cue lists as timelines with one zoom, one clip selection and one selected
 * timeline between them, and ends with a form for adding another. The zoom is passed down as the
 * CSS variable --zoom on the panel, so the rows take no prop for it. While a clip with a set
 * duration is running, a listener on the animation frames moves the playheads.
 */
import { Minus, Plus } from 'lucide-react';
import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { Button, EmptyState, Icon, Panel, Row, Slider, TextField } from '../../../kit/index.ts';
import { framesOf } from '../../../program/media/frames.ts';
import { manageSelection } from '../../../shell/views/manage-selection.ts';
import { newLightId } from '../../engine/light-id.ts';
import { MOST_CUE_LISTS, withCueList } from '../../model/playback/cue-edits.ts';
import { LONGEST_NAME } from '../../model/show-edits.ts';
import common from '../lighting.module.css';
import { useControls } from '../playback/use-playback.ts';
import { useConsole, useDesk, useReport } from '../use-desk.ts';
import { SceneTimelineRow } from './scene-timeline-row.tsx';
import css from './timelines.module.css';

/**
 * Five presses on zoom in lead from 1 to 32. From a slider value of 20, the next press would give
 * 40 and is cut to 32.
 */
const CLOSEST = 32;
const NEW_NAME = 'New song';

/** Every cue list as a row of clips. Its edits let the stage play on. */
export function SceneTimelinesPanel() {
  const lists = useDesk(({ show }) => show.cueLists);
  useMovingPlayheads();
  const selection = manageSelection('lighting-timeline-clips');
  // Holds an id and not an index, so the mark stays with its timeline when rows are moved. Once
  // that timeline is deleted, the id matches no row.
  const [selectedId, select] = useState<string>();
  const [zoom, setZoom] = useState(1);
  const panel = useRef<HTMLElement>(null);
  // The zoom is state, but each track keeps its scroll position in the DOM, so that has to be
  // reset there. The class name is taken from the CSS module because the track draws its scroller
  // with the same one.
  const fitAll = () => {
    setZoom(1);
    for (const scroller of panel.current?.querySelectorAll(`.${css.scroller}`) ?? []) scroller.scrollLeft = 0;
  };
  // Halving stops at 1: from 1.5 a press gives max(1, 0.75) = 1.
  const tools = (
    <Row role="group" aria-label="Timeline zoom controls">
      <Button
        icon
        aria-label="Zoom out scene timelines"
        disabled={zoom <= 1}
        onClick={() => setZoom(Math.max(1, zoom / 2))}
      >
        <Icon of={Minus} />
      </Button>
      <Slider
        aria-label="Scene timeline zoom"
        title="Zoom"
        min={1}
        max={CLOSEST}
        step={0.25}
        value={zoom}
        style={{ width: 120 }}
        onChange={({ target }) => setZoom(target.valueAsNumber)}
      />
      <Button
        icon
        aria-label="Zoom in scene timelines"
        disabled={zoom >= CLOSEST}
        onClick={() => setZoom(Math.min(CLOSEST, zoom * 2))}
      >
        <Icon of={Plus} />
      </Button>
      <span style={{ width: 48, textAlign: 'right' }}>{Math.round(zoom * 100)}%</span>
      <Button onClick={fitAll}>Fit all</Button>
    </Row>
  );
  return (
    <Panel
      ref={panel}
      title="Scene timelines"
      aria-label="Scene timelines"
      data-midi-scope="lighting-timelines"
      tools={tools}
      style={{ '--zoom': zoom } as CSSProperties}
    >
      {lists.length === 0 && <EmptyState title="Add a timeline, then choose scenes saved in Programmer." />}
      {lists.map((list, index) => (
        <SceneTimelineRow
          key={list.id}
          list={list}
          index={index}
          count={lists.length}
          selection={selection}
          isSelected={list.id === selectedId}
          onSelect={() => select(list.id)}
        />
      ))}
      <NewTimeline isFull={lists.length >= MOST_CUE_LISTS} />
    </Panel>
  );
}

/** Between two reports, at every frame. */
function useMovingPlayheads(): void {
  const { playheads } = useControls();
  // Without a report the first comparison is already false, so report.playback isn't read. A
  // followRemaining of null means there is no remaining time to count down, and then no frames are
  // needed.
  const isMoving = useReport(
    (report) => report?.timelineClock?.paused === false && report.playback.followRemaining !== null,
  );
  // React gets what listen returns as the cleanup, so the listening ends when movement stops or
  // the panel goes away.
  useEffect(() => (isMoving ? framesOf(window).listen(() => playheads.animate()) : undefined), [isMoving, playheads]);
}

function NewTimeline({ isFull }: { readonly isFull: boolean }) {
  const desk = useConsole();
  const [name, setName] = useState(NEW_NAME);
  const add = () => {
    // Trimmed like the test on the button, which bars a name of spaces alone. As the list has no
    // cues, its new row opens with the clip editor unfolded.
    const list = { id: newLightId(), name: name.trim(), tracking: false, cues: [] };
    // A refused save leaves the typed name in the field.
    if (desk.saveLightingLibrary(withCueList(desk.show, list))) setName(NEW_NAME);
  };
  return (
    <Row wrap style={{ alignItems: 'end' }}>
      <TextField
        label="Timeline name"
        aria-label="New scene timeline name"
        maxLength={LONGEST_NAME}
        value={name}
        style={{ width: 240 }}
        onChange={({ target }) => setName(target.value)}
      />
      <Button disabled={isFull || !name.trim()} onClick={add}>
        Add timeline
      </Button>
      <p className={common.note} style={{ padding: 6 }}>
        Arrange a timeline for each song or moment.
      </p>
    </Row>
  );
}
