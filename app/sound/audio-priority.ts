const FEATURES = '--disable-features=';

/**
 * On Windows the browser works out which of its windows are covered, and stops their frames. Adds to its switches, before
 * it starts, what keeps a covered Program moving. Gives whether this system needs it.
 */
export function configureWindowsAudioPriority(switches: string[], platform: NodeJS.Platform): boolean {
  if (platform !== 'win32') return false;
  // Of two such lists the browser reads only the last.
  const index = switches.findLastIndex((one) => one.startsWith(FEATURES));
  const [list = FEATURES] = index < 0 ? [] : switches.splice(index, 1);
  const features = new Set([...list.slice(FEATURES.length).split(','), 'CalculateNativeWinOcclusion'].filter(Boolean));
  switches.push(FEATURES + [...features].join(','));
  return true;
}
