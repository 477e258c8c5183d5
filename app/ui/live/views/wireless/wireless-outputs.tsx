/*
 * Lays out the panel for showing Program elsewhere: the pair code and relay status on top, then
 * the configurable outputs, the receiver links and the device buttons. Each part selects what it
 * needs from the outputs state itself, so the panel passes no props down. Opening windows, copying
 * links and finding monitors are left to the shared output windows engine, while adding an output
 * runs an operation on the state.
 */
import { useEffect, useState } from 'react';
import { onFirstPress } from '../../../kit/first-press.ts';
import { Button, Column, Notice, Row, StatusLine } from '../../../kit/index.ts';
import { pairBluetoothDevice } from '../../../outputs/engine/bluetooth.ts';
import { outputWindows } from '../../../outputs/engine/output-windows.ts';
import { receiverLabel } from '../../../outputs/model/feed.ts';
import { programWindowLink, receiverLink } from '../../../outputs/model/links.ts';
import type { OutputFeed } from '../../../outputs/model/output-channel.ts';
import { addOutputChannel } from '../../../outputs/operations/channels.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useServices } from '../../../shell/views/use-services.ts';
import { useRun, useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { WindowPanel } from '../../../shell/views/window-panel.tsx';
import parts from '../parts.module.css';
import { ChannelCard } from './channel-card.tsx';
import css from './wireless-outputs.module.css';

/** Everything that shows Program elsewhere: windows of this computer, and receivers in the network. */
export function WirelessOutputs() {
  const code = useSelected(({ outputs }) => outputs.relayCode);
  const status = useSelected(({ outputs }) => outputs.status);
  return (
    <WindowPanel
      id="live-wireless"
      label="Wireless Outputs"
      aria-label="Wireless output connections"
      overline="Wireless"
      title="Outputs + Devices"
    >
      <div className={css.part}>
        <strong className={css.code}>{`Pair code ${code}`}</strong>
        <div className={css.status}>
          <StatusLine>{`${status} / Network receivers work over Wi-Fi or Ethernet; Bluetooth is not required.`}</StatusLine>
        </div>
      </div>
      <Channels />
      <Receivers />
      <Devices />
    </WindowPanel>
  );
}

function Channels() {
  const channels = useSelected(({ outputs }) => outputs.channels);
  // The key is the channel's id, not its place, so an expanded card stays with its channel when
  // another one is removed.
  return (
    <div className={css.part}>
      <Row>
        <h3 className={parts.heading}>Independent program outputs</h3>
        <Button onClick={onFirstPress(useRun(addOutputChannel))}>+ Add output</Button>
      </Row>
      <p className={parts.hint}>Route a different feed to streaming, projection, and auxiliary monitors.</p>
      {channels.map((channel) => (
        <ChannelCard key={channel.id} channel={channel} />
      ))}
    </div>
  );
}

/**
 * The receiver rows appear in this order. They are fixed, unlike the channels above, which come
 * from the state.
 */
const feeds: readonly OutputFeed[] = ['program', 'stage', 'clean'];

function Receivers() {
  const windows = useEngine(outputWindows);
  // Takes the whole outputs state, as `receiverLink` is given all of it. The links are thus worked
  // out again whenever something in it changes.
  const outputs = useSelected((state) => state.outputs);
  const { bridge } = useServices();
  // Undefined until the engine has answered. Meanwhile the links are built on this page's own
  // address, and the notice stays away, because `undefined` never equals `window.location.href`.
  const [address, setAddress] = useState<string>();
  // The answer is compared with the page's own address below. If they are equal, no separate
  // network address was found, and with the desktop bridge present the notice says that the links
  // work on this computer only. In a plain browser the notice is not shown.
  useEffect(() => void windows.networkAddress().then(setAddress), [windows]);
  return (
    <div className={css.part}>
      {feeds.map((feed) => (
        <Row key={feed} role="group" aria-label={`${receiverLabel(feed)} receiver`}>
          <Column grow gap={0}>
            {receiverLabel(feed)}
            <span className={css.link}>{receiverLink(address ?? window.location.href, feed, outputs)}</span>
          </Column>
          <Button onClick={() => void windows.openReceiverWindow(feed)}>Open</Button>
          <Button onClick={() => void windows.copyReceiverLink(feed)}>Copy Link</Button>
        </Row>
      ))}
      {bridge && address === window.location.href && (
        <Notice>
          These links work on this computer only. For other devices, set CORVELLAN_NETWORK_ADDRESS as the user manual
          tells.
        </Notice>
      )}
    </div>
  );
}

function Devices() {
  const shell = useShell();
  const windows = useEngine(outputWindows);
  // With nothing paired, `join` gives an empty string, and the `||` below puts the sentence in its
  // place.
  const paired = useSelected(({ outputs }) => outputs.pairedDevices);
  // `Date.now()` is read on each render, so the Program link carries the time of the last render,
  // not of the click. `navigator.bluetooth` is handed over as it is and may be undefined, since
  // not every browser has Web Bluetooth.
  return (
    <div className={css.part}>
      <Row wrap>
        <Button tone="primary" onClick={() => void windows.openProgramWindow()}>
          Send Program
        </Button>
        <Button onClick={() => void windows.openAllOutputs()}>Open All Outputs</Button>
        <Button onClick={() => void windows.detectDisplays()}>Detect Monitors</Button>
        <Button onClick={() => void pairBluetoothDevice(shell, navigator.bluetooth)}>Pair Bluetooth</Button>
        <a href={programWindowLink(window.location.href, Date.now())} target="_blank" rel="noopener">
          Program Link
        </a>
      </Row>
      <p className={parts.hint}>{paired.join(', ') || 'No Bluetooth devices paired in this session'}</p>
    </div>
  );
}
