/** What the drawn console still does wrong, to be walked around. Whoever mends a row takes it out. */
export const knownOnPage: readonly (readonly string[])[] = [];
