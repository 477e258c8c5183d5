/*
 * Draws the mixer page: the mixer window with its hardware bar, master and strips, then the
 * recorder slot, the tools and the track set dialog. Mixer data isn't passed down as props; the
 * components here select what they show from the shell's state and send changes back through
 * `changeMixer`. Only the open state of the tools is local to the page, because the button that
 * opens them sits in the window's heading while the tools themselves are drawn beside the window.
 */
import { useState } from 'react';
import { Badge, Button, Row } from '../../kit/index.ts';
import { Slot } from '../../shell/views/slot.tsx';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import { isNativeInput } from '../model/devices.ts';
import type { MixerState } from '../model/mixer-state.ts';
import { changeMixer } from '../operations/change-mixer.ts';
import { AudioTools } from './audio-tools.tsx';
import css from './audio-workspace.module.css';
import { HardwareBar } from './hardware-bar.tsx';
import { MasterSection } from './master-section.tsx';
import { StripRow } from './strip-row.tsx';
import { TrackSetDialog } from './track-set-dialog.tsx';

/** Native inputs are listed before the browser names its own, and none of them stands in for another. */
function titleOf({ inputDevices, inputDeviceId }: MixerState): string {
  // With a native id that isn't in the list, `chosen` is undefined and the title falls to
  // 'Hardware Mixer', although other devices may be listed. With a browser id that isn't in the
  // list, the first device that isn't native lends its label.
  const chosen = inputDevices.find(({ deviceId }) => deviceId === inputDeviceId);
  const usual = inputDevices.find(({ deviceId }) => !isNativeInput(deviceId));
  return (isNativeInput(inputDeviceId) ? chosen : (chosen ?? usual))?.label ?? 'Hardware Mixer';
}

/**
 * `running` is tested first, so a stopped mixer reads OFF even while `native` is still true.
 */
const engineWord = ({ running, native }: MixerState) => (running ? (native ? 'NATIVE' : 'BROWSER') : 'OFF');

export default function AudioWorkspace() {
  // `AudioTools` stays rendered and is told to hide, so closing it here doesn't unmount it.
  const [toolsOpen, setToolsOpen] = useState(false);
  const title = useSelected(({ mixer }) => titleOf(mixer));
  return (
    <div className={css.workspace}>
      <WindowPanel
        id="audio-mixer"
        label="Mixer"
        overline="Audio Console"
        title={title}
        tools={<ConsoleTools onTools={() => setToolsOpen(true)} />}
      >
        <HardwareBar />
        <div className={css.desk}>
          <MasterSection />
          <StripRow />
        </div>
      </WindowPanel>
      <Slot name="audio-recorder" />
      <AudioTools hidden={!toolsOpen} onClose={() => setToolsOpen(false)} />
      <TrackSetDialog />
    </div>
  );
}

function ConsoleTools({ onTools }: { readonly onTools: () => void }) {
  const shell = useShell();
  // The badge takes its tone from this word, so the literal 'OFF' has to stay the same here and in
  // `engineWord`.
  const engine = useSelected(({ mixer }) => engineWord(mixer));
  const shown = useSelected(({ mixer }) => mixer.viewMode);
  return (
    <Row gap={12}>
      <Badge tone={engine === 'OFF' ? 'plain' : 'ready'}>{engine}</Badge>
      <Row>
        <Button onClick={onTools}>Tools</Button>
        <Button onClick={() => shell.run(changeMixer, { songPanelOpen: true })}>Recorder</Button>
      </Row>
      <Row gap={2} role="group" aria-label="Mixer view">
        {(['compact', 'expanded'] as const).map((viewMode) => (
          <Button
            key={viewMode}
            tone="quiet"
            pressed={viewMode === shown}
            onClick={() => shell.run(changeMixer, { viewMode })}
          >
            {viewMode}
          </Button>
        ))}
      </Row>
    </Row>
  );
}
