import { useMemo } from 'react';
import { Button, Choice, Row } from '../../kit/index.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { midiWorkspaceLabels, workspaceMidiCommands } from '../model/commands.ts';
import { changeControl } from '../operations/change-control.ts';
import { cancelLearn } from '../operations/learn.ts';

const ways = {
  midi: { field: 'midiCommand', list: 'MIDI command to learn', button: 'Learn' },
  key: { field: 'keyCommand', list: 'Keyboard command to learn', button: 'Learn Key' },
} as const;

/** Of all commands. The few that run a service stand before the mixer's many. */
const groups = [...new Set(workspaceMidiCommands().map(({ workspace }) => workspace))].sort(
  (a, b) => Number(a === 'audio') - Number(b === 'audio'),
);

type LearnRowProps = { readonly by: keyof typeof ways; readonly onLearn: (command: string) => void };

/** Chooses a command and listens for it. A second press stops listening. */
export function LearnRow({ by, onLearn }: LearnRowProps) {
  const shell = useShell();
  const { field, list, button } = ways[by];
  const channels = useSelected(({ mixer }) => mixer.channels.length);
  const commands = useMemo(() => workspaceMidiCommands(channels), [channels]);
  const chosen = useSelected(({ control }) => control[field]);
  // The chosen channel may have left the mixer.
  const command = commands.some(({ id }) => id === chosen) ? chosen : 'take-live';
  const listening = useSelected(({ control }) => control.learning?.by === by && control.learning.command === command);
  return (
    <Row>
      <Choice
        grow
        aria-label={list}
        of={groups.map((workspace) => ({
          group: midiWorkspaceLabels[workspace],
          of: commands.filter((one) => one.workspace === workspace).map(({ id, label }) => [id, label] as const),
        }))}
        value={command}
        onValue={(id) => shell.run(changeControl, { [field]: id })}
      />
      <Button pressed={listening} onClick={() => (listening ? shell.run(cancelLearn) : onLearn(command))}>
        {button}
      </Button>
    </Row>
  );
}
