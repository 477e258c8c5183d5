/*
 * Edits the clips of one timeline, which are the cues of a cue list, in a table with a row for
 * each and buttons below for adding, copying and removing. An edit builds a new array of cues and
 * hands it to the function from useSaveCues, which puts it into the show and saves that. The
 * selection comes from the caller and may hold ids of clips in other timelines, so the count and
 * the actions here match it against this list's own cues.
 */
import { ArrowLeft, ArrowRight, X } from 'lucide-react';
import { useState } from 'react';
import type { LightingCue, LightingCueList } from '../../../../shared/lighting/collections.ts';
import { cueDurationMs, setCueDuration } from '../../../../shared/lighting/cue-timeline.ts';
import { durationUnitMs, maxCueDurationMs } from '../../../../shared/lighting/durations.ts';
import { swapped } from '../../../../shared/swapped.ts';
import {
  ActionList,
  Button,
  CheckBox,
  Choice,
  Column,
  Icon,
  NumberField,
  Row,
  Table,
  withDeleteConfirmation,
} from '../../../kit/index.ts';
import type { Selection } from '../../../shell/views/manage-selection.ts';
import { newLightId } from '../../engine/light-id.ts';
import {
  allCueIds,
  appendClip,
  changeCueList,
  duplicateClips,
  MOST_CUES,
  removeClips,
  renumbered,
  withClipFade,
} from '../../model/playback/cue-edits.ts';
import { changeEntry } from '../../model/playback/entries.ts';
import common from '../lighting.module.css';
import { useSceneEntries } from '../playback/parts.tsx';
import { useConsole, useDesk } from '../use-desk.ts';

type ClipsProps = { readonly list: LightingCueList; readonly selection: Selection };

/**
 * The show is read when the returned function runs, so other parts of the library are taken as
 * they are then. The cues come from the caller's render and replace the list's cues as a whole.
 * The result tells the caller whether the save went through.
 */
function useSaveCues({ id }: LightingCueList) {
  const desk = useConsole();
  return (cues: readonly LightingCue[]) => desk.saveLightingLibrary(changeCueList(desk.show, id, { cues }));
}

export function ClipEditor({ list, selection }: ClipsProps) {
  const save = useSaveCues(list);
  const scenes = useDesk(({ show }) => show.scenes);
  const { name, cues } = list;
  const append = (sceneId: string) => {
    // An id with no scene behind it adds nothing.
    const scene = scenes.find(({ id }) => id === sceneId);
    if (scene) save(appendClip(cues, scene, newLightId()));
  };
  return (
    <Column gap={8}>
      {cues.length > 0 && (
        <Table columns={['Clip', 'Scene', 'Duration', 'Fade (seconds)', 'Order']}>
          {cues.map((cue, index) => (
            <ClipRow key={cue.id} list={list} selection={selection} cue={cue} index={index} />
          ))}
        </Table>
      )}
      <Row wrap style={{ alignItems: 'end', justifyContent: 'space-between' }}>
        <ActionList
          label="Add scene"
          aria-label={`${name} add scene`}
          prompt="Choose a scene to append…"
          of={useSceneEntries()}
          disabled={scenes.length === 0 || cues.length >= MOST_CUES}
          style={{ width: 240 }}
          onValue={append}
        />
        <SelectionRow list={list} selection={selection} />
      </Row>
      <p className={common.note}>
        Duration: 1 ms to 24 hours, including the fade. Output refreshes at 40 frames per second; shorter clips may
        share an output frame. Loop repeats from the first scene; with Loop off, the final look stays until you stop or
        play another timeline. A scene that waits for GO goes on by itself once you give it a duration.
      </p>
    </Column>
  );
}

function SelectionRow({ list, selection }: ClipsProps) {
  const save = useSaveCues(list);
  const { name, cues } = list;
  // Counts the selected clips of this list alone, so a selection made in another timeline leaves
  // the buttons disabled. Duplicating needs room for all the copies at once: with 3 clips
  // selected, the list may hold at most MOST_CUES - 3.
  const count = cues.filter(({ id }) => selection.ids.includes(id)).length;
  // The selection is cleared only after a successful save; if it is refused, the same clips stay
  // selected for another try.
  const remove = () => save(removeClips(cues, selection.ids)) && selection.clear();
  return (
    <Row wrap role="group" aria-label={`${name} clip selection`} data-context-actions>
      <span className={common.note}>{count} clips selected</span>
      <Button onClick={() => selection.all(cues.map(({ id }) => id))}>Select all clips</Button>
      <Button onClick={selection.clear}>Clear clip selection</Button>
      <Button
        disabled={count === 0 || cues.length + count > MOST_CUES}
        onClick={() => save(duplicateClips(cues, selection.ids, newLightId))}
      >
        Duplicate selected clips
      </Button>
      <Button disabled={count === 0} onClick={withDeleteConfirmation(remove, 'Remove selected clips')}>
        Remove selected clips
      </Button>
    </Row>
  );
}

/**
 * The factor to milliseconds doubles as the value of the choice, so ClipRow can divide and
 * multiply by it without a lookup.
 */
