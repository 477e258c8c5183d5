import { type ReactNode, type UIEvent, useCallback, useDeferredValue, useMemo, useState } from 'react';
import { Badge, Choice, EmptyState, Grid, Row, TextField, Tile } from '../../../kit/index.ts';
import { useSparingList } from '../../../kit/use-sparing-list.ts';
import { graphicElementPresets } from '../../../library/model/graphic-elements.ts';
import { motionBackgroundPresets } from '../../../library/model/motion-backgrounds.ts';
import {
  proceduralBackgroundCategories,
  proceduralBackgroundPresets,
} from '../../../library/model/procedural-backgrounds.ts';
import { type TitleTemplate, titleTemplateCategories, titleTemplates } from '../../../library/model/title-templates.ts';
import { BackgroundSwatch } from '../../../library/views/background-swatch.tsx';
import { counted } from '../../../library/views/counted.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { elementLayer, generatorLayer } from '../../model/layer-makers.ts';
import { matchingTemplates } from '../../model/title-layers.ts';
import {
  addElementPreset,
  addGeneratorBackground,
  addProceduralBackground,
  addTitleTemplate,
} from '../../operations/add-layers.ts';
import { changeCompositor } from '../../operations/layers.ts';
import shared from '../compositor.module.css';
import { LayerThumbnail } from '../layer-thumbnail.tsx';
import { TitleCard } from '../title-card.tsx';
import css from './add-layer.module.css';

const MOST_TEMPLATES = 160;

/** More than the widest shelf shows at once. */
const ARMFUL = 24;

/** It is filled as it is scrolled: each tile that waits to come into sight costs every frame of the stage a little. */
function Shelf({ children }: { readonly children: readonly ReactNode[] }) {
  const [count, setCount] = useState(ARMFUL);
  const fill = ({ currentTarget: { scrollTop, scrollHeight, clientHeight } }: UIEvent): void => {
    if (scrollHeight - scrollTop < 2 * clientHeight) setCount(count + ARMFUL);
  };
  return (
    <div className={css.shelf} onScroll={fill}>
      <Grid ref={useSparingList<HTMLDivElement>()} least={100}>
        {children.slice(0, count)}
      </Grid>
    </div>
  );
}

const designs = motionBackgroundPresets.map((preset) => ({ preset, layer: generatorLayer(preset, 30, (id) => id) }));

export function BackgroundLibrary() {
  const shell = useShell();
  const chosen = useSelected((state) => state.compositor.motionCategory);
  return (
    <section aria-label="Background library" className={shared.group}>
      <h3 className={shared.subject}>{proceduralBackgroundPresets.length} procedural backgrounds</h3>
      <p className={shared.note}>
        Loopable shader presets for worship, concerts, conferences, LED walls, projectors, and livestreams.
      </p>
      <Choice
        aria-label="Background category"
        of={counted(proceduralBackgroundCategories)}
        value={chosen}
        onValue={(motionCategory) => shell.run(changeCompositor, { motionCategory })}
      />
      <Shelf key={chosen}>
        {proceduralBackgroundPresets
          .filter(({ category }) => category === chosen)
          .map((preset) => (
            <Tile
              key={preset.id}
              title={preset.name}
              detail={`${preset.category} / shader ${preset.shaderStyle + 1}`}
              picture={<BackgroundSwatch preset={preset} />}
              onClick={() => shell.run(addProceduralBackground, shell.account, preset)}
            />
          ))}
      </Shelf>
      <h3 className={shared.subject}>{designs.length} generator designs</h3>
      <Shelf>
        {designs.map(({ preset, layer }) => (
          <Tile
            key={preset.name}
            title={preset.name}
            detail={`${preset.motion} / ${preset.effect}`}
            picture={<LayerThumbnail layer={layer} />}
            onClick={() => shell.run(addGeneratorBackground, shell.account, preset)}
          />
        ))}
      </Shelf>
    </section>
  );
}

export function TitleLibrary({ kind }: { readonly kind: TitleTemplate['kind'] }) {
  const shell = useShell();
  const category = useSelected((state) => state.compositor.titleCategory);
  const search = useSelected((state) => state.compositor.titleSearch);
  const searched = useDeferredValue(search);
  const shown = useMemo(
    () => matchingTemplates(kind, category, searched).slice(0, MOST_TEMPLATES),
    [kind, category, searched],
  );
  const add = useCallback((template: TitleTemplate) => shell.run(addTitleTemplate, shell.account, template), [shell]);
  return (
    <section aria-label="Title library" className={shared.group}>
      <Row style={{ justifyContent: 'space-between' }}>
        <h3 className={shared.subject}>{titleTemplates.length} modular title templates</h3>
        <Badge>{shown.length} shown</Badge>
      </Row>
      <p className={shared.note}>
        Broadcast lower thirds, title cards, scripture, lyrics, corporate, wedding, ministry, and holiday graphics.
      </p>
      <Choice
        aria-label="Title template category"
        of={[['All', 'All Categories'], ...counted(titleTemplateCategories)]}
        value={category}
        onValue={(titleCategory) => shell.run(changeCompositor, { titleCategory })}
      />
      <TextField
        type="search"
        aria-label="Search title templates"
        placeholder="Search use, mood, theme, shape, animation..."
        value={search}
        onChange={({ target }) => shell.run(changeCompositor, { titleSearch: target.value })}
      />
      {shown.length === 0 ? (
        <EmptyState title="No template of this kind matches">Choose All Categories, or other words.</EmptyState>
      ) : (
        <Shelf key={`${kind} ${category} ${searched}`}>
          {shown.map((template) => (
            <TitleCard key={template.id} template={template} onChoose={add} />
          ))}
        </Shelf>
      )}
    </section>
  );
}

const elements = graphicElementPresets.map((preset) => ({ preset, layer: { ...elementLayer(preset), scale: 220 } }));

export function ElementLibrary() {
  const shell = useShell();
  return (
    <section aria-label="Element library" className={shared.group}>
      <Grid least={80}>
        {elements.map(({ preset, layer }) => (
          <Tile
            key={preset.name}
            title={preset.name}
            detail={`${preset.motion} / ${preset.effect}`}
            picture={<LayerThumbnail layer={layer} />}
            onClick={() => shell.run(addElementPreset, shell.account, preset)}
          />
        ))}
      </Grid>
    </section>
  );
}
