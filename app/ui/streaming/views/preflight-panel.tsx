/*
 * Lists the checks made before going live, each marked ready or not, with fixed notes on the
 * platforms below. The checks are computed afresh from the streaming state at each render, and
 * nothing here can change them or hold the stream back.
 */
import { Check, TriangleAlert } from 'lucide-react';
import { Column, Disclosure, Icon } from '../../kit/index.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import { preflight } from '../model/go-live.ts';
import css from './streaming.module.css';

/**
 * Each note serves as its own React key, so no two may read the same.
 */
const notes = [
  'YouTube and Facebook support RTMP/RTMPS workflows and can be automated later with platform APIs.',
  'TikTok Live requires account access to live stream keys, so manual RTMP setup is included.',
  'Custom RTMP supports church websites, restream services, hardware encoders, and private CDN endpoints.',
  'Corvellan Encoder is prepared for the downloadable app, with FFmpeg or GStreamer commands generated from these settings.',
];

export function PreflightPanel() {
  // The names of the returned object are the texts shown, in the object's own order; renaming a
  // check in the model renames it here.
  const checks = preflight(useSelected((state) => state.streaming));
  return (
    <WindowPanel id="streaming-health" label="Health Monitor" overline="Health" title="Preflight">
      <ul className={css.checks}>
        {Object.entries(checks).map(([name, holds]) => (
          <li key={name} className={holds ? css.good : css.warning} title={holds ? 'Ready' : 'Not ready'}>
            <Icon of={holds ? Check : TriangleAlert} />
            {name}
          </li>
        ))}
      </ul>
      <Disclosure title="Platform notes">
        <Column>
          {notes.map((note) => (
            <p key={note} className={css.hint}>
              {note}
            </p>
          ))}
        </Column>
      </Disclosure>
    </WindowPanel>
  );
}
