import { Badge, Button, Row, TextArea } from '../../../kit/index.ts';
import { names } from '../../../kit/names.ts';
import { changeRequest } from '../../../library/operations/change-request.ts';
import { videoDevices } from '../../../program/engine/video-devices.ts';
import { CameraSelect } from '../../../program/views/camera-select.tsx';
import { PublishScopeControl } from '../../../project/views/publish-scope-control.tsx';
import { useSettings } from '../../../shell/views/settings.tsx';
import { Slot } from '../../../shell/views/slot.tsx';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useRun, useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { WindowPanel } from '../../../shell/views/window-panel.tsx';
import { timelineExtent } from '../../model/timeline.ts';
import { buildLayerFromPrompt } from '../../operations/add-layers.ts';
import { changeCompositor } from '../../operations/layers.ts';
import css from '../compositor.module.css';
import { startPlaces } from '../start-places.ts';
import { GeneratorButtons } from './generator-buttons.tsx';
import { KindPicker } from './kind-picker.tsx';
import { NewLayerForm } from './new-layer-form.tsx';

export function AddLayerPanel() {
  const extent = useSelected((state) => timelineExtent(state.compositor));
  return (
    <WindowPanel
      id="compositor-tools"
      label="Add Layer"
      floatsAt={startPlaces.tools}
      overline="Add Layer"
      title="Media + Titles"
      tools={<Badge>{extent}s</Badge>}
    >
      <PublishScopeControl label="Add layer" />
      <Cameras />
      <PromptCreator />
      <GeneratorButtons />
      <KindPicker />
      <NewLayerForm />
    </WindowPanel>
  );
}

function PromptCreator() {
  const shell = useShell();
  const prompt = useSelected((state) => state.library.aiPrompt);
  const { hasAiKey } = useSettings();
  return (
    <section aria-label="Prompt layer creator" className={names(css.group, css.prompt)}>
      <TextArea
        aria-label="Layer description"
        rows={2}
        placeholder="Describe a layer: golden worship background, glowing cross, animated welcome text, image with removed background..."
        value={prompt}
        onChange={({ target }) => shell.run(changeRequest, { aiPrompt: target.value })}
      />
      <Button onClick={useRun(buildLayerFromPrompt, shell.account)}>Create From Prompt</Button>
      <p className={css.note}>
        Quick local layer builder.
        {hasAiKey && ' Open AI Studio for real OpenAI image, animation, background, and video generation.'}
      </p>
    </section>
  );
}

function Cameras() {
  const shell = useShell();
  const cameras = useEngine(videoDevices);
  return (
    <section aria-label="Cameras" className={css.group}>
      <Row>
        <CameraSelect
          name="Default camera for new layers"
          none="Default camera for new layers"
          unnamed="Video device"
          value={useSelected((state) => state.compositor.activeDeviceId)}
          onChoose={(activeDeviceId) => shell.run(changeCompositor, { activeDeviceId })}
        />
        <Button onClick={() => void cameras.detectVideoDevices(false)}>Detect Cameras</Button>
      </Row>
      <Slot name="camera-tools" />
    </section>
  );
}
