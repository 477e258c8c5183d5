import { useState } from 'react';
import { refuseUnless } from '../../../shared/refusal.ts';
import { Button, Column, Dialog, Notice, StatusLine, TextField } from '../../kit/index.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import { listTrackSets, storeTrackSet } from '../engine/strip-libraries.ts';
import { trackMenus } from '../engine/track-menus.ts';
import { vst3Rack } from '../engine/vst3-inserts.ts';
import { captureTrackSet, type TrackSet } from '../model/track-set.ts';
import { addTrackSet } from '../operations/tracks.ts';
import { useListing } from './use-listing.ts';

export function TrackSetDialog() {
  const { trackSetWish } = useEngine(trackMenus);
  const wish = useSignal(trackSetWish);
  const close = () => trackSetWish.set(undefined);
  if (!wish) return null;
  return wish.mode === 'save' ? <SaveTrackSet ids={wish.ids} onClose={close} /> : <AddTrackSet onClose={close} />;
}

function SaveTrackSet({ ids, onClose }: { readonly ids: readonly string[]; readonly onClose: () => void }) {
  const shell = useShell();
  const menus = useEngine(trackMenus);
  const plugins = useEngine(vst3Rack);
  const status = useStatus();
  const { isBusy } = useSignal(status);
  const [name, setName] = useState('');
  const isNamed = name.trim() !== '';

  const save = () =>
    status.attempt(async () => {
      refuseUnless(!menus.trackLayoutLocked, 'Stop recording/playback before saving a Track Set');
      for (const id of ids) await plugins.captureChain(id);
      const set = captureTrackSet(name, ids, shell.state.mixer, randomUuid);
      await storeTrackSet(set);
      shell.say(`${set.name} Track Set saved`);
      onClose();
    }, 'Track Set could not be saved');
  return (
    <Dialog
      open
      title="Save Track Set"
      onClose={() => isBusy || onClose()}
      actions={
        <>
          <Button disabled={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button tone="primary" disabled={!isNamed} busy={isBusy} onClick={save}>
            Save Track Set
          </Button>
        </>
      }
    >
      <Column gap={10}>
        <p>{ids.length} selected channels, including their effects and internal routing.</p>
        <TextField
          label="Name"
          aria-label="Track Set name"
          maxLength={120}
          disabled={isBusy}
          value={name}
          onChange={({ target }) => setName(target.value)}
          onKeyDown={({ key }) => key === 'Enter' && isNamed && save()}
        />
        <StatusLine of={status} />
      </Column>
    </Dialog>
  );
}

function AddTrackSet({ onClose }: { readonly onClose: () => void }) {
  const shell = useShell();
  const menus = useEngine(trackMenus);
  const status = useStatus();
  const { records, trouble } = useListing(listTrackSets, 'Track Set');

  const add = (set: TrackSet) =>
    status.attempt(() => {
      refuseUnless(!menus.trackLayoutLocked, 'Stop recording/playback before adding a Track Set');
      shell.run(addTrackSet, set);
      onClose();
    }, 'Invalid Track Set');
  return (
    <Dialog open title="Add Track Set" onClose={onClose} actions={<Button onClick={onClose}>Cancel</Button>}>
      <Column>
        <p>Add saved channels to this project. Choose their inputs after adding.</p>
        {records?.map((set) => (
          <Button key={set.id} style={{ justifyContent: 'space-between' }} onClick={() => add(set)}>
            {set.name} <small>{set.tracks.length} channels</small>
          </Button>
        ))}
        {records?.length === 0 && (
          <Notice>No Track Sets saved yet. Select channels, right-click and choose Save selected as Track Set.</Notice>
        )}
        <StatusLine of={status} />
        {trouble && <StatusLine tone="failure">{trouble}</StatusLine>}
      </Column>
    </Dialog>
  );
}
