import { useState } from 'react';
import type { BackgroundPackStatus } from '../../../shared/background-pack.ts';
import type { DesktopBridge } from '../../../shared/bridge.ts';
import { keep } from '../../../shared/keep.ts';
import { Button } from '../../kit/index.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { NoticeStrip } from './notice-strip.tsx';
import { useChecks } from './use-checks.ts';

type BackgroundUpdateNoticeProps = Pick<DesktopBridge, 'backgrounds'> & {
  /** Hears how many backgrounds this computer has. */
  readonly onCount: (count: number) => void;
};

const OFFER = 'Download just the background pack. No app reinstall needed. Existing shows keep playing.';

export function BackgroundUpdateNotice({ backgrounds, onCount }: BackgroundUpdateNoticeProps) {
  const [status, setStatus] = useState<BackgroundPackStatus>();
  const [message, setMessage] = useState<{ readonly text: string; readonly failed: boolean }>();
  const [later, setLater] = useState(false);
  const [downloading, setDownloading] = useState(false);

  async function ask(request: Parameters<typeof backgrounds>[0]): Promise<BackgroundPackStatus> {
    const reply = await backgrounds(request);
    setStatus((before) => keep(before, reply));
    onCount(reply.count);
    return reply;
  }

  const fail = (problem: unknown) =>
    setMessage({
      text: sentenceOf(problem, 'Download failed. Your existing backgrounds are preserved.'),
      failed: true,
    });

  async function check(asked: boolean): Promise<void> {
    try {
      const { available } = await ask({ op: 'check' });
      setLater(false);
      // A button that was pressed answers, also when there is nothing new.
      if (asked) setMessage(available.length > 0 ? undefined : { text: 'You have every background.', failed: false });
    } catch (problem) {
      if (asked) fail(problem);
    }
  }

  useChecks({
    look: () => void ask({ op: 'status' }).catch(() => {}),
    check: (asked) => void check(asked),
    event: 'corvellan-backgrounds-check',
    firstMs: 3000,
    everyHours: 24,
  });

  const packs = status?.available ?? [];
  async function download(): Promise<void> {
    setMessage(undefined);
    setDownloading(true);
    try {
      for (const { id } of packs) {
        await ask({ op: 'download', packId: id });
        window.dispatchEvent(new Event('corvellan-backgrounds-updated'));
      }
      setMessage({ text: 'Backgrounds downloaded and ready in Shared Gallery.', failed: false });
    } catch (problem) {
      fail(problem);
    } finally {
      setDownloading(false);
    }
  }

  function putOff(): void {
    setLater(true);
    setMessage(undefined);
  }

  const count = packs.reduce((sum, pack) => sum + pack.count, 0);
  const busy = downloading || status?.progress !== undefined;
  if (!message && (count === 0 || (later && !busy))) return null;

  const outcome = message?.failed ? 'Background update needs attention' : 'Shared backgrounds updated';
  const { name = 'backgrounds', done = 0, total = 1 } = status?.progress ?? {};
  return (
    <NoticeStrip
      label="Background updates"
      heading={count > 0 ? `${count} new or updated backgrounds available` : outcome}
      line={busy ? `Downloading ${name} · ${Math.round((done * 100) / total)}%` : (message?.text ?? OFFER)}
      failed={message?.failed ?? false}
    >
      {count > 0 && (
        <Button disabled={busy} onClick={() => void download()}>
          Download backgrounds
        </Button>
      )}
      <Button tone="quiet" disabled={busy} onClick={putOff}>
        Later
      </Button>
    </NoticeStrip>
  );
}
