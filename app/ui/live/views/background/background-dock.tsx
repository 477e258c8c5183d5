import { Badge, Choice, ColorField, Column, Grid, Row, Slider, Tile } from '../../../kit/index.ts';
import {
  proceduralBackgroundCategories,
  proceduralBackgroundPresets,
} from '../../../library/model/procedural-backgrounds.ts';
import { BackgroundSwatch } from '../../../library/views/background-swatch.tsx';
import { counted } from '../../../library/views/counted.ts';
import { SharedBackgroundGallery } from '../../../library/views/shared-background-gallery.tsx';
import { videoDevices } from '../../../program/engine/video-devices.ts';
import { CAMERA_CATEGORY, GALLERY_CATEGORY, GUEST_CATEGORY } from '../../../program/model/live-background.ts';
import { backgroundTitle } from '../../../program/model/program-background.ts';
import {
  chooseBackgroundPreset,
  setBackgroundParams,
  setLiveVideoBackground,
} from '../../../program/operations/background.ts';
import { Slot } from '../../../shell/views/slot.tsx';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { videoAsset } from '../../model/background-videos.ts';
import panel from '../output-panel.module.css';
import css from '../parts.module.css';
import { BackgroundCamera } from './background-camera.tsx';
import { BackgroundVideos } from './background-videos.tsx';

const categories = [
  CAMERA_CATEGORY,
  GUEST_CATEGORY,
  [GALLERY_CATEGORY, 'Shared Gallery / AI motion backgrounds'],
  ...counted(proceduralBackgroundCategories),
] as const;

/** What lies behind Program. A choice shows there at once. */
export function BackgroundDock() {
  const devices = useEngine(videoDevices);
  const title = useSelected(({ program }) => backgroundTitle(program.liveBackgroundSelection));
  const category = useSelected(({ program }) => program.liveBackgroundCategory);
  return (
    <section className={panel.half} aria-label="Live program background library">
      <header>
        <h3 className={css.heading}>
          <span>Program Background</span>
          {title}
        </h3>
        {/* It looks like a gallery to browse, and needs no TAKE. */}
        <Badge tone="live">LIVE</Badge>
        <Choice
          aria-label="Live background category"
          style={{ width: 140 }}
          of={categories}
          value={category}
          onValue={(chosen) => void devices.chooseBackgroundCategory(chosen)}
        />
      </header>
      <div key={category} className={css.scrolls}>
        <Column gap={8} style={{ padding: 1 }}>
          <div className={panel.tools}>
            <Slot name="background-tools" />
          </div>
          <Choices category={category} />
          <BackgroundVideos />
        </Column>
      </div>
      <Parameters />
    </section>
  );
}

function Choices({ category }: { readonly category: string }) {
  const shell = useShell();
  const chosen = useSelected(({ program: { liveBackgroundSelection: selection } }) =>
    selection.mode === 'procedural' ? selection.presetId : undefined,
  );
  if (category === CAMERA_CATEGORY) return <BackgroundCamera />;
  if (category === GUEST_CATEGORY) return <Slot name="background-guests" />;
  if (category === GALLERY_CATEGORY) {
    return <SharedBackgroundGallery onUse={(item) => shell.run(setLiveVideoBackground, videoAsset(item))} />;
  }
  // A name begins with its motif.
  return (
    <Grid least={124}>
      {proceduralBackgroundPresets
        .filter((preset) => preset.category === category)
        .map((preset) => (
          <Tile
            key={preset.id}
            title={preset.name}
            picture={<BackgroundSwatch preset={preset} />}
            chosen={preset.id === chosen}
            onClick={() => shell.run(chooseBackgroundPreset, preset)}
          />
        ))}
    </Grid>
  );
}

/** Of a moving pattern: a video or a camera has none. */
function Parameters() {
  const shell = useShell();
  const params = useSelected(({ program }) => program.liveBackgroundSelection.params);
  const disabled = useSelected(({ program }) => program.liveBackgroundSelection.mode !== 'procedural');
  const color = (label: string, name: 'color1' | 'color2') => (
    <ColorField
      label={label}
      disabled={disabled}
      value={params[name]}
      onChange={({ target }) => shell.run(setBackgroundParams, { [name]: target.value })}
    />
  );
  const slider = (label: string, name: 'speed' | 'intensity') => (
    <Slider
      grow
      label={label}
      aria-label={label}
      disabled={disabled}
      min={0}
      max={2}
      step={0.05}
      value={params[name]}
      reading={params[name].toFixed(2)}
      onChange={({ target }) => shell.run(setBackgroundParams, { [name]: target.valueAsNumber })}
    />
  );
  return (
    <Row gap={12} style={{ padding: '0 4px', alignItems: 'flex-end' }}>
      {color('Color 1', 'color1')}
      {color('Color 2', 'color2')}
      {slider('Speed', 'speed')}
      {slider('Intensity', 'intensity')}
    </Row>
  );
}
