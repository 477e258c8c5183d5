export const applicationBuildId = '2026.11.23-desktop-beta80';

/** Ends the address of each download, so that no cache answers with an older installer. */
export const downloadVersionTag = 'desktop-beta44';
