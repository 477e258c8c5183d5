import { UserUploadsPanel } from '../../compositor/views/uploads/user-uploads-panel.tsx';
import { giveKeysBack } from '../../kit/give-keys-back.ts';
import { Slot } from '../../shell/views/slot.tsx';
import { LayerStack } from './layer-stack.tsx';
import css from './live-workspace.module.css';
import { OutputPanel } from './output-panel.tsx';
import { QuickEdit } from './quick-edit/quick-edit.tsx';
import { LiveSource } from './source/live-source.tsx';
import { WirelessOutputs } from './wireless/wireless-outputs.tsx';

/** Panels that come and go stand at the right, so that the running order never moves under the hand. */
export default function LiveWorkspace() {
  return (
    <div ref={giveKeysBack} className={css.live}>
      <LiveSource />
      <OutputPanel />
      <div className={css.sides}>
        <div className={css.side}>
          <QuickEdit />
        </div>
        <div className={css.side}>
          <LayerStack />
          <UserUploadsPanel />
          <WirelessOutputs />
          <Slot name="live-panels" />
        </div>
      </div>
    </div>
  );
}
