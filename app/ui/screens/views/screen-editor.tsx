/*
 * Edits the settings of one screen: its name, facing, feed, display and box in one form, its stage
 * widgets in the other. Neither form keeps a draft here; each change becomes a small patch sent
 * through venues.edit, and the fields show the screen that comes back. Boxes are stored as
 * fractions of the plan and shown as percentages, so values are converted on the way in and out. A
 * disabled fieldset switches off all controls at once when the layout may not be edited.
 */
import { isWithin } from '../../../shared/check.ts';
import { CheckBox, Choice, NameField, NumberField, Row, Slider, TextArea } from '../../kit/index.ts';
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

/**
 * The first entry is the key of the box that the slider reads and writes; the second is its label.
 */
const positions = [
  ['x', 'Horizontal position'],
  ['y', 'Vertical position'],
] as const;

/**
 * The least sizes are fractions like the box itself, and are multiplied by 100 for the number
 * fields.
 */
const spans = [
  ['width', 'Width (%)', LEAST_WIDTH],
  ['height', 'Height (%)', LEAST_HEIGHT],
] as const;

/**
 * The keys must be the boolean members of StageWidgets, since each is read as a checkbox state and
 * written back from one.
 */
const widgetSwitches = [
  ['clock', 'Clock'],
  ['countdown', 'Countdown'],
  ['currentNext', 'Current and next cue'],
] as const;

export function ScreenEditor({ screen }: EditorProps) {
  const { venues, editable } = useVenue();
  const displayState = useSignal(useEngine(screensDesk).displays.state);
  const channels = useSelected((state) => state.outputs.channels);
  // Sends only the members that changed, with the screen's id, so a new name does not carry along
  // older values of the other fields.
  const edit = (patch: ScreenPatch) => venues.edit(editScreen, screen.id, patch);
  // The controls show the normalised box, the same one the tile on the plan is drawn from, so the
  // two agree even if the stored numbers differ from it.
  const box = normalizeScreenBox(screen);
  // Merges the one changed member into the whole box and normalises the result, so a new width is
  // checked together with the position. A width typed as 55 arrives here as 0.55; a number outside
  // least to 100 is dropped by the field's handler and never gets this far.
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
        <Choice
          label="Facing"
          of={{ audience: 'Audience', stage: 'Stage' }}
          value={screen.facing}
          onValue={(facing) => edit({ facing })}
        />
      </div>
      <Choice
        label="This screen shows"
        of={[[null, 'Choose a feed'], ...channels.map(({ id, label, feed }) => [id, `${label} / ${feed}`] as const)]}
        value={screen.outputId}
        missing="Missing output feed"
        onValue={(outputId) => edit({ outputId })}
      />
      <OwnPictureNotice channelId={screen.outputId} />
      <Choice
        label={displayState.mode === 'virtual' ? 'Virtual display' : 'Physical display'}
        of={[
          [null, 'Unassigned'],
          ...(displaysOf(displayState) ?? []).map(({ id, name, width, height, primary }) => {
            // The primary display is listed but cannot be chosen, and its label says why. If
            // displaysOf gives nothing, the list holds just "Unassigned", and a stored id that is
            // not in it reads "Missing display".
            const words = `${name} / ${width} x ${height}${primary ? ' / Control display protected' : ''}`;
            return [id, words, { disabled: primary }] as const;
          }),
        ]}
        value={screen.displayId}
        missing="Missing display"
        onValue={(displayId) => edit({ displayId })}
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

export function StageWidgetsEditor({ screen }: EditorProps) {
  const { venues, editable } = useVenue();
  // A screen without widgets of its own shows the defaults. They are written to it only with the
  // first change, when the patch below spreads them.
  const widgets = screen.stageWidgets ?? defaultStageWidgets;
  // stageWidgets is replaced as a whole, so the current widgets are spread in first; without that,
  // ticking the clock would lose the message and the countdown.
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
