import { useMemo, useState } from 'react';
import { Choice, Disclosure, StatusLine, TextField } from '../../kit/index.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import type { WorkspaceMidiBinding } from '../model/bindings.ts';
import { midiWorkspaceLabels, workspaceMidiCommands } from '../model/commands.ts';
import { MappingFiles } from './mapping-files.tsx';
import { MappingRow } from './mapping-row.tsx';
import css from './mappings-panel.module.css';

const TITLE = 'Central workspace MIDI mappings';

export function WorkspaceMidiMappingsPanel() {
  const bindings = useSelected(({ control }) => control.midiBindings);
  const channels = useSelected(({ mixer }) => mixer.channels.length);
  const catalog = useMemo(() => workspaceMidiCommands(channels), [channels]);
  const status = useStatus('Central project mappings / import never enables MIDI');
  const [filter, setFilter] = useState('all');
  const [search, setSearch] = useState('');
  const filters = ['all', ...new Set(catalog.map(({ workspace }) => workspace)), 'legacy'] as const;

  function isShown({ command, label, input, device }: WorkspaceMidiBinding): boolean {
    const target = catalog.find(({ id }) => id === command);
    const words = [target?.label ?? label, input, device, command].join(' ').toLowerCase();
    return ['all', target?.workspace ?? 'legacy'].includes(filter) && words.includes(search.trim().toLowerCase());
  }
  const shown = bindings.filter(isShown);

  return (
    <Disclosure open title={TITLE} aria-label={TITLE} state={bindings.length > 0 && bindings.length}>
      <div className={css.panel}>
        <p className={css.hint}>
          Review presentation, compositor, streaming and audio mappings in one place. Newly learned mappings keep the
          exact device and MIDI channel. Lighting-show mappings remain inside each Lighting show so show files stay
          portable.
        </p>
        <MappingFiles catalog={catalog} status={status} />
        <StatusLine of={status} />
        <div className={css.choices}>
          <Choice
            aria-label="Workspace of the mappings"
            of={filters.map((name) => [name, midiWorkspaceLabels[name]])}
            value={filter}
            onValue={setFilter}
          />
          <TextField
            type="search"
            aria-label="Search mappings"
            placeholder="Search mappings"
            value={search}
            onChange={({ target }) => setSearch(target.value)}
          />
        </div>
        {shown.length > 0 ? (
          <ul aria-label="MIDI mappings">
            {shown.map((binding) => (
              <MappingRow key={binding.id} binding={binding} catalog={catalog} status={status} />
            ))}
          </ul>
        ) : (
          <div>
            <p>No mappings match this view</p>
            {bindings.length === 0 && (
              <p className={css.hint}>Choose a command and press Learn, or right-click any control.</p>
            )}
          </div>
        )}
        <small className={css.hint}>
          Endless encoders are opt-in per exact continuous CC mapping. Existing mappings stay absolute. Relative input
          is bounded and cannot trigger button actions; choose the mode documented by the controller.
        </small>
      </div>
    </Disclosure>
  );
}
