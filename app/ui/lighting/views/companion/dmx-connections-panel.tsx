/*
 * Shows the state of the companion link and of the DMX output, and lets the user choose output,
 * search for interfaces, patch them and recover the connection. The panel creates the settings and
 * the USB scan once and passes them down, so its sections act on the same ones. The user's wish
 * for output is kept apart from whether output is on: the button changes only the wish, while the
 * badge weighs both along with the link.
 */
import { lightingDownloads } from '../../../../shared/desktop-downloads.ts';
import { lightsWithNamedChoices } from '../../../../shared/lighting/fixtures.ts';
import { messageOf, refuseUnless } from '../../../../shared/refusal.ts';
import { Badge, Button, Column, Disclosure, FileButton, LinkButton, Notice, Panel, Row } from '../../../kit/index.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { LARGEST_PAIRING, parseCompanionPairing } from '../../model/pairing.ts';
import common from '../lighting.module.css';
import { useCompanionStatus, useConsole, useDesk, useOutputNow } from '../use-desk.ts';
import { AdvancedInputs } from './advanced-inputs.tsx';
import css from './connections.module.css';
import { NetworkRoutes } from './network-routes.tsx';
import { UsbPatchGroup } from './usb-patch-group.tsx';
import { useDmxSettings } from './use-dmx-settings.ts';
import { type UsbScan, useUsbScan } from './use-usb-scan.ts';

/** Where the universes go. No control here arms: output turns on by itself while it is wanted. */
export function DmxConnectionsPanel() {
  // The network section needs a client, so it disappears while the companion is offline; the
  // output, patch and recovery sections stay.
  const { client } = useSignal(useConsole().link.state);
  // Called here and not in the sections, so that a scan started by the output controls is the same
  // one that the patch group sees.
  const [settings, usbScan] = [useDmxSettings(), useUsbScan()];
  const error = useCompanionStatus((status) => status?.error);
  // Empty without a status. The Set below merges an error that also stands among the missing
  // items, because the text is the React key and must be unique; an undefined error draws nothing.
  const missing = useCompanionStatus((status) => status?.missing) ?? [];
  return (
    <Panel title="DMX interfaces & universe patch" tools={<StateBadge />}>
      <div className={css.halves}>
        <Column>
          <OutputControls usbScan={usbScan} />
          <UsbPatchGroup settings={settings} usbScan={usbScan} />
          <ConnectionRecovery />
        </Column>
        <Column>
          {[...new Set([error, ...missing])].map(
            (text) =>
              text && (
                <Notice key={text} tone="error">
                  {text}
                </Notice>
              ),
          )}
          {client && (
            <Disclosure title="Network DMX & advanced inputs" open>
              <Column>
                <NetworkRoutes settings={settings} />
                <AdvancedInputs settings={settings} />
              </Column>
            </Disclosure>
          )}
        </Column>
      </div>
      <p className={common.note}>
        Windows x64 companion. FTDI driver installation is separate. Use the supervised console launcher for full fader
        operation; bench launchers have restricted output.
      </p>
    </Panel>
  );
}

/**
 * The order of the checks decides which badge wins when several conditions hold.
 */
function StateBadge() {
  const { client, busy } = useSignal(useConsole().link.state);
  const wanted = useDesk(({ outputWanted }) => outputWanted);
  const isOn = useOutputNow('isOn');
  // A search hides everything else, even output that is on.
  if (busy) return <Badge>FINDING INTERFACES…</Badge>;
  // Without a client the badge says offline, whatever the last known output or the user's wish.
  if (!client) return <Badge>COMPANION OFFLINE</Badge>;
  if (isOn) return <Badge tone="live">OUTPUT ON</Badge>;
  // Here output is not on, so a wish for it means that it is still waiting.
  return wanted ? <Badge tone="ready">OUTPUT ON WHEN READY</Badge> : <Badge>OUTPUT OFF</Badge>;
}

/**
 * The output button is blocked only on the way to on: with an unplayable light in the show and
 * output unwanted it is disabled, but once output is wanted it can be switched off at any time.
 * The search button scans when there is a client and reconnects when there is none, and it is
 * disabled while the companion is armed.
 */
