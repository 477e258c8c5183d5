/*
 * Edits the title part of a layer: a second line, a template, a layout and a shape. `TitleChooser`
 * sends text changes through the `onChange` it is given, while a chosen template goes through a
 * shell operation that needs the layer's place and id. `Templates` narrows the templates by kind,
 * category and search words; the last two live in the compositor's state, so they do not belong to
 * this view or to one layer.
 */
import { useCallback, useDeferredValue, useMemo } from 'react';
import { matchingTemplates } from '../../../compositor/model/title-layers.ts';
import { changeCompositor } from '../../../compositor/operations/layers.ts';
import { type LayerFieldsProps, TitleLayoutSelect, TitleShapeSelect } from '../../../compositor/views/layer-fields.tsx';
import { TitleCard } from '../../../compositor/views/title-card.tsx';
import { Badge, Choice, Column, Disclosure, Grid, TextField } from '../../../kit/index.ts';
import { type TitleTemplate, titleTemplateCategories } from '../../../library/model/title-templates.ts';
import { counted } from '../../../library/views/counted.ts';
import type { CompositeLayer } from '../../../program/model/layer.ts';
import { layerKindLabel } from '../../../program/model/layer-kinds.ts';
import { applyTitleTemplate } from '../../../program/operations/edited-layer.ts';
import { useLayerPlace } from '../../../program/views/layer-place.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import parts from '../parts.module.css';
import css from './quick-edit.module.css';

/**
 * Bounds how many cards are drawn, not how many are counted: with 200 matches the hint says 200
 * and the grid holds the first 80.
 */
const MOST_TEMPLATES = 80;

type TitleChooserProps = LayerFieldsProps<CompositeLayer> & { readonly kind: TitleTemplate['kind'] };

/**
 * `fields` stays whole so that it can be spread into the two selects; `kind` is taken out first
 * and does not reach them.
 */
export function TitleChooser({ kind, ...fields }: TitleChooserProps) {
  const { layer, onChange } = fields;
  return (
    <>
      <TextField
        label="Second line"
        aria-label="Quick edit secondary title text"
        placeholder="Subtitle, role, scripture reference, or footer"
        value={layer.titleSecondary ?? ''}
        onChange={({ target }) => onChange({ titleSecondary: target.value })}
      />
      <Disclosure
        title={layer.titleTemplateName ?? layerKindLabel(kind)}
        state={<Badge>{kind === 'lower-third' ? 'Lower Third' : 'Animated'}</Badge>}
        open
      >
        <Templates layerId={layer.id} kind={kind} chosenId={layer.titleTemplateId} />
      </Disclosure>
      <Grid least={130}>
        <TitleLayoutSelect {...fields} label="Layout" aria-label="Quick edit title layout" />
        <TitleShapeSelect {...fields} label="Shape" aria-label="Quick edit title shape" />
      </Grid>
    </>
  );
}

type TemplatesProps = { readonly layerId: string; readonly kind: TitleTemplate['kind']; readonly chosenId?: string };

function Templates({ layerId, kind, chosenId }: TemplatesProps) {
  const shell = useShell();
  const place = useLayerPlace();
  const categories = titleTemplateCategories.filter((one) => one.kind === kind);
  // Kept as stored even when it does not fit this kind; the fallback below changes what is shown
  // and matched, not the state.
  const wanted = useSelected(({ compositor }) => compositor.titleCategory);
  // The choice is shared with the compositor, where it may be one of the other kind.
  const category = categories.some((one) => one.category === wanted) ? wanted : 'All';
  const search = useSelected(({ compositor }) => compositor.titleSearch);
  // May lag behind `search`: the field shows a keystroke at once, and the filtering and the cards
  // follow in a later render.
  const searched = useDeferredValue(search);
  // Filters again when the kind, the category or the deferred text changes, so a render for a
  // keystroke alone reuses the former list.
  const matching = useMemo(() => matchingTemplates(kind, category, searched), [kind, category, searched]);
  // Stays the same function while shell, place and layer do, so the cards get an unchanged
  // `onChoose` as the search is typed.
  const apply = useCallback(
    (template: TitleTemplate) => shell.run(applyTitleTemplate, place, layerId, template),
    [shell, place, layerId],
  );
  return (
    <Column>
      <p className={parts.hint}>{`${matching.length} matching templates / choose a subtype for this layer`}</p>
      <Choice
        aria-label="Quick edit title template category"
        of={[['All', 'All Categories'], ...counted(categories)]}
        value={category}
        onValue={(titleCategory) => shell.run(changeCompositor, { titleCategory })}
      />
      <TextField
        type="search"
        aria-label="Search quick edit title templates"
        placeholder="Search templates, theme, use, shape..."
        value={search}
        onChange={({ target }) => shell.run(changeCompositor, { titleSearch: target.value })}
      />
      <div className={css.templates}>
        <Grid least={110}>
          {matching.slice(0, MOST_TEMPLATES).map((template) => (
            <TitleCard key={template.id} template={template} chosen={template.id === chosenId} onChoose={apply} />
          ))}
        </Grid>
      </div>
    </Column>
  );
}
