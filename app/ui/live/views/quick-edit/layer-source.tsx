import type { ComponentType } from 'react';
import { withSource, withSourceIn, withSourceOut } from '../../../compositor/model/clip.ts';
import type { LayerFieldsProps } from '../../../compositor/views/layer-fields.tsx';
import { Button, Choice, Grid, NumberField, Row, TextField } from '../../../kit/index.ts';
import { videoDevices } from '../../../program/engine/video-devices.ts';
import { backgroundStyleLabels } from '../../../program/model/background-styles.ts';
import type { CompositeLayer } from '../../../program/model/layer.ts';
import { imageFits } from '../../../program/model/layer-choices.ts';
import { layerPlacementDefaults } from '../../../program/model/layer-defaults.ts';
import type { CompositeLayerKind } from '../../../program/model/layer-kinds.ts';
import { hasImportedVideo } from '../../../program/model/layer-media.ts';
import { captureIdOf, isScreenCapture } from '../../../program/model/new-layer.ts';
import { CameraSelect } from '../../../program/views/camera-select.tsx';
import { useLayerPlace } from '../../../program/views/layer-place.ts';
import { ScreenCaptureControls } from '../../../program/views/screen-capture-controls.tsx';
import { useEngine } from '../../../shell/views/use-engine.ts';
import css from '../parts.module.css';
import { LayerUpload, SavedMedia } from './layer-media.tsx';

type SourceProps = LayerFieldsProps<CompositeLayer>;

/** Where the picture of each kind comes from. `null`: its words are what counts. */
export const layerSources: Readonly<Record<CompositeLayerKind, ComponentType<SourceProps> | null>> = {
  'web-link': null,
  quiz: null,
  scoreboard: null,
  countdown: null,
  timer: null,
  'animated-title': null,
  background: Background,
  element: null,
  image: Media,
  'lower-third': null,
  video: Media,
  'video-feed': Feed,
};

function Address({ layer, onChange, label }: SourceProps & { readonly label: string }) {
  return (
    <TextField
      type="url"
      label={label}
      placeholder="https://"
      value={layer.importedSource ?? ''}
      onChange={({ target }) => onChange(withSource(layer, target.value))}
    />
  );
}

function Media(fields: SourceProps) {
  const { layer, onChange } = fields;
  const { imageFit = 'cover', videoTrimStart: from = 0, videoTrimEnd: to = from + layer.duration } = layer;
  return (
    <>
      <Grid least={130} style={{ alignItems: 'end' }}>
        <SavedMedia {...fields} />
        <LayerUpload layer={layer}>{layer.kind === 'video' ? 'Upload video' : 'Upload image'}</LayerUpload>
      </Grid>
      <Address {...fields} label="Media URL" />
      <Grid least={130} style={{ alignItems: 'end' }}>
        <Choice label="Fit" of={imageFits} value={imageFit} onValue={(fit) => onChange({ imageFit: fit })} />
        <Button onClick={() => onChange({ ...layerPlacementDefaults, imageMask: 'none' })}>Fit to screen</Button>
        {layer.kind === 'video' && (
          <>
            <NumberField
              label="Source In"
              min={0}
              step={0.1}
              value={from}
              onValue={(at) => onChange(withSourceIn(layer, at))}
            />
            <NumberField
              label="Source Out"
              min={0.1}
              step={0.1}
              value={to}
              onValue={(at) => onChange(withSourceOut(layer, at))}
            />
          </>
        )}
      </Grid>
    </>
  );
}

function Background(fields: SourceProps) {
  const { layer, onChange } = fields;
  return (
    <>
      <Choice<string>
        label="Background style"
        of={backgroundStyleLabels}
        value={layer.backgroundStyle}
        onValue={(backgroundStyle) => onChange({ backgroundStyle })}
      />
      {layer.backgroundStyle === 'imported' && (
        <>
          <LayerUpload layer={layer}>Upload background image/video</LayerUpload>
          <Address {...fields} label="Background media URL" />
          <Choice
            label="Background media type"
            of={{ image: 'Image', video: 'Video' }}
            value={hasImportedVideo(layer) ? 'video' : 'image'}
            onValue={(importedMediaType) => onChange({ importedMediaType })}
          />
        </>
      )}
    </>
  );
}

function Feed(fields: SourceProps) {
  return isScreenCapture(fields.layer) ? <Screen {...fields} /> : <Camera {...fields} />;
}

function Camera({ layer, onChange }: SourceProps) {
  const cameras = useEngine(videoDevices);
  const place = useLayerPlace();
  return (
    <Row>
      <CameraSelect
        name="Camera for this layer"
        none="Choose camera"
        value={layer.deviceId ?? ''}
        onChoose={(deviceId) => onChange({ deviceId })}
      />
      <Button onClick={() => void cameras.pickLayerCamera(place, layer)}>Detect Cameras</Button>
    </Row>
  );
}

function Screen({ layer }: SourceProps) {
  return (
    <>
      <p className={css.hint}>
        Your browser lets you select an entire screen, one window or a supported browser tab. Shared pixels follow this
        layer to its routed outputs; audio stays on the mixer. To send Main Program to streaming, choose Follow Main
        Program, or send Preview to Streaming Program.
      </p>
      <ScreenCaptureControls id={captureIdOf(layer)} />
    </>
  );
}