function OutputControls({ usbScan: { scan, scanning } }: { readonly usbScan: UsbScan }) {
  const desk = useConsole();
  const { client, busy, message } = useSignal(desk.link.state);
  const wanted = useDesk(({ outputWanted }) => outputWanted);
  // Joined into one string, which compares by value where a new array would differ at each run. An
  // empty result means that no light stands in the way, and the same text fills the warning.
  const unplayable = useDesk(({ show }) =>
    lightsWithNamedChoices(show)
      .map(({ name }) => name)
      .join(', '),
  );
  // Undefined without a status, which leaves the search button usable while the companion is
  // offline.
  const armed = useCompanionStatus((status) => status?.armed);
  const onBench = useCompanionStatus((status) => status?.usbChannelTest?.allowed);
  return (
    <>
      <p className={css.words}>
        Choose your interface and universe, then patch. Output turns on automatically when the show and interface are
        ready.
      </p>
      <div className={css.actions}>
        <Button
          tone={wanted ? 'plain' : 'primary'}
          disabled={!wanted && (unplayable !== '' || onBench)}
          onClick={() => desk.chooseOutput(!wanted)}
        >
          {wanted ? 'Output Off' : 'Output On'}
        </Button>
        <span className={common.note}>
          {wanted
            ? 'Automatic output is on (default). Saved fader levels resume when connected.'
            : 'Output is off. This choice is remembered.'}
        </span>
        <Button disabled={busy || scanning || armed} onClick={client ? scan : desk.link.reconnect}>
          {busy || scanning ? 'Finding interfaces…' : 'Find interfaces'}
        </Button>
        <span className={common.note}>Automatic detection while Connections is open</span>
      </div>
      {message && (
        <Notice
          tone={client || busy ? 'info' : 'warn'}
          action={!client && !busy && <Button onClick={desk.link.reconnect}>Reconnect companion</Button>}
        >
          {message}
        </Notice>
      )}
      {unplayable && (
        <Notice tone="warn">
          Named static-choice profiles are simulation-only. Physical output stays locked pending hardware rehearsal.
          Remove these lights from the patch to drive the others: {unplayable}.
        </Notice>
      )}
    </>
  );
}

/**
 * Added to both links, so that the download and its checksum are requested with the same tag.
 */
const RELEASE = '?v=20261015-universal1';

function ConnectionRecovery() {
  const { link, status } = useConsole();
  // Blocks only the import. Disconnecting stays possible during a search.
  const { busy } = useSignal(link.state);

  // The size is checked before the text is read, so an oversized file is not loaded into memory;
  // one of exactly the limit passes. Pairing is awaited inside the try, so that its rejection is
  // reported like a parsing error.
  async function importPairing(file: File) {
    try {
      refuseUnless(file.size <= LARGEST_PAIRING, 'Pairing file too large');
      await link.pair(parseCompanionPairing(await file.text()));
    } catch (problem) {
      // Puts the failure into the console's status, as this component has no place of its own to
      // show it.
      status.fail(messageOf(problem, 'Pairing failed'));
    }
  }

  return (
    <Disclosure title="Advanced connection recovery">
      <Column>
        <p className={common.note}>
          Normal setup uses automatic discovery. An older companion may need this updated download once. Start its
          supervised console launcher, then choose Find interfaces. Local-network permission may be requested by your
          browser.
        </p>
        <Row wrap>
          <LinkButton href={lightingDownloads.companion + RELEASE}>
            Download updated Windows Lighting companion
          </LinkButton>
          <LinkButton href={lightingDownloads.checksum + RELEASE}>SHA-256</LinkButton>
        </Row>
        <Row wrap>
          <FileButton accept=".json,application/json" disabled={busy} onFile={importPairing}>
            Import pairing file (legacy recovery)
          </FileButton>
          <Button onClick={link.disconnect}>Disconnect and forget pairing</Button>
        </Row>
      </Column>
    </Disclosure>
  );
}
