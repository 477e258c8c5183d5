/*
 * Draws the checklist and records what a person chooses for each check. The results live in a
 * signal of the checklist engine and not in the component: a choice sets a new record there,
 * useSignal draws it again, and the export writes out the record as it stands.
 */
import { Button, Choice, Dialog, Disclosure } from '../../../kit/index.ts';
import { downloadJson } from '../../../shell/engine/download.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { checklist } from '../../engine/checklist.ts';
import { checkStates, exportedResults } from '../../model/checklist-results.ts';
import { featureChecklistSections } from '../../model/feature-checklist.ts';
import css from './checklist.module.css';

export default function FeatureChecklistDialog({ onClose }: { readonly onClose: () => void }) {
  // Both are needed: `kept` is the signal that choices are written to, `results` is its present
  // value for drawing and exporting.
  const kept = useEngine(checklist).results;
  const results = useSignal(kept);
  // The clock is read at the click, so recordedAt tells when the file was exported, not when a
  // check was made.
  const save = () =>
    downloadJson(JSON.stringify(exportedResults(results, Date.now()), null, 2), 'corvellan-owner-test-checklist.json');

  // A check without an entry is shown as not-tested. Each choice copies the record and replaces
  // one key, so the other results stay. Going from pass back to "Not tested" stores 'not-tested'
  // under that key, and the export then contains it.
  return (
    <Dialog
      open
      onClose={onClose}
      title="Feature status and owner test checklist"
      closeLabel="Close checklist"
      width={880}
      actions={<Button onClick={save}>Export my test results</Button>}
    >
      <div className={css.list}>
        <p className={css.note}>
          Source audit v237. Available means implementation is present, not every device/provider has passed. This
          checklist starts no capture, output, stream or paid request. Results are manual and session-only; export
          before reload.
        </p>
        {featureChecklistSections.map(({ section, status, requirements, checks }) => (
          <Disclosure key={section} title={`${section} — ${status}`} open={status === 'Incomplete'}>
            <p className={css.note}>{requirements}</p>
            {checks.map((check, index) => (
              <div key={check} className={css.check}>
                {check}
                <Choice
                  aria-label={`Test result: ${check}`}
                  of={checkStates}
                  value={results[`${section}:${index}`] ?? 'not-tested'}
                  onValue={(state) => kept.set({ ...results, [`${section}:${index}`]: state })}
                />
              </div>
            ))}
          </Disclosure>
        ))}
      </div>
    </Dialog>
  );
}
