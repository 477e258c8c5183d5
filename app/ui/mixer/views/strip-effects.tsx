/*
 * Puts the effects button on a strip and gives it the strip's chain as content. The chain's code
 * sits behind a dynamic import.
 */
import { TrackEffectsButton } from '../../effects/views/track-effects.tsx';
import { lazyView } from '../../kit/lazy-view.ts';
import { useSelected } from '../../shell/views/use-shell.ts';

const StripChain = lazyView(() => import('./strip-chain.tsx'));

export type StripEffectsProps = { readonly stripId: string; readonly label: string };

/** "ƒx" of a channel, a bus or the master. */
export function StripEffects({ stripId, label }: StripEffectsProps) {
  // Lit as soon as one insert, built-in or plug-in, isn't bypassed. A strip without chains stays
  // dark.
  const isLit = useSelected(({ mixer }) =>
    [mixer.chains[stripId], mixer.plugins[stripId]].some((chain) => chain?.some(({ bypass }) => !bypass)),
  );
  return (
    <TrackEffectsButton label={label} trackId={stripId} isLit={isLit}>
      <StripChain stripId={stripId} label={label} />
    </TrackEffectsButton>
  );
}
