/*
 * Reads the account's quick-add templates from storage when the hook is first used, and again
 * whenever storage reports a change to one of the two template keys.
 */
import { useEffect, useState } from 'react';
import { listQuickAddTemplates, type QuickAddTemplates } from '../../../fixtures/model/profiles/quick-add-templates.ts';
import { fixtureTemplatesKey, worksheetTemplatesKey } from '../../../fixtures/model/profiles/storage-keys.ts';
import { useServices } from '../../../shell/views/use-services.ts';
import { useShell } from '../../../shell/views/use-shell.ts';

/** As they are when the dialog opens, and after another window has saved one. */
export function useQuickAddTemplates(): QuickAddTemplates {
  const { storage } = useServices();
  const { email } = useShell().account;
  const [listed, setListed] = useState(() => listQuickAddTemplates(storage, email));
  useEffect(() => {
    const keys = [fixtureTemplatesKey(email), worksheetTemplatesKey(email)];
    // Handed back to React as the effect's cleanup, so a new storage or account ends the old watch
    // before another starts.
    return storage.onChange((key) => keys.includes(key) && setListed(listQuickAddTemplates(storage, email)));
  }, [storage, email]);
  return listed;
}
