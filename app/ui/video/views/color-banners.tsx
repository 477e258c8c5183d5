import { useEffect, useState } from 'react';
import { Button, Notice, Row } from '../../kit/index.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { onColorTrouble } from '../engine/color-trouble.ts';
import { checkSharedLutUpdates, downloadSharedLuts } from '../engine/shared-luts.ts';
import type { SharedLutItem } from '../model/shared-lut.ts';

export default function ColorBanners() {
  return (
    <>
      <ColorTroubleBanner />
      <SharedLutUpdateBanner />
    </>
  );
}

/** The audience sees the original picture, in this window or in an output: the operator has to know why. */
function ColorTroubleBanner() {
  const [trouble, setTrouble] = useState('');
  useEffect(() => onColorTrouble(setTrouble), []);
  if (!trouble) return null;
  return (
    <Notice tone="warn" action={<Button onClick={() => setTrouble('')}>Dismiss</Button>}>
      {trouble}
    </Notice>
  );
}

function SharedLutUpdateBanner() {
  const { fetch } = useServices();
  const [fresh, setFresh] = useState<readonly SharedLutItem[]>([]);
  const [status, setStatus] = useState('');
  const [isDownloading, setDownloading] = useState(false);
  const [isDismissed, setDismissed] = useState(false);
  useEffect(() => void checkSharedLutUpdates(fetch).then(setFresh, () => {}), [fetch]);
  if (isDismissed || (fresh.length === 0 && !status)) return null;

  async function download(): Promise<void> {
    setDownloading(true);
    try {
      await downloadSharedLuts(fetch, fresh, (done, total) => setStatus(`Downloading LUTs ${done}/${total}`));
      setFresh([]);
      setStatus('New LUTs downloaded for offline use');
    } catch (problem) {
      setStatus(sentenceOf(problem, 'A LUT download was unavailable'));
    }
    setDownloading(false);
  }

  const actions = (
    <Row>
      {fresh.length > 0 && (
        <Button busy={isDownloading} onClick={download}>
          Download new LUTs
        </Button>
      )}
      <Button disabled={isDownloading} onClick={() => setDismissed(true)}>
        Dismiss
      </Button>
    </Row>
  );
  return (
    <aside aria-label="New shared LUTs">
      <Notice action={actions}>
        {fresh.length > 0 && <strong>{`${fresh.length} new LUT${fresh.length === 1 ? '' : 's'} available `}</strong>}
        {status}
      </Notice>
    </aside>
  );
}
