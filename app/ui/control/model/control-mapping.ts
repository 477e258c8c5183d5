import type { CommandId, StripCommandId } from './commands.ts';

/**
 * Marks the control of a workspace command: its right-click menu offers to learn a key or a MIDI control for it, and
 * its hover text says so, below what the control has to say itself.
 */
export function controlMappingProps(command: CommandId | StripCommandId, hint?: string) {
  const title = [hint, 'Right-click to learn MIDI or keyboard'].filter(Boolean).join('\n');
  return { 'data-command': command, title };
}
