/*
 * Shows one timeline as a box with its name, status, transport, track and a foldable clip editor,
 * and gives it a context menu. Moving, renaming, copying and deleting work on desk.show as it is
 * at the moment of the press and save the library as a whole. The MIDI entries of the menu are
 * borrowed from the Select button: they look up that button's own control menu and run the entry
 * of the same label.
 */
import { ArrowDown, ArrowUp } from 'lucide-react';
import { useRef, useState } from 'react';
import type { LightingCueList } from '../../../../shared/lighting/collections.ts';
import { swapped } from '../../../../shared/swapped.ts';
import { Badge, Button, Disclosure, Icon, NameField, Row, withDeleteConfirmation } from '../../../kit/index.ts';
import type { MenuAction } from '../../../shell/model/context-menu.ts';
import { ControlMenuRegion } from '../../../shell/views/control-menu-host.tsx';
import type { Selection } from '../../../shell/views/manage-selection.ts';
import { useControlMenu } from '../../../shell/views/use-control-menu.ts';
import { newLightId } from '../../engine/light-id.ts';
import { changeCueList, deleteCueList, MOST_CUE_LISTS, withCueList } from '../../model/playback/cue-edits.ts';
import { copyName, LONGEST_NAME } from '../../model/show-edits.ts';
import { useStageEntry } from '../playback/stage-button.tsx';
import { useConsole } from '../use-desk.ts';
import { ClipEditor } from './clip-editor.tsx';
import { TimelineTrack } from './timeline-track.tsx';
import { TimelineTransport, useTimelineStatus } from './timeline-transport.tsx';
import css from './timelines.module.css';

type SceneTimelineRowProps = {
  readonly list: LightingCueList;
  readonly index: number;
  /** Of all timelines. */
  readonly count: number;
  /**
   * Concerns clips, and the panel hands the same object to each row. The two props below concern
   * the timeline itself.
   */
  readonly selection: Selection;
  readonly isSelected: boolean;
  readonly onSelect: () => void;
};

/**
 * The status text is itself the key, so these must match what useTimelineStatus returns letter for
 * letter.
 */
const statusTones = {
  Ready: 'plain',
  Playing: 'live',
  Paused: 'warn',
  'Waiting for GO': 'live',
  'Waiting for Play': 'live',
  'Complete / final look held': 'live',
} as const;

