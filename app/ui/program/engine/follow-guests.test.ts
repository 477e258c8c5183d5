import { expect, test } from 'vitest';
import { sendPreviewToOutput } from '../../outputs/operations/send-preview.ts';
import type { Shell } from '../../shell/shell.ts';
import { changeStreaming } from '../../streaming/operations/change-streaming.ts';
import { openTestShell } from '../../testing/shell.ts';
import { programState } from '../model/derived.ts';
import { backgroundPreset } from '../model/program-background.ts';
import { chooseBackgroundPreset, chooseGuestBackground } from '../operations/background.ts';
import { followGuests } from './follow-guests.ts';

const background = (shell: Shell) => programState(shell.state).programBackground;
const anna = { id: 'a1', name: 'Anna', live: false };

test('a guest who drops out keeps their place from one with the same name, until the room ends', () => {
  const { shell } = openTestShell();
  shell.run(chooseBackgroundPreset, backgroundPreset('space-galaxy-1'));
  const before = background(shell);
  followGuests(shell);
  const [output] = shell.state.outputs.channels;
  const shown = () => [
    background(shell)?.deviceId,
    shell.state.outputs.channels[0]?.content?.programBackground?.deviceId,
  ];

  shell.run(changeStreaming, { guestRoomOpen: true, guests: [anna] });
  shell.run(chooseGuestBackground, 'a1', 'Anna');
  if (output) shell.run(sendPreviewToOutput, output);
  shell.run(changeStreaming, { guests: [] });
  expect(shown()).toEqual(['guest:a1', 'guest:a1']);
  shell.run(changeStreaming, { guests: [{ ...anna, id: 'a2' }] });
  expect(shown()).toEqual(['guest:a1', 'guest:a1']);

  shell.run(changeStreaming, { guestRoomOpen: false, guests: [] });
  expect(background(shell)).toEqual(before);
  expect(shown()).toEqual([undefined, undefined]);
});

test('a guest of last Sunday is no background any more', () => {
  const { shell } = openTestShell();
  shell.run(chooseGuestBackground, 'a1', 'Anna');
  followGuests(shell);
  expect(background(shell)?.deviceId).toBeUndefined();
});
