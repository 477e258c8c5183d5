/*
 * Lets the user pick a LUT from the shared library or a file, then set its strength, switch it or
 * remove it. Both sources go through `load`, which shows progress in the panel's own status, hands
 * the LUT to the holder and reports one sentence to it. Loads take time, so a counter decides
 * whether a result still counts when it arrives: newer loads, removal and unmounting all raise it.
 * Checking for and downloading new LUTs use the same status, which disables the controls that
 * would start another such task.
 */
import { useEffect, useRef, useState } from 'react';
import { Refusal } from '../../../shared/refusal.ts';
import {
  Button,
  CheckBox,
  Choice,
  FileButton,
  Group,
  Notice,
  Row,
  Slider,
  StatusLine,
  TextField,
  withDeleteConfirmation,
} from '../../kit/index.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import { readLutFile } from '../engine/lut-parser.ts';
import { checkSharedLutUpdates, downloadSharedLuts, loadSharedLut } from '../engine/shared-luts.ts';
import { isLut, type Lut3D } from '../model/lut.ts';
import { lutsByCollection } from '../model/shared-lut.ts';
import css from './editors.module.css';
import { useSharedLuts } from './use-shared-luts.ts';

type LutPickerProps = {
  readonly value: Lut3D | undefined;
  readonly onChange: (lut: Lut3D | undefined) => void;
  /** One line for the holder's status. */
  readonly report: (sentence: string) => void;
  readonly title?: string;
};

/**
 * The fallback text for problems in all three tasks, including checking and downloading.
 */
const FAILED = 'LUT import failed';

/**
 * Strength is stored as a share and shown in whole percents: 0.5 reads 50, and a slider at 75
 * writes back 0.75.
 */
const percentOf = ({ strength }: Lut3D): number => Math.round(100 * strength);

