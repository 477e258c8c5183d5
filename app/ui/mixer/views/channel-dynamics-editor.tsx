/*
 * Draws the editor for one of a channel's own processors and stores what is changed in it. The
 * equaliser has an editor of its own and returns early; the compressor and the gate share
 * `Dynamics`, which builds its knobs from the `knobs` table. Settings come in with the `channel`
 * prop, and a change goes out through `updateAudioChannel` as a complete settings object. No copy
 * is kept here, so a control shows a new value once the channel comes back with it.
 */
import { type ReactNode, useMemo } from 'react';
import { gainToDb } from '../../../shared/decibels.ts';
import { type CoreProcessor, coreProcessors } from '../../effects/model/processors.ts';
import { EffectCurve } from '../../effects/views/effect-curve.tsx';
import { EqEditor } from '../../effects/views/eq-editor.tsx';
import { ActionList, Badge, CheckBox, Grid, ParameterKnob, Row } from '../../kit/index.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import type { AudioChannel } from '../model/channel.ts';
import { updateAudioChannel } from '../operations/channels.ts';

/**
 * A tuple, so the order counts: `Dynamics` unpacks it by position. `field` has to be a key of the
 * processor's settings, since it is used both to read the value and to write it.
 */
type Knob = readonly [
  field: string,
  min: number,
  max: number,
  step: number,
  reset: number,
  format: (value: number) => string,
];

const decibels = (value: number): string => `${value} dB`;
/**
 * Times are stored in seconds and only shown in milliseconds: 0.012 reads "12 ms". Whole
 * milliseconds hide the finest steps, so an attack of 0.0001 reads "0 ms".
 */
const milliseconds = (seconds: number): string => `${Math.round(seconds * 1000)} ms`;

/**
 * The keys double as the list of processors that `Dynamics` accepts. The gate's `range` is a
 * linear gain from 0 to 1, unlike the thresholds, which are in decibels already. Its zero gets a
 * text of its own because a gain of zero has no finite value in decibels.
 */
const knobs: Readonly<Record<'compressor' | 'gate', readonly Knob[]>> = {
  compressor: [
    ['threshold', -80, 0, 0.1, -22, decibels],
    ['ratio', 1, 20, 0.1, 3, (ratio) => `${ratio.toFixed(1)}:1`],
    ['makeupGain', -24, 24, 0.1, 0, decibels],
    ['attack', 0.0001, 0.5, 0.0001, 0.012, milliseconds],
    ['release', 0.005, 3, 0.001, 0.22, milliseconds],
    ['knee', 0, 40, 1, 12, decibels],
  ],
  gate: [
    ['threshold', -80, -10, 1, -54, decibels],
    ['range', 0, 1, 0.01, 0.16, (gain) => (gain === 0 ? '−∞ dB' : `${gainToDb(gain).toFixed(1)} dB`)],
    ['attack', 0.001, 0.1, 0.001, 0.012, milliseconds],
    ['hold', 0, 1, 0.01, 0.08, milliseconds],
    ['release', 0.02, 1, 0.01, 0.18, milliseconds],
  ],
};

/**
 * The names are both the keys and the texts of the list. None of the entries sets `makeupGain`, so
 * the channel keeps the one it has.
 */
const channelCompressorStartingPoints: Readonly<Record<string, Partial<AudioChannel['compressor']>>> = {
  'Vocal control': { threshold: -24, ratio: 3, attack: 0.01, release: 0.15, knee: 9 },
  'Gentle bus glue': { threshold: -18, ratio: 2, attack: 0.03, release: 0.3, knee: 12 },
  'Drum punch': { threshold: -20, ratio: 4, attack: 0.025, release: 0.1, knee: 3 },
};

type EditorProps = { readonly channel: AudioChannel; readonly processor: CoreProcessor; readonly eqBypass: boolean };

/** The controls of a channel's own equaliser, compressor or gate. */
export function ChannelDynamicsEditor({ channel, processor, eqBypass }: EditorProps) {
  const shell = useShell();
  if (processor === 'eq') {
    // The editor hands back the complete set of bands, which takes the place of `channel.eq`.
    const change = (eq: AudioChannel['eq']) => shell.run(updateAudioChannel, channel.id, { eq });
    return <EqEditor advanced={false} bands={channel.eq} hpf={channel.hpf} bypass={eqBypass} onChange={change} />;
  }
  // Later spreads win: the channel's settings first, then the starting point, then `bypass:
  // false`, so choosing one also switches the compressor on. With a ratio of 8 and a makeup gain
  // of 6, 'Drum punch' leaves a ratio of 4 and a makeup gain of still 6.
  const startFrom = (name: string) =>
    shell.run(updateAudioChannel, channel.id, {
      compressor: { ...channel.compressor, ...channelCompressorStartingPoints[name], bypass: false },
    });
  return (
    <Dynamics channel={channel} processor={processor}>
      {processor === 'compressor' && (
        <ActionList
          label="Compressor starting point"
          aria-label="Channel compressor starting point"
          prompt="Choose starting point…"
          of={Object.keys(channelCompressorStartingPoints)}
          onValue={startFrom}
        />
      )}
    </Dynamics>
  );
}

type DynamicsProps = {
  readonly channel: AudioChannel;
  /**
   * Leaves no room for 'eq', which has no row in `knobs`. `ChannelDynamicsEditor` can pass its
   * `processor` on only because its early return has ruled that value out.
   */
  readonly processor: keyof typeof knobs;
  readonly children: ReactNode;
};

function Dynamics({ channel, processor, children }: DynamicsProps) {
  const shell = useShell();
  const settings = channel[processor];
  // The curve and the knobs look values up by name in a record of numbers, so the boolean `bypass`
  // is overwritten with 0 here and the real one is passed to the curve separately. The memo keeps
  // the same object until the settings themselves change.
  const values = useMemo((): Readonly<Record<string, number>> => ({ ...settings, bypass: 0 }), [settings]);
  // Sends the whole settings object with one field replaced, under the processor's name:
  // `change('ratio', 4)` on a compressor sends `{ compressor: { ...settings, ratio: 4 } }`. The
  // check box uses it too, with its value inverted, because ticked means not bypassed.
  const change = (field: string, value: number | boolean) =>
    shell.run(updateAudioChannel, channel.id, { [processor]: { ...settings, [field]: value } });
  return (
    <>
      <EffectCurve sketch={coreProcessors[processor].sketch} values={values} bypass={settings.bypass} />
      <Row style={{ alignItems: 'end' }}>
        <Row grow gap={12}>
          <CheckBox
            label={processor === 'gate' ? 'Gate' : 'Compressor'}
            checked={!settings.bypass}
            onChange={({ target }) => change('bypass', !target.checked)}
          />
          <Badge>{settings.bypass ? 'BYPASSED' : 'ACTIVE'}</Badge>
        </Row>
        {children}
      </Row>
      <Grid least={96}>
        {knobs[processor].map(([field, min, max, step, resetValue, format]) => {
          // Only the visible and the accessible name are shortened; the key and the stored field
          // remain `makeupGain`.
          const word = field === 'makeupGain' ? 'makeup' : field;
          return (
            <ParameterKnob
              key={field}
              {...{ min, max, step, resetValue, format }}
              label={`${channel.name} ${processor} ${word}`}
              caption={word.toUpperCase()}
              value={values[field] ?? resetValue}
              onChange={(value) => change(field, value)}
            />
          );
        })}
      </Grid>
    </>
  );
}
