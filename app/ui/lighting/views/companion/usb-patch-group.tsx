/*
 * Patches a USB DMX interface to a universe, lists the present patches and tells what stands in
 * the way. The operator's choice is held as a wish: each render resolves it against the scanned
 * devices, the offered drivers and the free universes, so a choice that no longer fits falls back
 * without a state update. Patching and unpatching go through `applyDmxSetting`, and the link
 * remembers or forgets a patch after the companion has accepted the change. Fields missing from
 * the status mark an older companion, which gets a built-in driver list and room for a single
 * patch.
 */
import { useState } from 'react';
import {
  firstUsbDriver,
  type UsbDmxDevice,
  type UsbDmxStatus,
  type UsbDriver,
  type UsbDriverId,
  type UsbPatchStatus,
  usbModel,
  usbPatchesOf,
} from '../../../../shared/lighting/companion-status.ts';
import { UNIVERSES } from '../../../../shared/lighting/show.ts';
import { isSameUsbDevice } from '../../../../shared/lighting/usb-devices.ts';
import { Button, Choice, Group, Notice, Table } from '../../../kit/index.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import common from '../lighting.module.css';
import { useCompanionStatus, useConsole } from '../use-desk.ts';
import css from './connections.module.css';
import type { DmxSettings } from './use-dmx-settings.ts';
import type { UsbScan } from './use-usb-scan.ts';

const universes = Array.from({ length: UNIVERSES }, (_, index) => index + 1);

/**
 * Used when the status carries no driver list, which is also the case before the first status.
 */
const olderDrivers: readonly UsbDriver[] = [
  {
    id: firstUsbDriver,
    name: 'Buffered USB DMX / Pro protocol',
    description: 'Update companion for additional USB drivers',
  },
];

/**
 * `||` rather than `??`, so that an empty manufacturer falls back to the general words as well.
 */
const makerOf = (device: UsbDmxDevice | undefined): string => device?.manufacturer || 'USB interface';
/**
 * Allows a lone entry to be preselected. With none, or with two or more, the operator has to
 * choose.
 */
const only = <T,>(list: readonly T[] | undefined): T | undefined => (list?.length === 1 ? list[0] : undefined);

/**
 * What the operator last picked, not what will be sent. The path may have left the scan, the
 * driver may not suit the device and the universe may have been taken since.
 */
type Chosen = { readonly path: string; readonly driver?: UsbDriverId; readonly universe: number };

type Props = { readonly settings: DmxSettings; readonly usbScan: UsbScan };

