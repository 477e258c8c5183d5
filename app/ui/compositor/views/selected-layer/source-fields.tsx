/*
 * Edits where a layer's picture comes from and, for images and imported videos, how it is shown
 * and cut. SourceFields stands for every kind and picks further controls itself, while the
 * selected-layer panel adds ImageTools and VideoTrim where they apply. Field changes leave as
 * patches through onChange; quick edit and the three trim buttons run operations on the layer's id
 * instead. Source and trim changes first pass through helpers that take the layer along with the
 * new value.
 */
import { Button, CheckBox, Choice, Grid, NumberField, Row, TextField } from '../../../kit/index.ts';
import { videoDevices } from '../../../program/engine/video-devices.ts';
import type { CompositeLayer } from '../../../program/model/layer.ts';
import { imageBlends, imageFits, imageMasks } from '../../../program/model/layer-choices.ts';
import { hasImportedVideo } from '../../../program/model/layer-media.ts';
import { captureIdOf, isScreenCapture } from '../../../program/model/new-layer.ts';
import { CameraSelect } from '../../../program/views/camera-select.tsx';
import { ScreenCaptureControls } from '../../../program/views/screen-capture-controls.tsx';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useShell } from '../../../shell/views/use-shell.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { formatTrimTime, withSource, withSourceIn, withSourceOut } from '../../model/clip.ts';
import { quickEditLayer } from '../../operations/layers.ts';
import { trimVideoFrom } from '../../operations/timeline.ts';
import css from '../compositor.module.css';
import type { LayerFieldsProps } from '../layer-fields.tsx';
import { ImportFile } from '../uploads/import-file.tsx';
import { ReadOnlyNumber } from './placement-fields.tsx';
import { Section } from './section.tsx';

type FieldsProps = LayerFieldsProps<CompositeLayer>;

export function SourceFields(fields: FieldsProps) {
  const shell = useShell();
  const { layer, onChange } = fields;
  // The media type is asked only of a background that has a source. Of the last two cases the
  // screen capture comes first: a layer that passes isScreenCapture gets the capture controls and
  // no camera choice, even if its kind is 'video-feed'.
  return (
    <Section title="Source">
      <TextField
        aria-label="Import address"
        placeholder="Import URL or source name"
        value={layer.importedSource ?? ''}
        onChange={({ target }) => onChange(withSource(layer, target.value))}
      />
      <ImportFile layerId={layer.id} />
      {layer.kind === 'background' && layer.importedSource && (
        <Choice
          label="Background media type"
          of={{ image: 'Image', video: 'Video' }}
          value={hasImportedVideo(layer) ? 'video' : 'image'}
          onValue={(importedMediaType) => onChange({ importedMediaType })}
        />
      )}
      {isScreenCapture(layer) ? (
        <>
          <ScreenCaptureControls id={captureIdOf(layer)} />
          <Button onClick={() => shell.run(quickEditLayer, layer.id)}>Edit screen capture</Button>
        </>
      ) : (
        layer.kind === 'video-feed' && <VideoSource {...fields} />
      )}
    </Section>
  );
}

/**
 * A component of its own because its hooks can't stand behind a condition in SourceFields. This
 * way the camera engine is asked for only while a video feed's fields are shown.
 */
function VideoSource({ layer, onChange }: FieldsProps) {
  const cameras = useEngine(videoDevices);
  // Only the count is needed here. Reading it through the signal redraws the note when the list of
  // devices changes. One reads '1 capture device', none '0 capture devices'.
  const { length } = useSignal(cameras.devices);
  return (
    <>
      <div>
        <h3 className={css.subject}>Video Source</h3>
        <p className={css.note}>
          {length} capture {length === 1 ? 'device' : 'devices'} available
        </p>
      </div>
      <Row>
        <CameraSelect
          name="Video Source"
          none="Use default camera"
          unnamed="Video device"
          value={layer.deviceId ?? ''}
          onChoose={(deviceId) => onChange({ deviceId })}
        />
        <Button onClick={() => void cameras.detectVideoDevices(false)}>Detect</Button>
      </Row>
    </>
  );
}

export function ImageTools({ layer, onChange }: FieldsProps) {
  // Fallbacks for what the controls show. A layer without these properties reads as unmasked,
  // normal and cover, and a choice stores just the one property it is about.
  const { removeBackground = false, imageMask = 'none', imageBlend = 'normal', imageFit = 'cover' } = layer;
  return (
    <Section title="Advanced Image Tools">
      <p className={css.note}>Mask, blend, fit, and background preview</p>
      <CheckBox
        label="Remove background preview"
        checked={removeBackground}
        onChange={({ target }) => onChange({ removeBackground: target.checked })}
      />
      <Grid least={100}>
        <Choice label="Mask" of={imageMasks} value={imageMask} onValue={(mask) => onChange({ imageMask: mask })} />
        <Choice<string>
          label="Blend"
          of={imageBlends}
          value={imageBlend}
          onValue={(blend) => onChange({ imageBlend: blend })}
        />
        <Choice label="Fit" of={imageFits} value={imageFit} onValue={(fit) => onChange({ imageFit: fit })} />
      </Grid>
    </Section>
  );
}

/**
 * The first word goes to trimVideoFrom, the second is the button's text. Without as const the
 * first would widen to any string.
 */
const parts = [
  ['beginning', 'Beginning'],
  ['middle', 'Middle'],
  ['end', 'End'],
] as const;

export function VideoTrim({ layer, onChange }: FieldsProps) {
  const shell = useShell();
  // The order matters: to falls back on from, which must be taken before it. An untrimmed clip
  // with a duration of 8 reads 0 to 8. With videoTrimStart 3 and no end it reads 3 to 11, and the
  // length is still 8. The source's own length has no fallback and is left out of the note while
  // undefined.
  const { mediaSourceDuration: source, videoTrimStart: from = 0, videoTrimEnd: to = from + layer.duration } = layer;
  // Clip Len is worked out as to minus from, so it can't be typed in: it changes through Source In
  // and Source Out.
  return (
    <Section title="Video Trim">
      <p className={css.note}>
        Source {formatTrimTime(from)} - {formatTrimTime(to)}
        {source !== undefined && ` / ${formatTrimTime(source)}`}
      </p>
      <div className={css.fields}>
        <NumberField label="Source In" step={0.1} value={from} onValue={(at) => onChange(withSourceIn(layer, at))} />
        <NumberField label="Source Out" step={0.1} value={to} onValue={(at) => onChange(withSourceOut(layer, at))} />
        <ReadOnlyNumber label="Clip Len" value={to - from} />
      </div>
      <div className={css.fields}>
        {parts.map(([where, name]) => (
          <Button key={where} onClick={() => shell.run(trimVideoFrom, layer.id, where)}>
            {name}
          </Button>
        ))}
      </div>
    </Section>
  );
}
