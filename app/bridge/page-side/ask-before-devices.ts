import type { PermissionWish } from '../../shared/permission-wish.ts';

/**
 * The browser refuses whatever the host hasn't granted, and asks nobody. So a page's call goes to the host first, which
 * asks the operator where it must.
 */
export function askBeforeDevices(askHost: (wish: PermissionWish) => Promise<unknown>): void {
  // While the host starts again, what it granted before still stands: the browser decides.
  const isAllowed = async (wish: PermissionWish) => (await askHost(wish).catch(() => true)) === true;

  function after<Args extends unknown[], Result>(
    wishOf: (...args: Args) => PermissionWish | undefined,
    call: (...args: Args) => Promise<Result>,
  ) {
    return async (...args: Args): Promise<Result> => {
      const wish = wishOf(...args);
      if (wish && !(await isAllowed(wish))) throw new DOMException('Permission denied', 'NotAllowedError');
      return call(...args);
    };
  }

  const { mediaDevices, clipboard } = navigator;
  mediaDevices.getUserMedia = after((wanted?: MediaStreamConstraints) => {
    const mediaTypes = (['audio', 'video'] as const).filter((type) => wanted?.[type]);
    return mediaTypes.length > 0 ? { kind: 'media', mediaTypes } : undefined;
  }, mediaDevices.getUserMedia.bind(mediaDevices));

  navigator.requestMIDIAccess = after(
    (options?: MIDIOptions) => ({ kind: options?.sysex ? 'midiSysex' : 'midi' }),
    navigator.requestMIDIAccess.bind(navigator),
  );

  const reading = () => ({ kind: 'clipboard-read' });
  clipboard.read = after(reading, clipboard.read.bind(clipboard));
  clipboard.readText = after(reading, clipboard.readText.bind(clipboard));

  const requestNotifications = Notification.requestPermission.bind(Notification);
  Notification.requestPermission = async () =>
    (await isAllowed({ kind: 'notifications' })) ? requestNotifications() : 'denied';
}
