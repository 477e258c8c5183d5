/**
 * Holds a fixed table of synthesizer presets as plain data, where each entry joins its labels with
 * an engine and the numbers that shape its sound. Every entry spreads the result of one small
 * helper, which turns a positional envelope tuple into named fields. The settings that only some
 * engines get, `wave` and `damping`, follow that spread as literal fields. The tuple's labels are
 * documentation alone: the compiler accepts any four numbers, so their order has to be kept by
 * hand.
 */
type Envelope = readonly [attack: number, decay: number, sustain: number, release: number];

/**
 * The type doesn't tie `engine` to the optional fields. In the table, `damping` comes with every
 * `guitar` engine and with no other, and `wave` with `bass`, `pad`, `strings`, `brass` and
 * `pluck`, but a preset that breaks this pattern still compiles.
 */
export type InstrumentPreset = {
  /**
   * Must be unique, which the compiler doesn't check: the lookup takes the first match, so a
   * second preset with the same id would never be found. Tracks refer to presets by this id, so
   * after a rename those with the old one fall back to the first preset.
   */
  readonly id: string;
  readonly name: string;
  /**
   * Presets are grouped by this exact text, so a spelling that differs in one character makes a
   * family of its own.
   */
  readonly family: string;
  readonly description: string;
  /**
   * Names the way the sound is made, not the family it is listed under: `finger-bass` and `harp`
   * both use `guitar`, though one stands among the basses and the other among the plucks.
   */
  readonly engine:
    | 'keys'
    | 'electric'
    | 'organ'
    | 'guitar'
    | 'bass'
    | 'pad'
    | 'strings'
    | 'brass'
    | 'flute'
    | 'pluck'
    | 'bell'
    | 'drums';
  /** Seconds, but `sustain`: a share of the note's peak. */
  readonly attack: number;
  readonly decay: number;
  /**
   * From 0 to 1: at 0 nothing is left once the decay is over, at 0.9 the level hardly drops.
   */
  readonly sustain: number;
  readonly release: number;
  /** Hz: the low-pass at full velocity. */
  readonly tone: number;
  /** The levels of its partials; of an ensemble (pad, strings, brass), their ratios to the note. */
  readonly harmonics: readonly number[];
  /** Absent: sines. */
  readonly wave?: 'sawtooth' | 'triangle';
  /** How fast a plucked string loses its highs. */
  readonly damping?: number;
};

/**
 * Spread into a preset literal, so a field written after the spread replaces the one from here.
 * For `piano`, `[0.004, 1.2, 0.12, 0.25]` becomes attack 0.004, decay 1.2, sustain 0.12 and
 * release 0.25.
 */
function sound(engine: InstrumentPreset['engine'], envelope: Envelope, tone: number, harmonics: readonly number[]) {
  const [attack, decay, sustain, release] = envelope;
  return { engine, attack, decay, sustain, release, tone, harmonics };
}

/**
 * The tuple type promises at least one entry, so index 0 is known to be a preset. That first entry
 * is also the fallback for unknown ids, and the order here sets the order of the families. Read
 * `harmonics` by engine: for an A of 440 Hz, the ratios `[1, 0.998, 1.002]` of `pad` mean 440,
 * 439.12 and 440.88 Hz, close enough to beat slowly, while `[1, 2, 3]` of `choir-pad` means 440,
 * 880 and 1320 Hz.
 */
