/*
 * Lists the DMX routes that the companion reports and lets the operator add or remove one. The
 * shown routes come from the companion's status; the one thing kept here is the draft of the next
 * route. Adding and removing both build a whole new list from the reported one and send it through
 * `applyDmxSetting`, so the rows change when a newer status arrives. Both actions are disabled
 * while the output is armed or a setting is being applied.
 */
import { useState } from 'react';
import type { DmxRoute } from '../../../../shared/lighting/companion-status.ts';
import { dmxProtocols, isDmxProtocol } from '../../../../shared/lighting/dmx-protocols.ts';
import { UNIVERSES } from '../../../../shared/lighting/show.ts';
import { Button, Choice, Group, NumberField, TextField, withDeleteConfirmation } from '../../../kit/index.ts';
import common from '../lighting.module.css';
import { useCompanionStatus } from '../use-desk.ts';
import css from './connections.module.css';
import type { DmxSettings } from './use-dmx-settings.ts';

/**
 * `Object.keys` is typed as plain strings, so the guard narrows the keys back to protocol ids
 * before they index the table.
 */
const protocolEntries = Object.keys(dmxProtocols)
  .filter(isDmxProtocol)
  .map((protocol) => [protocol, dmxProtocols[protocol].name] as const);

const firstDraft: DmxRoute = {
  universe: 1,
  protocol: 'sacn',
  address: 1,
  interface: '127.0.0.1',
  destination: '127.0.0.1',
  priority: 100,
};

const wordsFor = (route: DmxRoute): string =>
  `U${route.universe} / ${route.protocol} ${route.address} / ${route.interface} to ${route.destination}`;

export function NetworkRoutes({ settings: { applying, applyDmxSetting } }: { readonly settings: DmxSettings }) {
  const routes = useCompanionStatus((status) => status?.routes) ?? [];
  // The form merges these with the first draft's interface through a Set, so that one is on offer
  // before a status arrives and isn't listed twice when the companion reports it too.
  const interfaces = useCompanionStatus((status) => status?.interfaces) ?? [];
  const armed = useCompanionStatus((status) => status?.armed);
  const [draft, setDraft] = useState(firstDraft);
  const change = (part: Partial<DmxRoute>) => setDraft((before) => ({ ...before, ...part }));
  // The address field takes its label and limits from the chosen protocol. Choosing another
  // protocol also resets the address to that protocol's minimum, because the old number may lie
  // outside the new range.
  const { addressName, addresses } = dmxProtocols[draft.protocol];
  const setRoutes = (list: readonly DmxRoute[]) => applyDmxSetting('/routes', list);

  return (
    <Group title="Routes">
      <div className={css.route}>
        <NumberField
          label="Show universe"
          min={1}
          max={UNIVERSES}
          value={draft.universe}
          onValue={(universe) => change({ universe })}
        />
        <Choice
          label="Protocol"
          of={protocolEntries}
          value={draft.protocol}
          onValue={(protocol) => change({ protocol, address: dmxProtocols[protocol].addresses.min })}
        />
        <NumberField
          label={`${addressName} (${addresses.min === 0 ? 'zero' : 'one'}-based)`}
          {...addresses}
          value={draft.address}
          onValue={(address) => change({ address })}
        />
        <Choice
          label="Network interface"
          of={[...new Set([...interfaces, firstDraft.interface])]}
          value={draft.interface}
          onValue={(address) => change({ interface: address })}
        />
        <TextField
          label="Destination IPv4"
          spellCheck={false}
          value={draft.destination}
          onChange={({ target }) => change({ destination: target.value.trim() })}
        />
        <Button tone="primary" disabled={armed || applying} onClick={() => setRoutes([...routes, draft])}>
          Add route
        </Button>
      </div>
      {routes.length > 0 && (
        <ul className={css.lines}>
          {routes.map((route) => (
            <li key={wordsFor(route)}>
              {wordsFor(route)}
              <Button
                tone="quiet"
                disabled={armed || applying}
                onClick={withDeleteConfirmation(() => setRoutes(routes.filter((one) => one !== route)), 'Remove route')}
              >
                Remove route
              </Button>
            </li>
          ))}
        </ul>
      )}
      <p className={common.note}>
        <PacketCount />
        {armed && ' / Choose Output Off to change routes'}
      </p>
    </Group>
  );
}

/**
 * The counter is read in a component of its own, so the form doesn't subscribe to a number that
 * changes with the traffic. Without a status it reads 0.
 */
function PacketCount() {
  return `${useCompanionStatus((status) => status?.sent ?? 0)} packets sent`;
}