const units = [
  [durationUnitMs.ms, 'Milliseconds'],
  [durationUnitMs.s, 'Seconds'],
  [durationUnitMs.min, 'Minutes'],
  [durationUnitMs.h, 'Hours'],
] as const;

function ClipRow({ list, selection, cue, index }: ClipsProps & { readonly cue: LightingCue; readonly index: number }) {
  const desk = useConsole();
  const save = useSaveCues(list);
  // Affects only how the duration is shown and typed. It belongs to this row, starts at seconds on
  // mounting and isn't saved with the cue.
  const [unitMs, setUnitMs] = useState<number>(durationUnitMs.s);
  const { cues } = list;
  const clip = `${list.name} clip ${index + 1}`;
  // In milliseconds, divided by the chosen unit for the field: 90000 appears as 1.5 in minutes,
  // and a typed 1.5 is multiplied and rounded back to 90000. Cutting to 12 digits trims the tail
  // that such divisions leave. While followMs is null the cue has no set duration, and the field
  // marks this number as a proposal.
  const duration = cueDurationMs(cue);
  const change = (part: Partial<LightingCue>) => save(changeEntry(cues, cue.id, part));
  // Takes a function instead of a finished cue so that setCueDuration and withClipFade run inside
  // attempt. Computed beforehand, an error from them would arise outside it.
  const time = (timed: () => LightingCue) => desk.attempt('Could not time the clip', () => change(timed()));
  // The buttons are disabled at the first and the last clip, so index + step stays within the
  // list.
  const move = (step: -1 | 1) => save(renumbered(swapped(cues, index, step)));
  // The checkbox listens to the click because it needs shiftKey, and it passes the cue ids of the
  // whole show as the order to choose from. Picking another scene also copies its name into the
  // cue. Once followMs is set, the fade may be at most 60 seconds and must leave 1 ms after delay
  // and fade: a clip of 5000 ms with a delay of 1000 ms allows (5000 - 1000 - 1) / 1000 = 3.999
  // seconds.
  return (
    <tr>
      <td style={{ whiteSpace: 'nowrap' }}>
        <CheckBox
          label={index + 1}
          aria-label={`Select ${clip}`}
          checked={selection.ids.includes(cue.id)}
          readOnly
          onClick={({ shiftKey }) => selection.choose(cue.id, allCueIds(desk.show), { shiftKey, toggle: true })}
        />
      </td>
      <td style={{ width: '100%' }}>
        <Choice
          aria-label={`${clip} scene`}
          of={useSceneEntries()}
          value={cue.sceneId}
          missing="Missing scene"
          onValue={(sceneId) =>
            change({ sceneId, name: (desk.show.scenes.find(({ id }) => id === sceneId) ?? cue).name })
          }
        />
      </td>
      <td>
        <Row>
          <BoundedNumberInput
            label={`${clip} duration`}
            value={Number((duration / unitMs).toPrecision(12))}
            min={1 / unitMs}
            max={maxCueDurationMs / unitMs}
            isProposal={cue.followMs === null}
            onValue={(typed) => time(() => setCueDuration(cue, Math.round(typed * unitMs)))}
          />
          <Choice
            aria-label={`${clip} duration unit`}
            of={units}
            value={unitMs}
            style={{ width: 120 }}
            onValue={setUnitMs}
          />
        </Row>
      </td>
      <td>
        <BoundedNumberInput
          label={`${clip} fade`}
          value={cue.fadeMs / 1000}
          min={0}
          max={cue.followMs === null ? 60 : Math.min(60, (duration - cue.delayMs - 1) / 1000)}
          onValue={(typed) => time(() => withClipFade(cue, Math.round(typed * 1000)))}
        />
      </td>
      <td>
        <Row>
          <Button icon aria-label={`Move ${clip} earlier`} disabled={index === 0} onClick={() => move(-1)}>
            <Icon of={ArrowLeft} />
          </Button>
          <Button icon aria-label={`Move ${clip} later`} disabled={index === cues.length - 1} onClick={() => move(1)}>
            <Icon of={ArrowRight} />
          </Button>
          <Button
            icon
            tone="quiet"
            aria-label="Remove"
            title="Remove"
            onClick={withDeleteConfirmation(() => save(removeClips(cues, [cue.id])), `Remove scene from ${list.name}`)}
          >
            <Icon of={X} />
          </Button>
        </Row>
      </td>
    </tr>
  );
}

/**
 * The three numbers share one unit, the one on display, so the caller converts before and after.
 */
type BoundedProps = Readonly<Record<'value' | 'min' | 'max', number>> & {
  readonly label: string;
  readonly isProposal?: boolean;
  readonly onValue: (value: number) => void;
};

/** A number beyond its bounds is dropped: cut to fit, a slip of the finger would make a clip a day long. */
function BoundedNumberInput({ label, onValue, ...range }: BoundedProps) {
  // Both bounds are themselves accepted. NaN fails the comparisons, so it is dropped as well, and
  // the cue then keeps its former value.
  return (
    <NumberField
      {...range}
      loose
      data-midi-block
      aria-label={label}
      step="any"
      style={{ width: 76 }}
      onValue={(typed) => typed >= range.min && typed <= range.max && onValue(typed)}
    />
  );
}