export const instrumentCatalog: readonly [InstrumentPreset, ...InstrumentPreset[]] = [
  {
    id: 'piano',
    name: 'Corvellan Soft Keys',
    family: 'Pianos',
    description: 'Warm, rounded piano-like keys',
    ...sound('keys', [0.004, 1.2, 0.12, 0.25], 6500, [1, 0.42, 0.2, 0.09, 0.04]),
  },
  {
    id: 'grand',
    name: 'Corvellan Concert Keys',
    family: 'Pianos',
    description: 'Bright dynamic piano-like keys',
    ...sound('keys', [0.003, 1.8, 0.16, 0.35], 12000, [1, 0.55, 0.3, 0.16, 0.08, 0.04]),
  },
  {
    id: 'felt',
    name: 'Corvellan Felt Keys',
    family: 'Pianos',
    description: 'Soft dark keys for intimate arrangements',
    ...sound('keys', [0.012, 1.1, 0.08, 0.4], 2400, [1, 0.2, 0.07]),
  },
  {
    id: 'upright',
    name: 'Corvellan Upright Keys',
    family: 'Pianos',
    description: 'Compact woody keyboard tone',
    ...sound('keys', [0.004, 0.85, 0.1, 0.18], 5200, [1, 0.5, 0.25, 0.13]),
  },
  {
    id: 'epiano',
    name: 'Corvellan Electric Keys',
    family: 'Electric pianos',
    description: 'Rounded tine-style electric keys',
    ...sound('electric', [0.004, 1.5, 0.18, 0.3], 8000, [1, 0.22, 0.08]),
  },
  {
    id: 'bright-ep',
    name: 'Corvellan Bright Tines',
    family: 'Electric pianos',
    description: 'Bell attack and warm electric sustain',
    ...sound('electric', [0.003, 1.8, 0.2, 0.4], 12000, [1, 0.4, 0.14]),
  },
  {
    id: 'reed-ep',
    name: 'Corvellan Reed Keys',
    family: 'Electric pianos',
    description: 'Reedy electric keyboard for soul and gospel',
    ...sound('electric', [0.005, 0.9, 0.3, 0.22], 4500, [1, 0.36, 0.23, 0.1]),
  },
  {
    id: 'organ',
    name: 'Corvellan Drawbar Organ',
    family: 'Organs',
    description: 'Smooth additive drawbar organ',
    ...sound('organ', [0.005, 0.1, 0.85, 0.04], 10000, [1, 0.55, 0.4, 0.3, 0.12]),
  },
  {
    id: 'church-organ',
    name: 'Corvellan Chapel Organ',
    family: 'Organs',
    description: 'Octave-rich church organ',
    ...sound('organ', [0.03, 0.2, 0.9, 0.2], 8500, [1, 0.8, 0.2, 0.65, 0.08, 0.2]),
  },
  {
    id: 'nylon-guitar',
    name: 'Corvellan Nylon Guitar',
    family: 'Guitars',
    description: 'Damped plucked-string synthesis',
    ...sound('guitar', [0.001, 1.5, 0.1, 0.25], 4500, [1]),
    damping: 0.42,
  },
  {
    id: 'steel-guitar',
    name: 'Corvellan Steel Guitar',
    family: 'Guitars',
    description: 'Brighter plucked-string synthesis',
    ...sound('guitar', [0.001, 2, 0.1, 0.35], 10000, [1]),
    damping: 0.18,
  },
  {
    id: 'clean-guitar',
    name: 'Corvellan Clean Electric Guitar',
    family: 'Guitars',
    description: 'Rounded sustained plucked-string tone',
    ...sound('guitar', [0.002, 2.5, 0.15, 0.3], 5500, [1]),
    damping: 0.12,
  },
  {
    id: 'muted-guitar',
    name: 'Corvellan Muted Guitar',
    family: 'Guitars',
    description: 'Short palm-muted rhythmic pluck',
    ...sound('guitar', [0.001, 0.3, 0.02, 0.07], 3000, [1]),
    damping: 0.65,
  },
  {
    id: 'bass',
    name: 'Corvellan Synth Bass',
    family: 'Basses',
    description: 'Solid low saw/triangle foundation',
    ...sound('bass', [0.005, 0.25, 0.65, 0.12], 1800, [1, 0.3]),
    wave: 'sawtooth',
  },
  {
    id: 'finger-bass',
    name: 'Corvellan Finger Bass',
    family: 'Basses',
    description: 'Damped string bass for band arrangements',
    ...sound('guitar', [0.002, 1.8, 0.2, 0.16], 2100, [1]),
    damping: 0.45,
  },
  {
    id: 'pad',
    name: 'Corvellan Warm Pad',
    family: 'Pads & strings',
    description: 'Slow, softly detuned ensemble',
    ...sound('pad', [0.25, 0.5, 0.75, 1.2], 2600, [1, 0.998, 1.002]),
    wave: 'sawtooth',
  },
  {
    id: 'strings',
    name: 'Corvellan String Ensemble',
    family: 'Pads & strings',
    description: 'Layered bowed-synth texture',
    ...sound('strings', [0.12, 0.4, 0.8, 0.7], 4800, [1, 0.997, 1.003]),
    wave: 'sawtooth',
  },
  {
    id: 'choir-pad',
    name: 'Corvellan Air Choir',
    family: 'Pads & strings',
    description: 'Vowel-filtered synth pad, no voice samples',
    ...sound('pad', [0.35, 0.5, 0.75, 1.5], 2000, [1, 2, 3]),
    wave: 'triangle',
  },
  {
    id: 'brass',
    name: 'Corvellan Brass Ensemble',
    family: 'Winds & brass',
    description: 'Velocity-brightened synth brass',
    ...sound('brass', [0.035, 0.25, 0.65, 0.18], 5000, [1, 0.998]),
    wave: 'sawtooth',
  },
  {
    id: 'flute',
    name: 'Corvellan Air Flute',
    family: 'Winds & brass',
    description: 'Gentle additive flute lead',
    ...sound('flute', [0.06, 0.2, 0.8, 0.2], 4500, [1, 0.14, 0.05]),
  },
  {
    id: 'pluck',
    name: 'Corvellan Pluck',
    family: 'Plucks & bells',
    description: 'Short clean triangle pluck',
    ...sound('pluck', [0.002, 0.35, 0.03, 0.15], 8000, [1, 0.18]),
    wave: 'triangle',
  },
  {
    id: 'harp',
    name: 'Corvellan Harp',
    family: 'Plucks & bells',
    description: 'Soft long plucked-string shimmer',
    ...sound('guitar', [0.002, 2.4, 0.03, 0.6], 7000, [1]),
    damping: 0.32,
  },
  {
    id: 'bell',
    name: 'Corvellan Bell',
    family: 'Plucks & bells',
    description: 'Inharmonic additive bell',
    ...sound('bell', [0.002, 2, 0.02, 0.7], 14000, [1, 0.45, 0.2, 0.08]),
  },
  {
    id: 'drums',
    name: 'Corvellan Studio Drums',
    family: 'Drums',
    description: 'Eight original synthesized drum samples',
    ...sound('drums', [0.001, 0.1, 0, 0.005], 16000, [1]),
  },
];
