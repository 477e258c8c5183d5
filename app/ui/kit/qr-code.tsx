import { useMemo } from 'react';
import { encode } from 'uqr';

/** Modules of white around the code, without which a camera doesn't find it. */
const QUIET_ZONE = 4;

type QrCodeProps = {
  readonly text: string;
  /** What scanning it does. */
  readonly label: string;
  /** Pixels. */
  readonly size?: number;
};

/** A link for a phone's camera. Black on white in any room: not every camera reads it the other way round. */
export function QrCode({ text, label, size = 220 }: QrCodeProps) {
  const { side, squares } = useMemo(() => {
    const { data } = encode(text, { ecc: 'M', border: 0 });
    const square = (x: number, y: number) => `M${x + QUIET_ZONE} ${y + QUIET_ZONE}h1v1h-1z`;
    return {
      side: data.length + 2 * QUIET_ZONE,
      squares: data.flatMap((row, y) => row.map((isDark, x) => (isDark ? square(x, y) : ''))).join(''),
    };
  }, [text]);
  return (
    <svg
      role="img"
      aria-label={label}
      width={size}
      height={size}
      viewBox={`0 0 ${side} ${side}`}
      shapeRendering="crispEdges"
      style={{ flex: 'none', borderRadius: 'var(--corner)' }}
    >
      <rect width={side} height={side} fill="#fff" />
      <path d={squares} fill="#000" />
    </svg>
  );
}
