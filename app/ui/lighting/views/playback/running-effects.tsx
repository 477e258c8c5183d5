import { X } from 'lucide-react';
import { Button, Icon, Row } from '../../../kit/index.ts';
import { useConsole, useReport, useShow } from '../use-desk.ts';

/** A chase goes on over the next cues: whoever looks for the reason finds it, and its end, beside the scene. */
export function RunningEffects() {
  const desk = useConsole();
  const { effects } = useShow();
  const running = useReport((report) => report?.activeEffects);
  if (!running?.length) return null;
  return (
    <Row role="group" aria-label="Running effects" style={{ minWidth: 0, overflow: 'hidden' }}>
      {effects
        .filter(({ id }) => running.includes(id))
        .map(({ id, name }) => (
          <Button
            key={id}
            aria-label={`Stop effect ${name}`}
            title={`Stop effect ${name}`}
            style={{ maxWidth: 160 }}
            onClick={() => desk.sendPlayback({ type: 'effect', id, active: false })}
          >
            {name}
            <Icon of={X} />
          </Button>
        ))}
    </Row>
  );
}
