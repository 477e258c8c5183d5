/** The eight messages of MIDI time code for a frame count at 25 fps, in the order of their pieces. */
export function quarterFrames(frame: number): number[][] {
  const seconds = Math.floor(frame / 25);
  const hoursAndRate = Math.floor(seconds / 3600) | (1 << 5);
  const parts = [frame % 25, seconds % 60, Math.floor(seconds / 60) % 60, hoursAndRate];
  return parts.flatMap((part) => [part & 15, part >> 4]).map((nibble, piece) => [0xf1, (piece << 4) | nibble]);
}

/** A running clock: each label takes two frames. */
export const timecodeFrom = (frame: number, labels: number): number[][] =>
  Array.from({ length: labels }, (_, index) => quarterFrames(frame + 2 * index)).flat();

export const mmc = (...command: number[]): number[] => [0xf0, 0x7f, 0x7f, 6, ...command, 0xf7];

/** `rate` is the code of the frame rate. */
export const mmcLocate = (rate: number, minutes: number, seconds: number, frames: number, subframes = 0): number[] =>
  mmc(0x44, 6, 1, rate << 5, minutes, seconds, frames, subframes);