/** Chooses a LUT from the catalogue or from a file. One that fails to load leaves the old one in force. */
export function LutPickerPanel({ value, onChange, report, title = 'Capture color LUT' }: LutPickerProps) {
  const { fetch } = useServices();
  // `held` fills the choice and is where a chosen id is looked up. `fresh` holds those the
  // download button offers to fetch, and an empty list hides that button.
  const { held, fresh, setOffered } = useSharedLuts();
  const [search, setSearch] = useState('');
  const status = useStatus();
  // Keeps a second load, check or download from starting in this panel. Strength, the switch and
  // removal stay usable meanwhile.
  const isBusy = useSignal(status).tone === 'working';
  // A value that is present but not a valid LUT leaves this undefined. The panel then shows an
  // error and still offers removal, as that depends on `value` and not on `lut`.
  const lut = isLut(value) ? value : undefined;

  // A load takes a second: whatever the holder has become meanwhile gets the LUT, unless the load was overtaken.
  const latestChange = useRef(onChange);
  // Renewed at each drawing, so a load that began several drawings ago calls the holder's current
  // callback and not one that closes over old state.
  latestChange.current = onChange;
  const generation = useRef(0);
  // Makes all earlier loads stale and returns the new number. A load that started as 1 finds 2
  // after a removal, and its result is dropped.
  const overtake = (): number => ++generation.current;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it only counts
  useEffect(() => () => void overtake(), []);

  // `loading` is already running when it gets here; `name` serves for the progress line and
  // `sentence` for the holder once the LUT is in place.
  const load = (name: string, loading: Promise<Lut3D>, sentence: string): void => {
    // Taken before anything is awaited, so that the number marks the order in which loads began,
    // not the order in which they finish.
    const own = overtake();
    void status.attempt(async (say) => {
      say(`Loading ${name}`);
      const loaded = await loading.catch((problem) => {
        const refusal = `${sentenceOf(problem, FAILED)} / previous LUT retained`;
        // The holder still tells of the one before.
        if (own === generation.current) report(refusal);
        // Throwing ends the attempt before the lines that hand over a LUT, so the holder's old one
        // is not touched. The refusal carries the same sentence the holder was given.
        throw new Refusal(refusal);
      });
      // An overtaken load ends quietly here, with neither a change nor a report, since the holder
      // has moved on.
      if (own !== generation.current) return;
      latestChange.current(loaded);
      report(sentence);
    }, FAILED);
  };

  const check = () =>
    status.attempt(async (say) => {
      say('Checking LUTs…');
      const offered = await checkSharedLutUpdates(fetch);
      // Stored even when the list is empty, so an earlier offer doesn't linger.
      setOffered(offered);
      return offered.length > 0 ? `${offered.length} new LUTs available` : 'LUT library is up to date';
    }, FAILED);

  const download = () =>
    status.attempt(async (say) => {
      say('Downloading LUTs…');
      // Fetches what `fresh` held when the button was pressed, and turns each progress call into a
      // new status line.
      await downloadSharedLuts(fetch, fresh, (done, total) => say(`Downloaded ${done} of ${total} LUTs`));
      return 'New LUTs saved for offline use';
    }, FAILED);

  // The count goes up first, so a load still under way can't put a LUT back after the removal. The
  // status is emptied because it may still speak of the LUT that is now gone.
  const remove = (): void => {
    overtake();
    status.say('');
    latestChange.current(undefined);
  };

  return (
    <Group title={title}>
      <StatusLine>
        {lut ? `${lut.name} / ${lut.enabled ? 'Enabled' : 'Disabled'} / ${percentOf(lut)}%` : 'No LUT loaded'}
      </StatusLine>
      <TextField
        type="search"
        label="Search LUTs"
        aria-label="Search shared LUTs"
        placeholder="Search LUTs…"
        value={search}
        onChange={({ target }) => setSearch(target.value)}
      />
      <Choice
        label="Built-in and downloaded LUTs"
        aria-label="Built-in and downloaded LUT"
        disabled={isBusy}
        of={[
          ['', 'Choose LUT…'],
          ...[...lutsByCollection(held, search)].map(([collection, items]) => ({
            group: collection,
            of: items.map(({ id, name }) => [id, name] as const),
          })),
        ]}
        value={held.find(({ name }) => name === lut?.name)?.id ?? ''}
        // The search may hide it.
        missing={lut?.name}
        onValue={(chosen) => {
          // An id without an entry in `held` finds nothing, and then no load starts and the
          // present LUT stays.
          const item = held.find(({ id }) => id === chosen);
          if (item) load(item.name, loadSharedLut(fetch, item), `${item.name} applied`);
        }}
      />
      <Row wrap>
        <FileButton
          accept=".cube,text/plain"
          title="Upload custom .cube LUT"
          disabled={isBusy}
          onFile={(file) => load(file.name, readLutFile(file), `${file.name} loaded for this capture layer`)}
        >
          {isBusy ? 'Loading LUT...' : 'Browse LUT…'}
        </FileButton>
        <Button disabled={isBusy} onClick={check}>
          Check for new LUTs
        </Button>
        {fresh.length > 0 && (
          <Button disabled={isBusy} onClick={download}>
            {`Download ${fresh.length} new LUT${fresh.length === 1 ? '' : 's'}`}
          </Button>
        )}
      </Row>
      <StatusLine of={status} />
      {value && !lut && <Notice tone="error">Invalid or unsupported 3D LUT</Notice>}
      <p className={css.note}>3D .cube, sizes 2-65, up to 32 MB</p>
      {lut && lut.size > 33 && (
        <p className={css.note}>
          Large LUT: browser project storage may be insufficient. Keep the original LUT file if saving fails.
        </p>
      )}
      {lut && (
        <Slider
          label="Strength"
          aria-label="Capture LUT strength"
          value={percentOf(lut)}
          reading={`${percentOf(lut)}%`}
          onChange={({ target }) => onChange({ ...lut, strength: target.valueAsNumber / 100 })}
        />
      )}
      {value && (
        <Row>
          {lut && (
            <CheckBox
              grow
              label="Enable LUT"
              aria-label="Enable capture LUT"
              checked={lut.enabled}
              onChange={({ target }) => onChange({ ...lut, enabled: target.checked })}
            />
          )}
          <Button onClick={withDeleteConfirmation(remove, 'Remove LUT')}>Remove LUT</Button>
        </Row>
      )}
    </Group>
  );
}