export function UsbPatchGroup({ settings: { applying, applyDmxSetting }, usbScan: { devices, scanning } }: Props) {
  const { link } = useConsole();
  const paired = useSignal(link.state).client !== undefined;
  const usb = useCompanionStatus((status) => status?.usb);
  const armed = useCompanionStatus((status) => status?.armed);
  // Armed output and a change under way block patching and unpatching alike.
  const locked = armed || applying;
  const [chosen, setChosen] = useState<Chosen>({ path: '', universe: 1 });

  const patches = usbPatchesOf(usb);
  const drivers = usb?.drivers ?? olderDrivers;
  // While a patch's adapter is missing, its device is compared instead of its path, so an
  // interface that comes back under another path still counts as patched, and a different one
  // under the old path doesn't. In the other cases the path decides.
  const isPatched = (one: UsbDmxDevice) =>
    patches.some(({ path, device, adapter }) =>
      device && adapter.state === 'missing' ? isSameUsbDevice(device, one) : path === one.path,
    );
  const isFree = (universe: number) => patches.every((patch) => patch.universe !== universe);
  /** An older companion has room for one. */
  const isFull = !usb?.patches && patches.length > 0;

  // The chosen path wins while the scan still contains it. If that interface is unplugged and one
  // other remains, the remaining one is selected; with several left, none is.
  const device = devices.find(({ path }) => path === chosen.path) ?? only(devices);
  // With no device, or a device without a driver list, `?? true` keeps all drivers on offer. An
  // empty list is different: `includes` then gives false for each driver, nothing is offered, and
  // `canPatch` fails.
  const offered = drivers.filter(({ id }) => device?.drivers?.includes(id) ?? true);
  // The operator's pick comes first if it is still offered, then the device's suggestion, then a
  // lone driver. If all three fail it stays undefined, which keeps the patch button disabled.
  const driver = offered.find(({ id }) => id === chosen.driver)?.id ?? device?.suggestedDriver ?? only(device?.drivers);
  // Keeps the chosen universe while it is free, otherwise takes the lowest free one: with 1 chosen
  // but patched and 2 free, the result is 2. When none is free it shows 1, and the `isFree` test
  // in `canPatch` prevents patching.
  const universe = isFree(chosen.universe) ? chosen.universe : (universes.find(isFree) ?? 1);
  // Covers the hardware permission, the device and the universe. The button adds the conditions
  // that pass with time or choice: a driver, no scan running, not locked, and room for another
  // patch.
  const canPatch = usb?.hardwareAllowed && device && offered.length > 0 && !isPatched(device) && isFree(universe);

  // The parts that don't apply are false and get filtered out, leaving for example `USB interface
  // — COM3 / patched`. Only an empty driver list reads as `driver needed`; a missing list says
  // nothing about drivers.
  const wordsFor = (one: UsbDmxDevice) =>
    [`${makerOf(one)} — ${one.path}`, one.drivers?.length === 0 && 'driver needed', isPatched(one) && 'patched']
      .filter(Boolean)
      .join(' / ');

  // The last argument runs once the companion has accepted the patch, so a refused one isn't
  // remembered. It gets the resolved universe and driver, the same values that were sent.
  function patch() {
    if (!device) return;
    applyDmxSetting('/usb/connect', { path: device.path, driver, ...usbModel, universe }, () =>
      link.rememberUsbPatch(device, universe, driver, devices),
    );
  }
  // A companion without a patch list gets an empty body, as it has one patch at most and needs no
  // selection. `forgetUsbPatch` then receives undefined for the universe.
  function unpatch({ path, universe }: UsbPatchStatus) {
    const patch = usb?.patches ? { path, universe } : {};
    applyDmxSetting('/usb/disconnect', patch, () => link.forgetUsbPatch(patch.universe, devices));
  }

  const nothingFound = paired ? 'No USB interfaces found' : 'Waiting for local companion…';
  return (
    <Group title="USB DMX universe patch">
      <div className={css.form}>
        <Choice
          label="USB interface"
          style={{ gridColumn: '1 / -1' }}
          disabled={!paired || locked || isFull}
          of={[
            ['', devices.length > 0 ? 'Choose an interface' : nothingFound],
            ...devices.map((one) => [one.path, wordsFor(one), { disabled: isPatched(one) }] as const),
          ]}
          value={device?.path ?? ''}
          onValue={(path) => setChosen({ ...chosen, path, driver: undefined })}
        />
        <Choice
          label="DMX driver"
          style={{ gridColumn: 'span 2' }}
          disabled={!device || locked}
          of={[
            [undefined, 'Choose the interface protocol'],
            ...offered.map(({ id, name, description }) => [id, name, { title: description }] as const),
          ]}
          value={driver}
          onValue={(driver) => setChosen({ ...chosen, driver })}
        />
        <Choice
          label="Universe"
          disabled={locked}
          of={universes.map((number) => [number, `Universe ${number}`, { disabled: !isFree(number) }] as const)}
          value={universe}
          onValue={(universe) => setChosen({ ...chosen, universe })}
        />
        <Button tone="primary" disabled={!canPatch || !driver || scanning || locked || isFull} onClick={patch}>
          {applying ? 'Applying…' : 'Patch interface'}
        </Button>
      </div>
      <p className={common.note}>
        Brand-independent drivers: buffered Pro protocol, Open DMX/raw serial, and uDMX. Choose the protocol used by
        your interface. Devices with a proprietary or unavailable driver are identified but cannot be patched yet.
      </p>
      {patches.length > 0 && <PatchTable patches={patches} drivers={drivers} locked={locked} unpatch={unpatch} />}
      <p className={css.words}>
        {summaryOf(paired, usb, devices.length)}
        {armed && ' / Choose Output Off to find or patch interfaces'}
      </p>
      {patches.length > 0 && (
        <p className={common.note}>
          Patches remembered on this computer. Reopening restores confirmed interfaces. Automatic output resumes your
          saved show unless Output Off is selected.
        </p>
      )}
      {paired && <Obstacles usb={usb} device={device} />}
    </Group>
  );
}

