import { useState } from 'react';
import { Button, SidePopover } from '../../kit/index.ts';
import { lazyView } from '../../kit/lazy-view.ts';
import { Loading } from '../../kit/loading.tsx';
import type { MasterEffects } from '../../program/model/effects.ts';
import { hasActiveMasterEffects, hasActiveMasterGrade, hasActiveMasterLut } from '../model/master-effects.ts';

const EffectChainPanel = lazyView(async () => ({
  default: (await import('./effect-chain-panel.tsx')).EffectChainPanel,
}));
const MasterColorStackPanel = lazyView(async () => ({
  default: (await import('./master-color-stack-panel.tsx')).MasterColorStackPanel,
}));

const panels = [
  { mode: 'effects', words: '✦ Master FX', subject: 'effects', isInForce: hasActiveMasterEffects },
  { mode: 'lut', words: '◈ Master LUTs', subject: 'LUTs', isInForce: hasActiveMasterLut },
  { mode: 'grade', words: '◉ Master Grade', subject: 'grading', isInForce: hasActiveMasterGrade },
] as const;

type MasterProps = { readonly value: MasterEffects; readonly onChange: (effects: MasterEffects) => void };

/** The three buttons over the monitors. One of their panels is open at a time, and stays so through a TAKE. */
export function MasterEffectsPanel({ value, onChange }: MasterProps) {
  const [open, setOpen] = useState<(typeof panels)[number]['mode']>();
  return panels.map(({ mode, words, subject, isInForce }) => (
    <SidePopover
      key={mode}
      title={`Master ${subject}`}
      hint="Preview first · Take or Send to Output"
      closeLabel={`Close master ${subject}`}
      beside="aside"
      open={open === mode}
      onOpenChange={(opens) => setOpen(opens ? mode : undefined)}
      button={
        <Button tone={isInForce(value) ? 'primary' : 'quiet'}>
          {`${words} ${(mode === 'effects' && value.items.length) || ''} ▾`}
        </Button>
      }
    >
      <Loading>
        {mode === 'effects' ? (
          <EffectChainPanel value={value} onChange={onChange} />
        ) : (
          <MasterColorStackPanel mode={mode} value={value} onChange={onChange} />
        )}
      </Loading>
    </SidePopover>
  ));
}
