import { memo } from 'react';
import type { LightingCue } from '../../../../shared/lighting/collections.ts';
import { writtenFadeCurve } from '../../../../shared/lighting/fade.ts';
import { DAY } from '../../../../shared/lighting/timecode.ts';
import { Button, CheckBox, Choice, NumberField, Row, withDeleteConfirmation } from '../../../kit/index.ts';
import { useInSight } from '../../../kit/use-in-sight.ts';
import { useRegionMenu } from '../../../shell/views/control-menu-host.tsx';
import { newLightId } from '../../engine/light-id.ts';
import { changeCueList, nextWholeCueNumber } from '../../model/playback/cue-edits.ts';
import { changeEntry, withoutEntry } from '../../model/playback/entries.ts';
import { copyName } from '../../model/show-edits.ts';
import { fadeCurveEntries } from '../fade-curve-choice.tsx';
import { useConsole } from '../use-desk.ts';
import { SceneColors, usePrompts } from './parts.tsx';
import css from './playback.module.css';
import { StageButton, useStageEntry } from './stage-button.tsx';

type CueRowProps = {
  readonly listId: string;
  readonly cue: LightingCue;
  readonly index: number;
  readonly isActive: boolean;
};

const inMs = (seconds: number): number => Math.round(seconds * 1000);

const fadeQuestion = {
  title: 'Cue fade seconds (0 to 60)',
  min: 0,
  max: 60,
  refusal: 'Fade must be between 0 and 60 seconds',
};

export const CueRow = memo(({ listId, cue, index, isActive }: CueRowProps) => {
  const desk = useConsole();
  const { askName, askNumber } = usePrompts();
  const row = useInSight<HTMLTableRowElement>(isActive);
  const { id, number, name, fadeMs, fadeCurve = 'linear', delayMs, followMs, block } = cue;

  function edit(change: (cues: readonly LightingCue[]) => readonly LightingCue[]): void {
    const cues = desk.show.cueLists.find((list) => list.id === listId)?.cues ?? [];
    desk.commitShow(changeCueList(desk.show, listId, { cues: change(cues) }));
  }
  const change = (part: Partial<LightingCue>) => edit((cues) => changeEntry(cues, id, part));
  const setFade = (seconds: number) => change({ fadeMs: inMs(seconds) });
  const remove = () => edit((cues) => withoutEntry(cues, id));
  const target = { listId, cue, index };
  const duplicate = () =>
    edit((cues) => [...cues, { ...cue, id: newLightId(), number: nextWholeCueNumber(cues), name: copyName(name) }]);
  const openMenu = useRegionMenu(
    name,
    [
      useStageEntry('Jump to cue', 'jump', target),
      { label: 'Rename cue…', onSelect: askName('Cue name', name, (name) => change({ name })) },
      { label: 'Edit cue fade time…', onSelect: askNumber(fadeQuestion, fadeMs / 1000, setFade) },
      {
        label: block ? 'Disable tracking block' : 'Block tracking at this cue',
        onSelect: () => change({ block: !block }),
      },
      { label: 'Duplicate cue at end', onSelect: duplicate },
      { label: 'Remove cue…', danger: true, onSelect: remove },
    ],
    `Cue ${number}`,
  );
  const seconds = { min: 0, max: 60, step: 0.001, style: { width: 'clamp(56px, 5vw, 72px)' } };

  return (
    <tr ref={row} aria-current={isActive} onContextMenu={openMenu}>
      <td>{number}</td>
      <th className={css.name} title={name}>
        {name}
        <SceneColors sceneId={cue.sceneId} />
      </th>
      <td>
        <NumberField {...seconds} aria-label={`${name} fadeMs`} value={fadeMs / 1000} onValue={setFade} />
      </td>
      <td>
        <Choice
          aria-label={`${name} fade curve`}
          of={fadeCurveEntries}
          value={fadeCurve}
          style={{ width: 'clamp(96px, 7.5vw, 108px)' }}
          onValue={(curve) => change({ fadeCurve: writtenFadeCurve(curve).fadeCurve })}
        />
      </td>
      <td>
        <NumberField
          {...seconds}
          aria-label={`${name} delayMs`}
          placeholder="Manual"
          value={delayMs / 1000}
          onValue={(typed) => change({ delayMs: inMs(typed) })}
          onClear={() => delayMs > 0 && change({ delayMs: 0 })}
        />
      </td>
      <td>
        <NumberField
          loose
          aria-label={`${name} followMs`}
          placeholder="Manual"
          min={0.001}
          max={DAY}
          step={0.001}
          value={followMs === null ? null : followMs / 1000}
          style={{ width: 'clamp(80px, 7.5vw, 108px)' }}
          onValue={(typed) => change({ followMs: inMs(typed) })}
          onClear={() => change({ followMs: null })}
        />
      </td>
      <td>
        <CheckBox
          aria-label={`${name} block`}
          checked={block}
          onChange={({ target }) => change({ block: target.checked })}
        />
      </td>
      <td>
        <Row>
          <StageButton does="jump" to={target}>
            Jump
          </StageButton>
          <Button tone="quiet" onClick={withDeleteConfirmation(remove, 'Remove')}>
            Remove
          </Button>
        </Row>
      </td>
    </tr>
  );
});
