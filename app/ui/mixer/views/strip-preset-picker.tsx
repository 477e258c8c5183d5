import { useEffect, useState } from 'react';
import { Button, Column, Row, Select, TextField } from '../../kit/index.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { useAttempt } from '../../shell/views/use-attempt.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import { listStripPresets, saveStripPreset } from '../engine/strip-libraries.ts';
import { vst3Rack } from '../engine/vst3-inserts.ts';
import { channelOf, effectsOf } from '../model/mixer-state.ts';
import { captureStripPreset, scopeOf } from '../model/strip-preset.ts';
import { applyStripPreset } from '../operations/strip-effects.ts';
import css from './audio-tools.module.css';
import { useListing } from './use-listing.ts';

/** Every picker of the window hears that one of them has saved. */
const SAVED = 'corvellan-strip-presets';

type StripPresetPickerProps = {
  /** A channel's id, or `master`. */
  readonly stripId: string;
  readonly label: string;
};

export function StripPresetPicker({ stripId, label }: StripPresetPickerProps) {
  const shell = useShell();
  const plugins = useEngine(vst3Rack);
  const { attempt, problem, busy } = useAttempt('Preset could not be saved');
  const { records = [], trouble, reload } = useListing(listStripPresets, 'preset');
  const [name, setName] = useState<string>();
  const [done, setDone] = useState('');
  const presets = records.filter(({ scope }) => scope === scopeOf(stripId));
  useEffect(() => {
    addEventListener(SAVED, reload);
    return () => removeEventListener(SAVED, reload);
  }, [reload]);

  const recall = (id: string) =>
    attempt(async () => {
      const preset = presets.find((one) => one.id === id);
      if (!preset) return;
      // Its plug-ins first: when they don't load, nothing changes.
      await plugins.configure(
        stripId,
        preset.vst,
        (vst) => void shell.run(applyStripPreset, stripId, { ...preset, vst }),
      );
      setDone(`Recalled ${preset.name}`);
    });
  const save = () =>
    attempt(async () => {
      await plugins.captureChain(stripId);
      const { mixer } = shell.state;
      const source = channelOf(mixer, stripId) ?? mixer.master;
      const preset = captureStripPreset(randomUuid(), name ?? '', source, effectsOf(mixer, stripId));
      await saveStripPreset(preset);
      dispatchEvent(new Event(SAVED));
      setName(undefined);
      setDone(`Saved ${preset.name}`);
    });
  const status = problem || [done, trouble].filter(Boolean).join('. ');

  return (
    <Column role="group" aria-label={`${label} channel strip presets`} gap={4}>
      {name === undefined ? (
        <Row>
          <Select
            grow
            aria-label="Channel strip preset"
            value=""
            disabled={busy}
            onFocus={reload}
            onChange={({ target }) => recall(target.value)}
          >
            <option value="">Recall preset…</option>
            {presets.map((preset) => (
              <option key={preset.id} value={preset.id}>
                {preset.name}
              </option>
            ))}
          </Select>
          <Button onClick={() => setName(label)}>Save Preset…</Button>
        </Row>
      ) : (
        <Row>
          <TextField
            grow
            autoFocus
            aria-label="Channel strip preset name"
            maxLength={120}
            disabled={busy}
            value={name}
            onChange={({ target }) => setName(target.value)}
            onKeyDown={({ key }) => key === 'Enter' && name.trim() && save()}
          />
          <Button tone="primary" disabled={!name.trim()} busy={busy} onClick={save}>
            Save
          </Button>
          <Button disabled={busy} onClick={() => setName(undefined)}>
            Cancel
          </Button>
        </Row>
      )}
      {status && (
        <p role="status" className={css.note}>
          {status}
        </p>
      )}
    </Column>
  );
}
