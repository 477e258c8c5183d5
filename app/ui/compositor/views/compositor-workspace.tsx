import { Slot } from '../../shell/views/slot.tsx';
import { AddLayerPanel } from './add-layer/add-layer-panel.tsx';
import css from './compositor.module.css';
import { PreviewPanel } from './preview-panel.tsx';
import { SelectedLayerPanel } from './selected-layer/selected-layer-panel.tsx';
import { TimelinePanel } from './timeline/timeline-panel.tsx';
import { UserUploadsPanel } from './uploads/user-uploads-panel.tsx';

/** From left to right as the work goes: add a layer, give it its time, set what it shows. */
export default function CompositorWorkspace() {
  return (
    <section aria-label="Compositor workspace" className={css.workspace}>
      <div className={css.sources}>
        <AddLayerPanel />
        <UserUploadsPanel />
      </div>
      <div className={css.middle}>
        <PreviewPanel />
        <TimelinePanel />
      </div>
      <div className={css.inspector}>
        <SelectedLayerPanel />
        <Slot name="compositor-panels" />
      </div>
    </section>
  );
}
