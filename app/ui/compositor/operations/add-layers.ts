import { clamp } from '../../../shared/clamp.ts';
import type { GraphicElementPreset } from '../../library/model/graphic-elements.ts';
import type { MotionBackgroundPreset } from '../../library/model/motion-backgrounds.ts';
import type { ProceduralBackgroundPreset } from '../../library/model/procedural-backgrounds.ts';
import type { TitleTemplate } from '../../library/model/title-templates.ts';
import { fitLayerToDuration } from '../../program/model/fit-layer.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { layerKindDefaults } from '../../program/model/layer-defaults.ts';
import { type CompositeLayerKind, layerKindLabel } from '../../program/model/layer-kinds.ts';
import { layerOfKind, sharedScreen } from '../../program/model/new-layer.ts';
import { withCompositor } from '../../program/operations/composition.ts';
import { publishContent } from '../../project/operations/publish.ts';
import type { Account } from '../../shell/model/account.ts';
import type { Operation } from '../../shell/operation.ts';
import { restorePanel } from '../../shell/operations/panels.ts';
import type { State } from '../../state.ts';
import {
  elementLayer,
  type GeneratedElementId,
  generatedElements,
  generatorLayer,
  type NewLayer,
  newLayerOfKind,
  proceduralLayer,
} from '../model/layer-makers.ts';
import { readPrompt } from '../model/prompt.ts';
import { endOf, timelineExtent } from '../model/timeline.ts';
import { runTime, withRoomUntil } from '../model/timeline-length.ts';
import { titleLayer } from '../model/title-layers.ts';
import { quickEditLayer } from './layers.ts';

/** Adds a layer. It is told who asks: what the administrator makes can be meant for everyone. */
type Maker<A extends readonly unknown[] = []> = Operation<[account: Account, ...A]>;

/**
 * Puts a layer on top and selects it. It spans the whole timeline, unless it is to keep its timing. One that needs more
 * makes the timeline longer.
 */
export const appendCompositeLayer: Maker<[layer: CompositeLayer, message: string, keepTiming?: boolean]> = (
  state,
  moment,
  account,
  made,
  message,
  keepTiming = false,
) => {
  const compositor = withRoomUntil(state.compositor, keepTiming ? endOf(made) : runTime(made));
  const layer = keepTiming ? made : fitLayerToDuration(made, timelineExtent(compositor));
  const table = { ...compositor, layers: [...compositor.layers, layer], selectedLayerId: layer.id };
  const added = { ...state, compositor: table };
  const publication = { kind: 'element', title: layer.name, detail: layerKindLabel(layer.kind), layer } as const;
  return { state: added, say: message, ...publishContent(added, moment, account, publication) };
};

const append: Maker<[prefix: string, layer: NewLayer, happened: string]> = (
  state,
  moment,
  account,
  prefix,
  layer,
  happened,
) => appendCompositeLayer(state, moment, account, { ...layer, id: moment.newId(prefix) }, `${layer.name} ${happened}`);

const withCamera = (state: State, layer: NewLayer): NewLayer =>
  layer.kind === 'video-feed' ? { ...layer, deviceId: state.compositor.activeDeviceId } : layer;

export const addLayerOfKind: Maker<[kind: CompositeLayerKind]> = (state, moment, account, kind) => {
  const closed = withCompositor(state, { layerPickerOpen: false });
  return append(closed, moment, account, 'composite-layer', withCamera(state, newLayerOfKind(kind)), 'added');
};

export const pickerLabel = (kind: CompositeLayerKind): string =>
  kind === 'background' ? 'Generator' : layerKindLabel(kind);

/** The form begins anew: what only the last kind had, such as a quiz's box, would disfigure the next. */
export const selectNewLayerKind: Operation<[kind: CompositeLayerKind]> = (state, _, kind) => {
  const form = newLayerOfKind(kind);
  const duration = Math.max(timelineExtent(state.compositor), runTime(form));
  return {
    state: withCompositor(state, { newLayer: { ...form, duration }, layerPickerOpen: false }),
    say: `${pickerLabel(kind)} layer selected`,
  };
};

export const openUserUploads: Operation = (state, moment) => ({
  ...restorePanel(withCompositor(state, { layerPickerOpen: false }), moment, 'user-uploads'),
  say: 'User uploads opened',
});

export const addLayerFromForm: Maker = (state, moment, account) => {
  const { newLayer: form } = state.compositor;
  const defaults = layerKindDefaults[form.kind];
  const layer: CompositeLayer = {
    ...withCamera(state, form),
    id: moment.newId('composite-layer'),
    enabled: true,
    name: form.name.trim() || defaults.name,
    content: form.content.trim() || form.name.trim() || defaults.content,
    start: Math.max(0, form.start),
    duration: Math.max(1, form.duration),
    opacity: clamp(form.opacity, 0, 100),
    scale: clamp(form.scale, 1, 1000),
  };
  const cleared = withCompositor(state, {
    layerPickerOpen: true,
    newLayer: { ...form, name: defaults.name, content: '', start: 0, duration: timelineExtent(state.compositor) },
  });
  return appendCompositeLayer(cleared, moment, account, layer, `${layer.name} added to composition`, true);
};

export const addGeneratedElement: Maker<[id: GeneratedElementId]> = (state, moment, account, id) =>
  append(state, moment, account, 'generated-layer', generatedElements[id], 'generated');

export const addElementPreset: Maker<[preset: GraphicElementPreset]> = (state, moment, account, preset) =>
  append(state, moment, account, 'element-layer', elementLayer(preset), 'added');

export const addGeneratorBackground: Maker<[preset: MotionBackgroundPreset]> = (state, moment, account, preset) => {
  const layer = generatorLayer(preset, timelineExtent(state.compositor), moment.newId);
  return append(state, moment, account, 'generator-layer', layer, 'generated');
};

export const addProceduralBackground: Maker<[preset: ProceduralBackgroundPreset]> = (state, moment, account, preset) =>
  append(state, moment, account, 'procedural-bg', proceduralLayer(preset), 'procedural background added');

export const addTitleTemplate: Maker<[template: TitleTemplate]> = (state, moment, account, template) =>
  append(state, moment, account, 'title-template', titleLayer(template, moment.newId), 'title template added');

export const buildLayerFromPrompt: Maker = (state, moment, account) => {
  const wish = readPrompt(state.library.aiPrompt.trim());
  if (!wish) return { say: 'Describe the layer you want first' };
  if (wish.kind === 'element') return addElementPreset(state, moment, account, wish.preset);
  if (wish.kind === 'background') return addGeneratorBackground(state, moment, account, wish.preset);
  const layer = { ...wish.layer, id: moment.newId(`ai-${wish.kind}-layer`) };
  return appendCompositeLayer(state, moment, account, layer, `Prompt ${wish.kind} layer created`);
};

export const addScreenCaptureLayer: Maker = (state, moment, account) => {
  const layer: CompositeLayer = {
    ...layerOfKind('video-feed', moment.newId('screen-capture-layer')),
    ...sharedScreen,
    content: 'Browser screen capture',
    opacity: 100,
  };
  const editing = quickEditLayer(state, moment, layer.id);
  return appendCompositeLayer(editing.state ?? state, moment, account, layer, 'Screen capture layer added');
};
