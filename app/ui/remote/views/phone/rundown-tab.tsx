/*
 * Shows the rundown in one of two modes, the cues of a playlist or a stack of layers, and lets the
 * phone select, reorder and take them. The mode, the items and the selection come from the
 * computer's view; nothing is kept here, so a press changes the screen when a new view arrives.
 * Cue rows send through useCuePress, which builds the command from the view that the link hands
 * it, while layer rows and layer controls send commands made from the view on screen.
 */
import { ArrowDown, ArrowUp, Eye, EyeOff } from 'lucide-react';
import type { ComponentProps } from 'react';
import type { RemoteItem } from '../../../../shared/remote-state.ts';
import { Icon } from '../../../kit/icon.tsx';
import { List, ListRow } from '../../../kit/list-row.tsx';
import { EmptyState } from '../../../kit/signs.tsx';
import { Hint, Keys, Sheet, Strip } from './parts.tsx';
import { Press, PressRow, useCuePress } from './press.tsx';
import { TakeKeys } from './take-keys.tsx';
import { ThumbFader } from './thumb-fader.tsx';
import type { AreaProps } from './use-paired.ts';

export function RundownTab({ view }: AreaProps) {
  const isInLayers = view.mode === 'layer';
  // Undefined in playlist mode, and in layer mode while no item has the selected id; the layer
  // controls are then left out. Below, the layer's id serves as their key, so choosing another
  // layer mounts a new fader and a value still held for the old layer cannot show on the new one.
  const layer = isInLayers ? view.items.find(({ id }) => id === view.selected) : undefined;
  return (
    <Sheet
      head={
        <>
          <Keys>
            <Press pressed={!isInLayers} command={{ type: 'live.mode', value: 'playlist' }}>
              Playlist
            </Press>
            <Press pressed={isInLayers} command={{ type: 'live.mode', value: 'layer' }}>
              Layers
            </Press>
          </Keys>
          <Hint>Program changes with this choice.</Hint>
        </>
      }
      foot={
        <>
          {layer && <LayerControls key={layer.id} layer={layer} all={view.items} />}
          <TakeKeys view={view} />
        </>
      }
    >
      {view.items.length === 0 ? (
        <EmptyState title={isInLayers ? 'No layers yet' : 'No cues yet'}>
          {isInLayers ? 'Send a picture, or add a scoreboard, under “More”.' : 'Choose a song under “Library”.'}
        </EmptyState>
      ) : isInLayers ? (
        <Layers view={view} />
      ) : (
        <Cues view={view} />
      )}
    </Sheet>
  );
}

function Cues({ view: { items, selected, program } }: AreaProps) {
  // Program and selection are compared separately, since one cue can be both. With program "a" and
  // selected "b", cue "a" is live, "b" is ready and "c" gets no mark; once "b" is also the
  // program, it is marked both.
  const onAir = (id: string) =>
    id === program ? (id === selected ? 'both' : 'live') : id === selected ? 'ready' : undefined;
  return (
    <List aria-label="Rundown">
      {items.map(({ id, name }, place) => (
        <CueRow key={id} id={id} code={place + 1} title={name} onAir={onAir(id)} />
      ))}
    </List>
  );
}

function CueRow({ id, ...row }: { readonly id: string } & ComponentProps<typeof ListRow>) {
  // The expected id is read from the view passed to this function and not from the one that drew
  // the row, so it takes account of this phone's earlier presses.
  return <ListRow {...row} {...useCuePress(({ selected: expected }) => ({ type: 'queue.select', id, expected }))} />;
}

/** The one on top first. */
function Layers({ view: { items, selected } }: AreaProps) {
  // Items run from the bottom layer to the top one, so the list is turned round for display. The
  // copy matters: reverse works in place and would otherwise reorder the view's own array.
  return (
    <List aria-label="Layers">
      {[...items].reverse().map(({ id, name, muted, value = 0 }) => (
        <PressRow
          key={id}
          title={name}
          detail={muted ? 'Hidden' : `${Math.round(value * 100)}%`}
          selected={id === selected}
          command={{ type: 'layer.select', id }}
        />
      ))}
    </List>
  );
}

function LayerControls({ layer, all }: { readonly layer: RemoteItem; readonly all: readonly RemoteItem[] }) {
  // The visibility command sends muted itself, not its opposite: a hidden layer sends true to be
  // shown, a shown one sends false.
  const { id, value, muted = false } = layer;
  // Up means a higher index, because the last item is the top layer. With three layers, moving the
  // top one up looks at index 3 and moving the bottom one down looks at index -1; both are
  // undefined, which makes the command undefined and disables the button. The inner value hides
  // the opacity of the same name.
  const move = (value: 1 | -1) => all[all.indexOf(layer) + value] && ({ type: 'layer.move', id, value } as const);
  return (
    <Strip>
      <ThumbFader label="Opacity" value={value} command={(value) => ({ type: 'layer.opacity', id, value })} />
      <Press
        icon
        tone="mute"
        aria-label="Hide layer"
        pressed={muted}
        command={{ type: 'layer.visible', id, value: muted }}
      >
        <Icon of={muted ? EyeOff : Eye} />
      </Press>
      <Press icon aria-label="Move layer up" command={move(1)}>
        <Icon of={ArrowUp} />
      </Press>
      <Press icon aria-label="Move layer down" command={move(-1)}>
        <Icon of={ArrowDown} />
      </Press>
    </Strip>
  );
}
