/*
 * Offers new background packs, downloads them and tells how that goes. Replies of the desktop host
 * pass through ask, which stores the pack status and reports the count to the parent. A separate
 * status holds the words for the operator; those words, the number of backgrounds on offer and a
 * running download decide together whether the strip is seen.
 */
import { useState } from 'react';
import type { BackgroundPackStatus } from '../../../shared/background-pack.ts';
import type { DesktopBridge } from '../../../shared/bridge.ts';
import { keep } from '../../../shared/keep.ts';
import { Button } from '../../kit/index.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import { NoticeStrip } from './notice-strip.tsx';
import { useChecks } from './use-checks.ts';

type BackgroundUpdateNoticeProps = Pick<DesktopBridge, 'backgrounds'> & {
  /** Hears how many backgrounds this computer has. */
  readonly onCount: (count: number) => void;
};

const FAILED = 'Download failed. Your existing backgrounds are preserved.';
const OFFER = 'Download just the background pack. No app reinstall needed. Existing shows keep playing.';

export function BackgroundUpdateNotice({ backgrounds, onCount }: BackgroundUpdateNoticeProps) {
  const [pack, setPack] = useState<BackgroundPackStatus>();
  const status = useStatus();
  const { text, tone, isBusy } = useSignal(status);
  const [later, setLater] = useState(false);

  async function ask(request: Parameters<typeof backgrounds>[0]): Promise<BackgroundPackStatus> {
    const reply = await backgrounds(request);
    setPack((before) => keep(before, reply));
    // Each reply reports the count, so the parent also hears of it after a plain status look.
    onCount(reply.count);
    return reply;
  }

  async function check(asked: boolean): Promise<void> {
    try {
      const { available } = await ask({ op: 'check' });
      // Any check that succeeds, a scheduled one too, brings a put-off offer back; a failed one
      // leaves it hidden.
      setLater(false);
      // A button that was pressed answers, also when there is nothing new.
      if (asked) status.say(available.length > 0 ? '' : 'You have every background.');
    } catch (problem) {
      // Scheduled checks fail in silence; only an operator who asked is told.
      if (asked) status.fail(problem, FAILED);
    }
  }

  useChecks({
    look: () => void ask({ op: 'status' }).catch(() => {}),
    check: (asked) => void check(asked),
    event: 'corvellan-backgrounds-check',
    firstMs: 3000,
    everyHours: 24,
  });

  const packs = pack?.available ?? [];
  // Walks the packs as they stood when the button was drawn, though each reply replaces the stored
  // status meanwhile.
  const download = () =>
    status.attempt(async (say) => {
      say(''); // the host tells how far it is
      for (const { id } of packs) {
        // One pack after another: a failure ends the loop, and the packs before it have already
        // been announced.
        await ask({ op: 'download', packId: id });
        window.dispatchEvent(new Event('corvellan-backgrounds-updated'));
      }
      return 'Backgrounds downloaded and ready in Shared Gallery.';
    }, FAILED);

  function putOff(): void {
    setLater(true);
    // Words alone keep the strip on the page, so they have to go too.
    status.say('');
  }

  // Adds up backgrounds, not packs: packs of 4 and 6 make 10.
  const count = packs.reduce((sum, one) => sum + one.count, 0);
  // Progress reported by the host counts as busy even when no attempt of this component is
  // running.
  const busy = isBusy || pack?.progress !== undefined;
  // Later hides an offer, but neither a running download nor words that are still to be read.
  if (!text && (count === 0 || (later && !busy))) return null;

  const outcome = tone === 'failure' ? 'Background update needs attention' : 'Shared backgrounds updated';
  // With 3 of 8 done the line says 38%. Before any progress is known the defaults give 0%, and a
  // total of 1 avoids dividing by zero.
  const { name = 'backgrounds', done = 0, total = 1 } = pack?.progress ?? {};
  return (
    <NoticeStrip
      label="Background updates"
      heading={count > 0 ? `${count} new or updated backgrounds available` : outcome}
      line={busy ? `Downloading ${name} · ${Math.round((done * 100) / total)}%` : text || OFFER}
      failed={tone === 'failure'}
    >
      {count > 0 && (
        <Button disabled={busy} onClick={download}>
          Download backgrounds
        </Button>
      )}
      <Button tone="quiet" disabled={busy} onClick={putOff}>
        Later
      </Button>
    </NoticeStrip>
  );
}
