/*
 * Recalls and saves channel strip presets. `PresetPicker` does the work for any strip: it lists
 * the presets of one scope, and its owner supplies `capture` and `apply`; `StripPresetPicker`
 * supplies them for the mixer. Plug-ins load asynchronously, so recall and save both run inside
 * `status.attempt`, which also gives the busy state and the message. After a save, a window event
 * makes the mounted pickers read the list again.
 */
import { useEffect, useState } from 'react';
import type { Vst3Rack } from '../../effects/engine/vst3-rack.ts';
import { ActionList, Button, Column, Row, StatusLine, TextField } from '../../kit/index.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import { listStripPresets, saveStripPreset } from '../engine/strip-libraries.ts';
import { vst3Rack } from '../engine/vst3-inserts.ts';
import { channelOf, effectsOf } from '../model/mixer-state.ts';
import { type ChannelStripPreset, captureStripPreset, scopeOf } from '../model/strip-preset.ts';
import { applyStripPreset } from '../operations/strip-effects.ts';
import { useListing } from './use-listing.ts';

/** Every picker of the window hears that one of them has saved. */
const SAVED = 'corvellan-strip-presets';

type StripPresetPickerProps = {
  /** A channel's id, or `master`. */
  readonly stripId: string;
  readonly label: string;
};

/** Of the mixer's strips. */
export function StripPresetPicker({ stripId, label }: StripPresetPickerProps) {
  const shell = useShell();
  const plugins = useEngine(vst3Rack);
  // Reads the shell's state when called and not when drawn. Saving depends on this: it captures
  // the plug-ins first, and the preset must be built from the state after that.
  const capture = (id: string, name: string) => {
    const { mixer } = shell.state;
    return captureStripPreset(id, name, channelOf(mixer, stripId) ?? mixer.master, effectsOf(mixer, stripId));
  };
  const apply = (preset: ChannelStripPreset) => void shell.run(applyStripPreset, stripId, preset);
  return <PresetPicker {...{ stripId, label, plugins, capture, apply }} scope={scopeOf(stripId)} />;
}

type PresetPickerProps = StripPresetPickerProps & {
  readonly scope: ChannelStripPreset['scope'];
  readonly plugins: Vst3Rack;
  readonly capture: (id: string, name: string) => ChannelStripPreset;
  readonly apply: (preset: ChannelStripPreset) => void;
};

export function PresetPicker({ stripId, label, scope, plugins, capture, apply }: PresetPickerProps) {
  const status = useStatus();
  const { isBusy } = useSignal(status);
  const { records = [], trouble, reload } = useListing(listStripPresets, 'preset');
  // `undefined` shows the list, any string shows the name field. An empty string therefore still
  // means naming, and clearing the field doesn't close it.
  const [name, setName] = useState<string>();
  // Only presets of the same scope are offered, so one made for another kind of strip can't be
  // chosen here.
  const presets = records.filter((preset) => preset.scope === scope);
  // The listener is replaced when `reload` changes, and taken off when the picker goes.
  useEffect(() => {
    addEventListener(SAVED, reload);
    return () => removeEventListener(SAVED, reload);
  }, [reload]);

  const recall = (id: string) =>
    status.attempt(async () => {
      const preset = presets.find((one) => one.id === id);
      // The preset may have left the list since it was drawn; then nothing is changed and there is
      // no message.
      if (!preset) return undefined;
      // Its plug-ins first: when they don't load, nothing changes.
      await plugins.configure(stripId, preset.vst, (vst) => apply({ ...preset, vst }));
      return `Recalled ${preset.name}`;
    }, 'Preset could not be recalled');
  // The order matters: the plug-ins are captured before the preset is built, and the others are
  // told only after it is stored. If a step fails, the name stays in its field for another try.
  const save = () =>
    status.attempt(async () => {
      await plugins.captureChain(stripId);
      const preset = capture(randomUuid(), name ?? '');
      await saveStripPreset(preset);
      // This picker listens on the same window, so its own list is renewed in the same way.
      dispatchEvent(new Event(SAVED));
      setName(undefined);
      return `Saved ${preset.name}`;
    }, 'Preset could not be saved');

  return (
    <Column role="group" aria-label={`${label} channel strip presets`} gap={4}>
      {name === undefined ? (
        <Row>
          <ActionList
            grow
            aria-label="Channel strip preset"
            prompt="Recall preset…"
            disabled={isBusy}
            onFocus={reload}
            of={presets.map(({ id, name }) => [id, name] as const)}
            onValue={recall}
          />
          <Button onClick={() => setName(label)}>Save Preset…</Button>
        </Row>
      ) : (
        <Row>
          <TextField
            grow
            autoFocus
            aria-label="Channel strip preset name"
            maxLength={120}
            disabled={isBusy}
            value={name}
            onChange={({ target }) => setName(target.value)}
            onKeyDown={({ key }) => key === 'Enter' && name.trim() && save()}
          />
          <Button tone="primary" disabled={!name.trim()} busy={isBusy} onClick={save}>
            Save
          </Button>
          <Button disabled={isBusy} onClick={() => setName(undefined)}>
            Cancel
          </Button>
        </Row>
      )}
      <StatusLine of={status} />
      {trouble && <StatusLine tone="failure">{trouble}</StatusLine>}
    </Column>
  );
}
