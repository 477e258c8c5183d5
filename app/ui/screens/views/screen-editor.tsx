import { isWithin } from '../../../shared/check.ts';
import { CheckBox, NameField, NumberField, Row, Select, Slider, TextArea } from '../../kit/index.ts';
import { OwnPictureNotice } from '../../outputs/views/own-picture-notice.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { displaysOf } from '../engine/displays.ts';
import { screensDesk } from '../engine/screens-desk.ts';
import { normalizeScreenBox, type ScreenBox } from '../model/screen-box.ts';
import {
  defaultStageWidgets,
  LEAST_HEIGHT,
  LEAST_WIDTH,
  LONGEST_COUNTDOWN,
  LONGEST_MESSAGE,
  LONGEST_NAME,
  type StageWidgets,
  type VenueScreen,
} from '../model/venue.ts';
import type { ScreenPatch } from '../model/venue-edits.ts';
import { editScreen } from '../operations/edit-layouts.ts';
import css from './screens-workspace.module.css';
import { useVenue } from './use-screens.ts';

type EditorProps = { readonly screen: VenueScreen };

const positions = [
  ['x', 'Horizontal position'],
  ['y', 'Vertical position'],
] as const;

const spans = [
  ['width', 'Width (%)', LEAST_WIDTH],
  ['height', 'Height (%)', LEAST_HEIGHT],
] as const;

const widgetSwitches = [
  ['clock', 'Clock'],
  ['countdown', 'Countdown'],
  ['currentNext', 'Current and next cue'],
] as const;

export function ScreenEditor({ screen }: EditorProps) {
  const { venues, editable } = useVenue();
  const displayState = useSignal(useEngine(screensDesk).displays.state);
  const channels = useSelected((state) => state.outputs.channels);
  const edit = (patch: ScreenPatch) => venues.edit(editScreen, screen.id, patch);
  const box = normalizeScreenBox(screen);
  const place = (change: Partial<ScreenBox>) => edit(normalizeScreenBox({ ...box, ...change }));
  return (
    <fieldset className={css.fields} disabled={!editable}>
      <div className={css.pair}>
        <NameField
          label="Screen name"
          maxLength={LONGEST_NAME}
          value={screen.name}
          onValue={(name) => edit({ name })}
        />
        <Select
          label="Facing"
          value={screen.facing}
          onChange={({ target }) => edit({ facing: target.value === 'stage' ? 'stage' : 'audience' })}
        >
          <option value="audience">Audience</option>
          <option value="stage">Stage</option>
        </Select>
      </div>
      <Assignment
        label="This screen shows"
        none="Choose a feed"
        gone="Missing output feed"
        choices={channels.map(({ id, label, feed }) => ({ id, text: `${label} / ${feed}` }))}
        chosen={screen.outputId}
        onChoice={(outputId) => edit({ outputId })}
      />
      <OwnPictureNotice channelId={screen.outputId} />
      <Assignment
        label={displayState.mode === 'virtual' ? 'Virtual display' : 'Physical display'}
        none="Unassigned"
        gone="Missing display"
        choices={(displaysOf(displayState) ?? []).map(({ id, name, width, height, primary }) => ({
          id,
          text: `${name} / ${width} x ${height}${primary ? ' / Control display protected' : ''}`,
          disabled: primary,
        }))}
        chosen={screen.displayId}
        onChoice={(displayId) => edit({ displayId })}
      />
      {positions.map(([axis, label]) => (
        <Slider
          key={axis}
          label={label}
          aria-label={label}
          max={1}
          step={0.01}
          value={box[axis]}
          reading={`${Math.round(box[axis] * 100)}%`}
          onChange={({ target }) => place({ [axis]: target.valueAsNumber })}
        />
      ))}
      <div className={css.pair}>
        {spans.map(([span, label, least]) => (
          <NumberField
            key={span}
            label={label}
            loose
            min={least * 100}
            max={100}
            value={Math.round(box[span] * 100)}
            onValue={(percent) => isWithin(least * 100, 100)(percent) && place({ [span]: percent / 100 })}
          />
        ))}
      </div>
    </fieldset>
  );
}

type AssignmentProps = {
  readonly label: string;
  readonly none: string;
  /** Stands for a choice that isn't on offer any more. */
  readonly gone: string;
  readonly choices: readonly { readonly id: string; readonly text: string; readonly disabled?: boolean }[];
  readonly chosen: string | null;
  readonly onChoice: (id: string | null) => void;
};

function Assignment({ label, none, gone, choices, chosen, onChoice }: AssignmentProps) {
  return (
    <Select label={label} value={chosen ?? ''} onChange={({ target }) => onChoice(target.value || null)}>
      <option value="">{none}</option>
      {chosen !== null && !choices.some(({ id }) => id === chosen) && <option value={chosen}>{gone}</option>}
      {choices.map(({ id, text, disabled }) => (
        <option key={id} value={id} disabled={disabled}>
          {text}
        </option>
      ))}
    </Select>
  );
}

export function StageWidgetsEditor({ screen }: EditorProps) {
  const { venues, editable } = useVenue();
  const widgets = screen.stageWidgets ?? defaultStageWidgets;
  const edit = (change: Partial<StageWidgets>) =>
    venues.edit(editScreen, screen.id, { stageWidgets: { ...widgets, ...change } });
  return (
    <fieldset className={css.fields} disabled={!editable}>
      <Row wrap style={{ columnGap: 16 }}>
        {widgetSwitches.map(([widget, label]) => (
          <CheckBox
            key={widget}
            label={label}
            checked={widgets[widget]}
            onChange={({ target }) => edit({ [widget]: target.checked })}
          />
        ))}
      </Row>
      <NumberField
        label="Countdown seconds"
        min={0}
        max={LONGEST_COUNTDOWN}
        value={widgets.countdownSeconds}
        onValue={(seconds) => edit({ countdownSeconds: Math.round(seconds) })}
      />
      <TextArea
        label="Stage message"
        maxLength={LONGEST_MESSAGE}
        value={widgets.message}
        onChange={({ target }) => edit({ message: target.value })}
      />
    </fieldset>
  );
}
