import { useState } from 'react';
import { Button, Choice, withDeleteConfirmation } from '../../kit/index.ts';
import type { Status } from '../../shell/status.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import type { MidiInputMode, WorkspaceMidiBinding } from '../model/bindings.ts';
import { midiWorkspaceLabels, type WorkspaceMidiCommand } from '../model/commands.ts';
import { midiBindingKind, suits, toProjectMidiBinding } from '../model/mapping-file.ts';
import { controlName } from '../model/midi-message.ts';
import { removeBinding } from '../operations/learn.ts';
import { retargetMidiBinding, setMidiInputMode } from '../operations/mappings.ts';
import css from './mappings-panel.module.css';

const modeLabels: Readonly<Record<MidiInputMode, string>> = {
  absolute: 'Absolute 0–127',
  'relative-twos-complement': "Relative / two's complement",
  'relative-binary-offset': 'Relative / binary offset',
  'relative-sign-magnitude': 'Relative / sign-magnitude',
};

type MappingRowProps = {
  readonly binding: WorkspaceMidiBinding;
  readonly catalog: readonly WorkspaceMidiCommand[];
  readonly status: Status;
};

export function MappingRow({ binding, catalog, status: news }: MappingRowProps) {
  const shell = useShell();
  // Hundreds of rows with hundreds of targets each: a list is filled when somebody comes to it.
  const [isChoosing, setChoosing] = useState(false);
  const { id, input, channel, trigger, mode = 'absolute' } = binding;
  const target = catalog.find((command) => command.id === binding.command);
  const name = target?.label ?? binding.label;
  const kind = midiBindingKind(binding);
  const isExact = toProjectMidiBinding(binding) !== undefined;
  const [status = 0, number = 0] = trigger.split(':').map(Number);

  function chooseMode(chosen: MidiInputMode): void {
    shell.run(setMidiInputMode, id, chosen);
    news.say(
      chosen === 'absolute'
        ? 'Mapping uses absolute 0–127 values'
        : 'Relative mode saved / verify the encoder mode in the controller manual before use',
    );
  }

  return (
    <li aria-label={name} className={css.mapping}>
      <div className={css.names}>
        <p>
          <strong>{name}</strong> {kind && <span>{controlName(status, number)}</span>}
        </p>
        <p className={css.hint}>
          {isExact
            ? `${input} / ${midiWorkspaceLabels[target?.workspace ?? 'legacy']} / MIDI channel ${channel}`
            : `${input} / legacy all devices or channels; relearn for exact routing`}
        </p>
      </div>
      <Button
        tone="quiet"
        aria-label={`Remove ${binding.label}`}
        onClick={withDeleteConfirmation(() => shell.run(removeBinding, id), `Remove ${binding.label}`)}
      >
        Remove
      </Button>
      <div className={css.choices}>
        {target && kind && (
          <Choice
            aria-label="Edit workspace MIDI target"
            of={catalog
              .filter((command) => command === target || (isChoosing && suits(command, { kind, mode })))
              .map((command) => [command.id, `${midiWorkspaceLabels[command.workspace]} / ${command.label}`])}
            value={target.id}
            onPointerEnter={() => setChoosing(true)}
            onFocus={() => setChoosing(true)}
            onValue={(command) => shell.run(retargetMidiBinding, id, command)}
          />
        )}
        {target?.kind === 'fader' && kind === 'cc' && isExact && (
          <Choice aria-label="MIDI input mode" of={modeLabels} value={mode} onValue={chooseMode} />
        )}
      </div>
    </li>
  );
}
