/*
 * Draws one fader that drives a single attribute across the selected lights that have it. Its
 * position comes from the live stage look, and moving it writes a level to the programmer, so the
 * fader itself stores nothing. Name and color come from the fixture profiles; the menu changes
 * them through a small dialog that commits to the show. Levels are fractions from 0 to 1
 * throughout and are scaled to 255 or 100 only for display.
 */
import { type CSSProperties, useMemo, useState } from 'react';
import { type FixtureAttribute, isManualChannelAttribute } from '../../../../shared/lighting/attributes.ts';
import type { PatchedLight } from '../../../../shared/lighting/fixtures.ts';
import type { FaderPresentation } from '../../../../shared/lighting/profiles.ts';
import { ColorField, Fader, Row, TextField } from '../../../kit/index.ts';
import { ControlMenuRegion } from '../../../shell/views/control-menu-host.tsx';
import { deleteFader, setProgrammerAttribute } from '../../engine/programmer-edits.ts';
import { emitterColor } from '../../model/look-colors.ts';
import {
  aimsFinely,
  commonPresentation,
  faderLevel,
  lightsWith,
  setFaderPresentation,
} from '../../model/programmer.ts';
import { FormDialog } from '../dialogs/form-dialog.tsx';
import { useOpenDialog } from '../dialogs/lighting-dialogs.tsx';
import common from '../lighting.module.css';
import { useConsole, useStageLook } from '../use-desk.ts';
import css from './programmer.module.css';

type Props = { readonly attribute: FixtureAttribute; readonly selectedLights: readonly PatchedLight[] };

/** One attribute of all selected lights that have it. */
export function ProgrammerFader({ attribute, selectedLights }: Props) {
  const desk = useConsole();
  const openDialog = useOpenDialog();
  const lights = useMemo(() => lightsWith(selectedLights, attribute), [selectedLights, attribute]);
  const presentation = useMemo(() => commonPresentation(lights, attribute), [lights, attribute]);
  // Manual attributes end in their channel number, so channel7 gives 7. For named attributes this
  // stays undefined, and the tests below use that to tell the two kinds apart.
  const channel = isManualChannelAttribute(attribute) ? Number(attribute.slice('channel'.length)) : undefined;
  // Numbered channels read as raw DMX values, named attributes as percent.
  const full = channel ? 255 : 100;
  // Also sets the step: two decimals move by 0.01, none by 1.
  const decimals = aimsFinely(lights, attribute) ? 2 : 0;
  // Rounded as it is shown: a level of 0.5 reads 50 on a percent fader and 128 on a DMX one, where
  // 127.5 is rounded up.
  const value = useStageLook((look) => Number((faderLevel(look, lights, attribute).level * full).toFixed(decimals)));
  const mixed = useStageLook((look) => faderLevel(look, lights, attribute).mixed);
  // A name in the profiles wins. Without one, channel 7 reads CH 07 and other attributes show
  // their own key.
  const label = presentation.label ?? (channel ? `CH ${String(channel).padStart(2, '0')}` : attribute);
  // Steps the hue by 37 degrees per channel so that neighbors look different: channel 1 gets 207,
  // channel 2 gets 244, and channel 7 wraps from 429 to 69.
  const tint = presentation.color ?? (channel ? `hsl(${(channel * 37 + 170) % 360} 70% 60%)` : emitterColor(attribute));

  // The change is addressed to profiles, not to single lights. Two lights that share a profile put
  // the same id in the list twice.
  const present = (change: FaderPresentation) =>
    desk.commitShow(
      setFaderPresentation(
        desk.show,
        lights.map(({ profile }) => profile.id),
        attribute,
        change,
      ),
    );
  // Returns the menu handler instead of opening the dialog at once. The mode becomes the one key
  // of the change, for example a color alone, and the success message follows only if the show was
  // committed.
  const edit = (mode: keyof FaderPresentation, initial: string) => () =>
    openDialog((close) => (
      <FaderEditor
        mode={mode}
        initial={initial}
        onClose={close}
        onSave={(value) =>
          present({ [mode]: value }) && desk.report('Fader appearance saved / current output continues')
        }
      />
    ));
  // The color editor starts from the stored color or a fixed hex value, not from the tint, which
  // can be an hsl() string. A reset passes both keys as undefined, whereas an edit passes just
  // one.
  const actions = [
    { label: 'Rename fader', onSelect: edit('label', label) },
    { label: 'Change fader color', onSelect: edit('color', presentation.color ?? '#66ccff') },
    { label: 'Delete fader', danger: true, onSelect: () => deleteFader(desk, attribute) },
    { label: 'Reset fader appearance', onSelect: () => present({ label: undefined, color: undefined }) },
  ];
  // The scale marks are quarters of the full value, rounded for the label only: on a DMX fader
  // they read 0, 64, 128, 191 and 255. A move is divided by the same full value, so 255 there and
  // 100 on a percent fader both send 1.
  return (
    <ControlMenuRegion
      className={css.strip}
      style={{ '--tint': tint } as CSSProperties}
      label={label}
      detail="Fader appearance / selected fixture profiles"
      actions={actions}
    >
      <span className={css.name} title={`${label} / ${channel ? `Channel ${channel} / unknown function` : attribute}`}>
        {label}
      </span>
      <Fader
        aria-label={channel ? `Manual channel ${channel}` : `Lighting ${attribute}`}
        data-default-value={0}
        max={full}
        step={10 ** -decimals}
        value={value}
        reading={mixed ? 'Mixed' : `${value.toFixed(decimals)}${channel ? '' : '%'}`}
        scale={[0, 0.25, 0.5, 0.75, 1].map((part) => [String(Math.round(part * full)), part * full])}
        onValue={(moved) => setProgrammerAttribute(desk, attribute, moved / full)}
      />
    </ControlMenuRegion>
  );
}

/**
 * Lower case matters, because a swatch counts as pressed when its text equals the current value
 * exactly.
 */
const swatches = ['#ff5555', '#44dd88', '#5599ff', '#ffffff', '#ffbb33', '#bb66ff'];

type EditorProps = {
  readonly mode: keyof FaderPresentation;
  readonly initial: string;
  readonly onSave: (value: string) => void;
  readonly onClose: () => void;
};

/**
 * Edits either the name or the color, both as plain text in one state value. Nothing reaches the
 * show before the form is submitted, and a blank value marks the form as incomplete.
 */
function FaderEditor({ mode, initial, onSave, onClose }: EditorProps) {
  const [value, setValue] = useState(initial);
  // Trims first, so spaces around a name are not stored, then closes the dialog.
  const save = () => {
    onSave(value.trim());
    onClose();
  };
  return (
    <FormDialog
      title={mode === 'label' ? 'Rename fader' : 'Change fader color'}
      submit="Save"
      incomplete={!value.trim()}
      onSubmit={save}
      onClose={onClose}
    >
      <p className={common.note}>Applies to this channel in the selected fixture profiles.</p>
      {mode === 'label' ? (
        <TextField
          label="Fader name"
          required
          maxLength={80}
          value={value}
          onChange={({ target }) => setValue(target.value)}
        />
      ) : (
        <Row style={{ alignItems: 'end' }}>
          <ColorField
            grow
            label="Fader color"
            required
            value={value}
            onChange={({ target }) => setValue(target.value)}
          />
          {swatches.map((color) => (
            <button
              key={color}
              type="button"
              className={css.swatch}
              aria-label={`Choose ${color}`}
              aria-pressed={color === value}
              style={{ background: color }}
              onClick={() => setValue(color)}
            />
          ))}
        </Row>
      )}
    </FormDialog>
  );
}
