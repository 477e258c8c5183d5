/** Marks the control of a workspace command: its right-click menu offers to learn a key or a MIDI control for it. */
export function controlMappingProps(commandId: string): { readonly 'data-command': string } {
  return { 'data-command': commandId };
}
