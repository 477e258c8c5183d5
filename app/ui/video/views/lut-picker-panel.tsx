import { useEffect, useRef, useState } from 'react';
import {
  Button,
  CheckBox,
  FileButton,
  Group,
  Notice,
  Row,
  Select,
  Slider,
  TextField,
  withDeleteConfirmation,
} from '../../kit/index.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { useServices } from '../../shell/views/use-services.ts';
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

const percentOf = ({ strength }: Lut3D): number => Math.round(100 * strength);

/** Chooses a LUT from the catalogue or from a file. One that fails to load leaves the old one in force. */
export function LutPickerPanel({ value, onChange, report, title = 'Capture color LUT' }: LutPickerProps) {
  const { fetch } = useServices();
  const { held, fresh, setOffered } = useSharedLuts();
  const [search, setSearch] = useState('');
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const [status, setStatus] = useState('');
  const lut = isLut(value) ? value : undefined;

  // A load takes a second: whatever the holder has become meanwhile gets the LUT, unless the load was overtaken.
  const latestChange = useRef(onChange);
  latestChange.current = onChange;
  const generation = useRef(0);
  const overtake = (): number => {
    setBusy(false);
    setError('');
    return ++generation.current;
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: it only sets
  useEffect(() => () => void overtake(), []);

  async function run<T>(
    work: Promise<T>,
    done: (result: T) => void,
    failed: (sentence: string) => void,
  ): Promise<void> {
    const own = overtake();
    setBusy(true);
    const finish = await work.then(
      (result) => () => done(result),
      (problem) => () => failed(sentenceOf(problem, 'LUT import failed')),
    );
    if (own !== generation.current) return;
    setBusy(false);
    finish();
  }

  const load = (loading: Promise<Lut3D>, sentence: string) =>
    run(
      loading,
      (loaded) => {
        latestChange.current(loaded);
        report(sentence);
      },
      (problem) => setError(`${problem} / previous LUT retained`),
    );

  const check = (): void => {
    setStatus('Checking LUTs…');
    void run(
      checkSharedLutUpdates(fetch),
      (offered) => {
        setOffered(offered);
        setStatus(offered.length > 0 ? `${offered.length} new LUTs available` : 'LUT library is up to date');
      },
      setStatus,
    );
  };

  const download = () =>
    run(
      downloadSharedLuts(fetch, fresh, (done, total) => setStatus(`Downloaded ${done} of ${total} LUTs`)),
      () => setStatus('New LUTs saved for offline use'),
      setStatus,
    );

  const remove = (): void => {
    overtake();
    latestChange.current(undefined);
  };

  return (
    <Group title={title}>
      <p role="status" className={css.status}>
        {lut ? `${lut.name} / ${lut.enabled ? 'Enabled' : 'Disabled'} / ${percentOf(lut)}%` : 'No LUT loaded'}
      </p>
      <TextField
        type="search"
        label="Search LUTs"
        aria-label="Search shared LUTs"
        placeholder="Search LUTs…"
        value={search}
        onChange={({ target }) => setSearch(target.value)}
      />
      <Select
        label="Built-in and downloaded LUTs"
        aria-label="Built-in and downloaded LUT"
        disabled={isBusy}
        value={held.find(({ name }) => name === lut?.name)?.id ?? ''}
        onChange={({ target }) => {
          const item = held.find(({ id }) => id === target.value);
          if (item) void load(loadSharedLut(fetch, item), `${item.name} applied`);
        }}
      >
        <option value="">Choose LUT…</option>
        {[...lutsByCollection(held, search)].map(([collection, items]) => (
          <optgroup key={collection} label={collection}>
            {items.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </optgroup>
        ))}
      </Select>
      <Row wrap>
        <FileButton
          accept=".cube,text/plain"
          title="Upload custom .cube LUT"
          disabled={isBusy}
          onFile={(file) => void load(readLutFile(file), `${file.name} loaded for this capture layer`)}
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
      {status && <p className={css.status}>{status}</p>}
      {error && <Notice tone="error">{error}</Notice>}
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
