import { useEffect, useEffectEvent } from 'react';

type Checks = {
  /** Every second, and at once. */
  readonly look: () => void;
  /** `asked`: by the operator, who then wants to hear the outcome. */
  readonly check: (asked: boolean) => void;
  /** The window event by which the operator asks. */
  readonly event: string;
  readonly firstMs: number;
  readonly everyHours: number;
};

/** The rhythm of an update notice: it follows the host's state, and has the service asked now and then. */
export function useChecks({ look, check, event, firstMs, everyHours }: Checks): void {
  const onLook = useEffectEvent(look);
  const onCheck = useEffectEvent(check);
  useEffect(() => {
    const asked = () => onCheck(true);
    const timers = [
      setInterval(() => onLook(), 1000),
      setTimeout(() => onCheck(false), firstMs),
      setInterval(() => onCheck(false), everyHours * 3_600_000),
    ];
    onLook();
    window.addEventListener(event, asked);
    return () => {
      for (const timer of timers) clearTimeout(timer);
      window.removeEventListener(event, asked);
    };
  }, [event, firstMs, everyHours]);
}
