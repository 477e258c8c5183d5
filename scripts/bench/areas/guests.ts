/*
 * Measures how many different pictures a second a stream still gets while two guests are on air.
 * `measureStream` runs the program and calls `onAir`, which invites the guests and brings them in
 * one after the other. The guests' browsers live on the stage side of a separate network, which
 * has to be open before all else.
 */
import { invitationOf, joinBackstage, openGuestPhone } from '../../../e2e/peers/guest-phone.ts';
import { openVenueNetwork } from '../../../e2e/peers/network.ts';
import { print } from '../measure.mjs';
import { measureStream } from './stream.ts';

/** Their two browsers run on this computer too, and take their share of it. */
export async function measure(): Promise<void> {
  // Where the platform has no `getuid`, the result is undefined, so the area is skipped there too.
  if (process.getuid?.() !== 0) return console.log('Guests call through a network namespace, which needs root.');
  const network = await openVenueNetwork();
  const phones: Awaited<ReturnType<typeof openGuestPhone>>[] = [];
  try {
    const { rate } = await measureStream({
      booth: network.booth,
      async onAir(desktop) {
        const { console } = desktop;
        await console.press('Create guest invitation');
        await console.select('Guest layout', 'Guests over program');
        for (const name of ['Anna', 'Ben']) {
          const phone = await openGuestPhone(network.stage, desktop.folder);
          // Noted before the guest joins, so that a failed join still gets its browser closed.
          phones.push(phone);
          await joinBackstage(desktop, phone.page, await invitationOf(desktop), name);
          await console.press('Bring on air');
        }
        await console.reads('2 guests on air');
      },
    });
    print('A song over a loop, two guests on air: different pictures a second', rate, 'at least 20');
  } finally {
    // The phones use the network, so they close before it.
    await Promise.all(phones.map((phone) => phone.close()));
    await network.close();
  }
}
