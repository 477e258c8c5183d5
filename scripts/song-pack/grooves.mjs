import { levelled, RATE } from './drums.mjs';

/** Two bars of sixteenths, a digit for how hard each is hit. The name ends in the tempo. */
const patterns = {
  'worship-groove-80': {
    kick: '9.....6.8....... 9.....6.8.....5.',
    snare: '....7.......7... ....7.......7...',
    tom: '..........4..... ..........4..45.',
    shaker: '7353735373537353 7353735373537353',
  },
  'pop-groove-100': {
    kick: '9......69.7..... 9......69.7..6..',
    snare: '....9.......9... ....9....2..9..3',
    hat: '8.5.8.5.8.5.8.5. 8.5.8.5.8.5.8...',
    'open-hat': '................ ..............6.',
  },
  'dance-groove-120': {
    kick: '9...9...9...9... 9...9...9...9...',
    clap: '....8.......8... ....8.......8..5',
    hat: '54.354.354.354.3 54.354.354.354.3',
    'open-hat': '..6...6...6...6. ..6...6...6...6.',
  },
  'half-time-140': {
    kick: '9.....7......... 9..6..7.....6...',
    snare: '........9....... ........9......3',
    clap: '........5....... ........5.......',
    hat: '8.5.7.5.8.5.7.5. 8.5.7.5.8.5.7455',
  },
};

/** What rings beyond the end sounds at the beginning, so the loop has no seam. @param {Record<string, Float64Array>} drums */
export function makeGrooves(drums) {
  const made = Object.entries(patterns).map(([name, rows]) => {
    const length = Math.round((8 * 60 * RATE) / Number(name.split('-').at(-1)));
    const samples = new Float64Array(length);
    for (const [drum, row] of Object.entries(rows)) {
      [...row.replace(' ', '')].forEach((force, step) => {
        if (force === '.') return;
        drums[drum]?.forEach((sample, at) => {
          const place = (Math.round((step * length) / 32) + at) % length;
          samples[place] = (samples[place] ?? 0) + (sample * Number(force)) / 9;
        });
      });
    }
    return /** @type {const} */ ([name, levelled(samples, -3)]);
  });
  return Object.fromEntries(made);
}
