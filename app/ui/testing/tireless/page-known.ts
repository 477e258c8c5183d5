/** What the drawn console still does wrong, to be walked around. Whoever mends a row takes it out. */
export const knownOnPage: readonly (readonly string[])[] = [
  // A recall gives a guest's strip back as it was saved: silent, if the guest wasn't there.
  ['a guest goes on or off air › …', 'snapshot › recall …'],
  ['a guest goes on or off air › …', 'press in the frame › Moment #…'],
];
