import { X } from 'lucide-react';
import { Button, Icon, Row } from '../../../kit/index.ts';
import { useReport, useShow } from '../use-desk.ts';
import { useControls } from './use-playback.ts';

/** A chase goes on over the next cues: whoever looks for the reason finds it, and its end, beside the scene. */
export function RunningEffects() {
  const controls = useControls();
  const { effects } = useShow();
  const running = useReport((report) => report?.activeEffects);
  if (!running?.length) return null;
  return (
    <Row role="group" aria-label="Running effects" style={{ minWidth: 0, overflow: 'hidden' }}>
      {effects
        .filter(({ id }) => running.includes(id))
        .map((effect) => (
          <Button
            key={effect.id}
            aria-label={`Stop effect ${effect.name}`}
            title={`Stop effect ${effect.name}`}
            style={{ maxWidth: 160 }}
            onClick={() => controls.run('effect', effect)}
          >
            {effect.name}
            <Icon of={X} />
          </Button>
        ))}
    </Row>
  );
}
