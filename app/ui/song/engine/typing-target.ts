const KEEPS_KEYS = 'input, textarea, select, dialog, [role="dialog"]';

/** Keys typed here belong to a field or a dialog: they start no playback and delete no clip. */
export const isTypingTarget = (element: HTMLElement | undefined): boolean =>
  element !== undefined && (element.isContentEditable || element.closest(KEEPS_KEYS) !== null);
