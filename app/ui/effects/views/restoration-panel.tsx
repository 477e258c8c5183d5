import { ArrowRight } from 'lucide-react';
import type { DenoiseAction } from '../../audio/studio-processor.ts';
import { Button, Icon, Row, StatusLine, withDeleteConfirmation } from '../../kit/index.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import type { BuiltinRack } from '../engine/builtin-rack.ts';
import { type BuiltinInsert, effectValues } from '../model/builtin-insert.ts';
import { effectLatency } from '../model/latency.ts';
import { noteName } from '../model/notes.ts';
import css from './restoration-panel.module.css';
import { usePolled } from './use-rack.ts';

type PanelProps = { readonly rack: BuiltinRack; readonly stripId: string; readonly insert: BuiltinInsert };

const POLL_MS = 100;

function useProcessor({ rack, stripId, insert }: PanelProps) {
  const graph = usePolled(POLL_MS, () => rack.graphOf(stripId));
  const telemetry = usePolled(POLL_MS, () => graph?.stageOf(insert.id)?.telemetry);
  const rate = rack.sampleRate(stripId);
  const delay = `Processing delay: ${Math.round((effectLatency(insert.kind, rate) / rate) * 1000)} ms.`;
  return { isAttached: graph !== undefined, telemetry, delay };
}

/** What Vocal Tune hears. */
export function TuningMonitor(props: PanelProps) {
  const { telemetry, delay } = useProcessor(props);
  const { hz = 0, targetHz = 0, cents = 0, confidence = 0 } = telemetry ?? {};
  const { reference = 440 } = effectValues(props.insert);
  return (
    <section aria-label="Vocal tuning monitor" className={css.panel}>
      <div className={css.notes}>
        <p>
          DETECTED
          <strong>{noteName(hz, reference)}</strong>
          {hz ? `${hz.toFixed(1)} Hz` : 'Waiting for a voice'}
        </p>
        <Icon of={ArrowRight} />
        <p>
          TARGET
          <strong>{noteName(hz && targetHz, reference)}</strong>
          {hz ? `${cents.toFixed(1)} cents` : 'Choose a key and scale'}
        </p>
        <label>
          Pitch confidence
          <meter value={confidence} />
        </label>
      </div>
      <p className={css.note}>
        For one vocal at a time. Gentle strength and slower retune preserve expression. {delay} Formant preservation and
        polyphonic correction are not available.
      </p>
    </section>
  );
}

function noiseStatus(insert: BuiltinInsert, isLearning: boolean): string {
  if (isLearning) return 'Capture in progress';
  if (insert.profile) return 'Learned profile saved';
  return effectValues(insert).adaptive ? 'Adaptive background estimate' : 'Learn noise or enable adaptive mode';
}

/** What Music Denoise has learnt. */
export function NoiseControls(props: PanelProps) {
  const { rack, stripId, insert } = props;
  const { isAttached, telemetry, delay } = useProcessor(props);
  const status = useStatus();
  const isLearning = Boolean(telemetry?.learning);

  const send = (action: DenoiseAction) =>
    status.attempt(() => rack.command(stripId, insert.id, action), 'Music Denoise did not answer');

  return (
    <section aria-label="Noise profile controls" className={css.panel}>
      <Row wrap>
        <Button
          tone="primary"
          style={{ width: 180 }}
          disabled={!isAttached}
          onClick={() => send(isLearning ? 'cancel' : 'learn')}
        >
          {isLearning ? 'Cancel noise learning' : 'Learn noise (2 seconds)'}
        </Button>
        <Button
          disabled={!insert.profile || isLearning}
          onClick={withDeleteConfirmation(() => send('clear'), 'Remove learned noise profile')}
        >
          Clear learned profile…
        </Button>
        <div className={css.status}>
          <StatusLine tone={isLearning ? 'working' : 'news'}>{noiseStatus(insert, isLearning)}</StatusLine>
        </div>
      </Row>
      <StatusLine of={status} />
      <p className={css.note}>
        Learn during noise only, with music and speech quiet. Start with gentle reduction; steady hiss and room noise
        are easier to reduce than overlapping voices or instruments. {delay}
      </p>
    </section>
  );
}
