/*
 * Stacks the administration panels in one container, statistics first and customer passwords last.
 * No props are passed, so the panels get their data through their own hooks and can be reordered
 * here without other changes.
 */
import css from './admin.module.css';
import { AdminCustomerPasswordsPanel } from './customer-passwords-panel.tsx';
import { AdminFixtureModerationPanel } from './fixture-moderation-panel.tsx';
import { AdminRecoveryPanel } from './recovery-panel.tsx';
import { AdminSharedLibraryPanel } from './shared-library-panel.tsx';
import { AdminStatisticsPanel } from './statistics-panel.tsx';

export default function AdminPanels() {
  return (
    <div className={css.panels}>
      <AdminStatisticsPanel />
      <AdminSharedLibraryPanel />
      <AdminFixtureModerationPanel />
      <AdminRecoveryPanel />
      <AdminCustomerPasswordsPanel />
    </div>
  );
}