/**
 * Pairing is tested first, because without a paired companion a missing `usb` says nothing about
 * its driver runtime. Once paired, a missing `usb` and an unavailable one read the same.
 */
function summaryOf(paired: boolean, usb: UsbDmxStatus | undefined, devices: number): string {
  if (!paired)
    return 'Open the installed Lighting companion. It will be found automatically; no document picker is needed.';
  return usb?.available
    ? `${devices} USB devices found / ${usbPatchesOf(usb).length} universe patch(es)`
    : 'USB driver runtime unavailable — update the Lighting companion';
}

function Obstacles({
  usb,
  device,
}: {
  readonly usb: UsbDmxStatus | undefined;
  readonly device: UsbDmxDevice | undefined;
}) {
  const onBench = useCompanionStatus((status) => status?.usbChannelTest?.allowed);
  // Conditions that don't hold leave false or undefined behind, and the filter keeps the texts
  // alone. Several warnings can show together, and each text is its own React key. With no device
  // selected, the driver warning stays away.
  const warnings = [
    !usb?.patches && 'Update the Lighting companion for additional drivers and multiple USB universe patches.',
    device?.drivers?.length === 0 &&
      "This USB device has no supported DMX driver. It may not be a lighting interface, or may need its manufacturer's protocol integration.",
    usb?.discoveryWarning,
    !usb?.hardwareAllowed &&
      'This launcher does not permit physical USB output. Open the installed supervised console launcher.',
    onBench &&
      'Channel bench mode supports timed single-interface tests only. Use the supervised console launcher for multiple universes and full fader operation.',
  ].filter((warning) => typeof warning === 'string');
  return (
    <>
      {warnings.map((warning) => (
        <Notice key={warning} tone="warn">
          {warning}
        </Notice>
      ))}
      {usb?.error && <Notice tone="error">{usb.error}</Notice>}
    </>
  );
}

type PatchTableProps = {
  readonly patches: readonly UsbPatchStatus[];
  readonly drivers: readonly UsbDriver[];
  readonly locked: boolean;
  readonly unpatch: (patch: UsbPatchStatus) => void;
};

/**
 * The universe can serve as the row key because the form above patches only a free universe. A
 * driver id that the list doesn't know is shown as it is.
 */
function PatchTable({ patches, drivers, locked, unpatch }: PatchTableProps) {
  return (
    <Table aria-label="USB universe patches" columns={['Universe', 'Interface', 'Driver', 'Status', 'Action']}>
      {patches.map((patch) => (
        <tr key={patch.universe}>
          <th>Universe {patch.universe}</th>
          <td>
            {makerOf(patch.device)} / {patch.path}
          </td>
          <td>{drivers.find(({ id }) => id === patch.driver)?.name ?? patch.driver}</td>
          <td>
            {patch.adapter.state.toUpperCase()} / {patch.adapter.sent} frames
          </td>
          <td>
            <Button disabled={locked} onClick={() => unpatch(patch)}>
              Unpatch Universe {patch.universe}
            </Button>
          </td>
        </tr>
      ))}
    </Table>
  );
}
