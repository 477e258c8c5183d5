const KEEPS_KEYS = 'input, textarea, select, dialog, [role="dialog"], [role="menu"]';

/** Keys typed here belong to a field, a dialog or a menu: they start no playback and delete no clip. */
export const isTypingTarget = (element: HTMLElement | undefined): boolean =>
  element !== undefined && (element.isContentEditable || element.closest(KEEPS_KEYS) !== null);
