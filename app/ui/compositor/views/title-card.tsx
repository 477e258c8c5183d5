import { memo, useMemo } from 'react';
import { Tile } from '../../kit/index.ts';
import type { TitleTemplate } from '../../library/model/title-templates.ts';
import type { NewLayer } from '../model/layer-makers.ts';
import { titleLayer } from '../model/title-layers.ts';
import { LayerThumbnail } from './layer-thumbnail.tsx';
import css from './title-card.module.css';

/** Larger than on the screen, so that its face can be told on a card. */
function closeUp(template: TitleTemplate): NewLayer {
  const place = template.kind === 'lower-third' ? { scale: 260, x: 64, y: -26 } : { scale: 125, x: 0, y: 0 };
  return { ...titleLayer(template, (prefix) => prefix), ...place, fontSize: 100, keyframes: [] };
}

type TitleCardProps = {
  readonly template: TitleTemplate;
  readonly chosen?: boolean;
  readonly onChoose: (template: TitleTemplate) => void;
};

export const TitleCard = memo(function TitleCard({ template, chosen, onChoose }: TitleCardProps) {
  const { kind, name, theme, animation, shape } = template;
  const layer = useMemo(() => closeUp(template), [template]);
  return (
    <Tile
      title={name}
      detail={`${theme} / ${animation} / ${shape}`}
      chosen={chosen}
      picture={
        <span className={css.picture} title={name}>
          <LayerThumbnail layer={layer} />
          <span>{kind === 'lower-third' ? 'LOWER' : 'TITLE'}</span>
        </span>
      }
      onClick={() => onChoose(template)}
    />
  );
});
