import { expect, test } from 'vitest';
import { openTestShell } from '../../testing/shell.ts';
import { pairBluetoothDevice } from './bluetooth.ts';

test('a paired device is listed once, under whatever it is called; a cancelled choice lists nothing', async () => {
  const { shell } = openTestShell();
  for (const device of [{ name: 'Clicker' }, { name: 'Clicker' }, { id: 'a1' }, {}]) {
    await pairBluetoothDevice(shell, { requestDevice: async () => device });
  }
  await pairBluetoothDevice(shell, { requestDevice: () => Promise.reject(new Error('Cancelled')) });
  expect(shell.state.outputs).toMatchObject({
    pairedDevices: ['Clicker', 'a1', 'Bluetooth device 3'],
    status: 'Bluetooth pairing cancelled',
  });
});
