import { useEffect, useRef, useState } from 'react';

/** A value that changes with every frame, as it was a moment ago: renewed once in a period, and when it has come to rest. */
export function useTrailing<T>(value: T, periodMs: number): T {
  const [trailing, setTrailing] = useState(value);
  const latest = useRef(value);
  latest.current = value;
  const isBehind = trailing !== value;
  useEffect(() => {
    if (!isBehind) return;
    const timer = setInterval(() => setTrailing(latest.current), periodMs);
    return () => clearInterval(timer);
  }, [isBehind, periodMs]);
  return trailing;
}
