import { type ReactNode, useLayoutEffect, useRef } from 'react';
import css from './monitor-dock.module.css';

const WIDTH = 640;
const PICTURE_HEIGHT = 360;
/** Its name and its edges keep their size on the operator's screen. */
const AROUND = 32;

/** Shows a monitor that is laid out 640 wide as large as there is room. */
export function MonitorFrame({ children }: { readonly children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null);
  const monitor = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => {
      const { width = 0, height = 0 } = entry?.contentRect ?? {};
      const scale = Math.min(width / WIDTH, (height - AROUND) / PICTURE_HEIGHT);
      monitor.current?.style.setProperty('--monitor-scale', String(scale));
    });
    if (frame.current) observer.observe(frame.current);
    return () => observer.disconnect();
  }, []);

  return (
    <div ref={frame} className={css.frame}>
      <div ref={monitor} className={css.monitor}>
        {children}
      </div>
    </div>
  );
}
