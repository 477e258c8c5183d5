import type { Shell } from '../../shell/shell.ts';
import { notePairedDevice, reportOutput } from '../operations/windows.ts';

/** The browser's chooser of Bluetooth devices, where it has one. */
export type BluetoothChooser = {
  requestDevice(wish: { readonly acceptAllDevices: true }): Promise<{ readonly name?: string; readonly id?: string }>;
};

declare global {
  interface Navigator {
    readonly bluetooth?: BluetoothChooser;
  }
}

/** Only notes the device's name for the operator: receivers get Program over the network. */
export async function pairBluetoothDevice(shell: Shell, chooser: BluetoothChooser | undefined): Promise<void> {
  const report = (sentence: string): void => void shell.run(reportOutput, sentence, sentence);
  if (!chooser) return report('Bluetooth pairing is not available in this browser');
  try {
    const { name, id } = await chooser.requestDevice({ acceptAllDevices: true });
    shell.run(notePairedDevice, name || id);
  } catch {
    report('Bluetooth pairing cancelled');
  }
}