export function SceneTimelineRow({ list, index, count, selection, isSelected, onSelect }: SceneTimelineRowProps) {
  const desk = useConsole();
  const { id, name, cues } = list;
  const status = useTimelineStatus(list);
  // The number of clips counts at mounting only: a timeline that starts empty opens its editor,
  // and adding the first clip later doesn't fold it.
  const [isEditing, setEditing] = useState(cues.length === 0);
  const box = useRef<HTMLDivElement>(null);
  const selectButton = useRef<HTMLButtonElement>(null);
  const menuAt = useControlMenu();
  // Decides whether the menu offers to remove a mapping; learning is offered either way.
  const [isMapped, setMapped] = useState(false);

  const select = () => {
    onSelect();
    // Waits for the next frame so that the row can be drawn as selected first. With 'nearest', a
    // box already in full view stays where it is.
    requestAnimationFrame(() => box.current?.scrollIntoView({ behavior: 'smooth', block: 'nearest' }));
  };
  // Needs index to be the place in the show's whole cueLists, which holds as long as the panel
  // maps them unfiltered and in order.
  const move = (step: -1 | 1) =>
    desk.saveLightingLibrary({ ...desk.show, cueLists: swapped(desk.show.cueLists, index, step) });
  const remove = () => desk.saveLightingLibrary(deleteCueList(desk.show, id));
  const duplicate = () => {
    // The copy and its cues need ids of their own: selections and playheads are found by id, so
    // shared ones would make both timelines react together. The cues still point to the same
    // scenes.
    const copy = {
      ...list,
      id: newLightId(),
      name: copyName(name),
      cues: cues.map((cue) => ({ ...cue, id: newLightId() })),
    };
    desk.saveLightingLibrary(withCueList(desk.show, copy));
  };
  // Gives nothing before the button is mounted, when it has no menu or when no entry has that
  // label, so the labels must equal those of the control menu exactly.
  const ofSelectButton = (label: string) =>
    selectButton.current && menuAt(selectButton.current)?.actions.find((action) => action.label === label);
  // The lookup waits until the entry is chosen and so finds the button's menu as it is then, not
  // as it was at the last render. If the entry is gone, the user gets a report instead.
  const midiAction = (label: string): MenuAction => ({
    label,
    onSelect: () =>
      (ofSelectButton(label) ?? { onSelect: () => desk.report('Timeline MIDI control is unavailable.') }).onSelect(),
  });
  // These are hooks, so both calls must run at each render and in the same order; don't put one
  // behind a condition.
  const played = [useStageEntry('Play timeline', 'play', list), useStageEntry('Return to start', 'toStart', list)];
  const selecting = { label: 'Select timeline', onSelect: select };
  // Used by both menus: the outer one puts the MIDI entries before these, the inner one around the
  // transport leaves them out.
  const others = [
    ...played,
    { label: 'Edit scenes', onSelect: () => setEditing(true) },
    { label: 'Duplicate timeline', disabled: count >= MOST_CUE_LISTS, onSelect: duplicate },
    { label: 'Delete timeline…', danger: true, onSelect: remove },
  ];
  const learning = [midiAction('Learn MIDI'), ...(isMapped ? [midiAction('Remove MIDI mapping')] : [])];

  // The clip editor is mounted only while unfolded, so folding it forgets the duration units
  // chosen in its rows. onToggle copies the element's own state back into isEditing; without that,
  // 'Edit scenes' would change nothing after the user had folded the editor by hand.
  return (
    <ControlMenuRegion
      ref={box}
      className={css.timeline}
      data-active={status !== 'Ready'}
      data-selected={isSelected}
      label={name}
      detail="Scene timeline · Learn MIDI selects this timeline without starting playback"
      actions={[selecting, ...learning, ...others]}
      // Nobody tells when a control was taught: the press that opens the menu asks.
      onPointerDown={() => setMapped(Boolean(ofSelectButton('Remove MIDI mapping')))}
    >
      <Row>
        <Button
          ref={selectButton}
          aria-label={`Select timeline ${name}`}
          pressed={isSelected}
          data-midi-learn="true"
          data-midi-id={`lighting-timeline-select-${id}`}
          style={{ width: 80 }}
          onClick={select}
        >
          {isSelected ? 'Selected' : 'Select'}
        </Button>
        <NameField
          aria-label={`Timeline ${index + 1} name`}
          maxLength={LONGEST_NAME}
          value={name}
          style={{ flex: '0 1 260px', minWidth: 80 }}
          onDone={(name) => desk.saveLightingLibrary(changeCueList(desk.show, list.id, { name }))}
        />
        <Row style={{ flex: '1 0 auto' }}>
          <Badge tone={statusTones[status]}>{status}</Badge>
        </Row>
        <Button icon tone="quiet" aria-label={`Move ${name} up`} disabled={index === 0} onClick={() => move(-1)}>
          <Icon of={ArrowUp} />
        </Button>
        <Button
          icon
          tone="quiet"
          aria-label={`Move ${name} down`}
          disabled={index === count - 1}
          onClick={() => move(1)}
        >
          <Icon of={ArrowDown} />
        </Button>
        <Button tone="quiet" onClick={withDeleteConfirmation(remove, `Delete timeline ${name}`)}>
          Delete timeline
        </Button>
      </Row>
      {/* Play, Stop and the others learn a pad of their own. */}
      <ControlMenuRegion label={name} detail="Scene timeline" actions={[selecting, ...others]}>
        <TimelineTransport list={list} />
      </ControlMenuRegion>
      <TimelineTrack list={list} selection={selection} isActive={status !== 'Ready'} />
      <Disclosure
        title={`Edit scenes (${cues.length})`}
        open={isEditing}
        onToggle={({ currentTarget }) => setEditing(currentTarget.open)}
      >
        {isEditing && <ClipEditor list={list} selection={selection} />}
      </Disclosure>
    </ControlMenuRegion>
  );
}
