import { type MouseEventHandler, useEffect, useState } from 'react';
import { MOST_PLUGINS } from '../../../shared/vst3-chains.ts';
import { ActionList, Button, Disclosure, Row, StatusLine, withDeleteConfirmation } from '../../kit/index.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import type { Vst3Rack } from '../engine/vst3-rack.ts';
import { PluginParameters } from './plugin-parameters.tsx';
import css from './plugins.module.css';
import { usePlugins } from './use-rack.ts';

type Vst3InsertStripProps = {
  readonly rack: Vst3Rack;
  readonly chainId: string;
  readonly label: string;
  readonly onEdit: (index: number) => void;
};

/** The plug-ins of a bus that has no strip, and so no effects window. */
export function Vst3InsertStrip({ rack, chainId, label, onEdit }: Vst3InsertStripProps) {
  const { list, trouble } = usePlugins(rack, chainId);
  const effects = useSignal(rack.library.catalog).filter(({ instrument }) => !instrument);
  const status = useStatus();
  const { isBusy, tone } = useSignal(status);
  const attempt = (work: () => Promise<void>) => status.attempt(work, 'The effect could not be changed');
  const [listed, setListed] = useState<number>();
  const { bridge } = rack.library;
  const latency = list.length > 0 ? `Insert latency: ${Math.round(rack.latency(chainId) * 1000)} ms` : undefined;
  useEffect(() => (listed === undefined ? undefined : rack.prepareEditor(chainId)), [rack, chainId, listed]);

  const add = async (place: number) => {
    const plugin = effects[place];
    if (plugin) onEdit(await rack.add(chainId, plugin));
  };
  const rearrange = (change: () => Promise<void>) => () => attempt(() => change().then(() => setListed(undefined)));
  const button = (words: string, onClick: MouseEventHandler, disabled = false) => (
    <Button tone="quiet" disabled={isBusy || disabled} onClick={onClick}>
      {words}
    </Button>
  );

  return (
    <section className={css.section} title={bridge ? latency : 'VST3 requires Corvellan Desktop'}>
      <ActionList
        label="VST3 inserts"
        aria-label={`Add VST3 to ${label}`}
        prompt="Add effect…"
        disabled={isBusy || !bridge || list.length >= MOST_PLUGINS}
        of={effects.map(({ name }, place) => [place, name] as const)}
        onValue={(place) => attempt(() => add(place))}
      />
      {[...list.entries()].map(([index, { name, bypass = false }]) => (
        <Row key={index} wrap gap={2}>
          {button(`${index + 1}. ${name}`, () => onEdit(index))}
          <Button tone="mute" pressed={bypass} disabled={isBusy} onClick={() => rack.bypass(chainId, index, !bypass)}>
            {bypass ? 'Enable' : 'Bypass'}
          </Button>
          {button('Editor', () => onEdit(index))}
          {button('Parameters', () => setListed(index))}
          {button('Reload', () => attempt(() => rack.reload(chainId)))}
          {button(
            '↑',
            rearrange(() => rack.moveUp(chainId, index)),
            index === 0,
          )}
          {button(
            'Remove',
            withDeleteConfirmation(
              rearrange(() => rack.remove(chainId, index)),
              `Remove ${name}`,
            ),
          )}
        </Row>
      ))}
      {listed !== undefined && list[listed] && (
        <Disclosure key={listed} title="Effect parameters" state={list[listed].name} open>
          <PluginParameters rack={rack} chainId={chainId} index={listed} />
        </Disclosure>
      )}
      <StatusLine of={status} />
      {tone !== 'failure' && trouble && <StatusLine tone="failure">{trouble}</StatusLine>}
    </section>
  );
}
