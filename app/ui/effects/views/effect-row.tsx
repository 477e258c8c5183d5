/*
 * Draws one row of a chain with its tick box, its buttons and a context menu that repeats the
 * buttons' actions. It keeps no state of its own: a click goes to a callback, and the row changes
 * when new properties arrive.
 */
import { ArrowUp, Trash2 } from 'lucide-react';
import { Button, CheckBox, Icon, ListRow, withDeleteConfirmation } from '../../kit/index.ts';
import { useContextMenu } from '../../shell/views/use-context-menu.ts';

type EffectRowProps = {
  readonly name: string;
  /** The strip's name. */
  readonly label: string;
  readonly detail?: string;
  readonly color: string | undefined;
  readonly selected: boolean;
  readonly bypass: boolean;
  /**
   * First among its own sort: the first plug-in counts as first even below built-in inserts, so it
   * can't be moved up among them.
   */
  readonly isFirst: boolean;
  readonly busy: boolean;
  readonly onEdit: () => void;
  /**
   * Gets the wanted state, not a toggle. The box shows the opposite, enabled, so ticking it calls
   * onBypass(false).
   */
  readonly onBypass: (bypass: boolean) => void;
  readonly onMoveUp: () => void;
  /**
   * Given for plug-ins only; without it the menu has no reload entry.
   */
  readonly onReload?: () => void;
  readonly onRemove: () => void;
};

/** An insert of a chain, the program's own or a plug-in. */
export function EffectRow({ name, label, bypass, isFirst, busy, ...props }: EffectRowProps) {
  const { detail, color, selected, onEdit, onBypass, onMoveUp, onReload, onRemove } = props;
  const openMenu = useContextMenu();
  const actions = [
    { label: 'Move effect up', disabled: isFirst || busy, onSelect: onMoveUp },
    ...(onReload ? [{ label: 'Reload effect', disabled: busy, onSelect: onReload }] : []),
    { label: 'Remove effect…', danger: true, disabled: busy, onSelect: onRemove },
  ];
  return (
    <ListRow
      title={name}
      oneLine
      {...{ detail, color, selected }}
      disabled={busy}
      check={
        <CheckBox
          aria-label={`Enable ${name} on ${label}`}
          checked={!bypass}
          disabled={busy}
          onChange={({ target }) => onBypass(!target.checked)}
        />
      }
      actions={
        <>
          <Button
            tone="quiet"
            icon
            title="Move effect up"
            aria-label={`Move ${name} up`}
            disabled={isFirst || busy}
            onClick={onMoveUp}
          >
            <Icon of={ArrowUp} />
          </Button>
          <Button
            tone="quiet"
            icon
            title="Remove effect…"
            aria-label={`Remove ${name}`}
            disabled={busy}
            onClick={withDeleteConfirmation(onRemove, `Remove ${name}`)}
          >
            <Icon of={Trash2} />
          </Button>
        </>
      }
      onClick={onEdit}
      onContextMenu={(click) => openMenu(click, name, actions)}
    />
  );
}
