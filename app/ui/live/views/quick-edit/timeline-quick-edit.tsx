import { QuickEdit } from './quick-edit.tsx';

/** For the Compositor. */
export const TimelineQuickEdit = () => <QuickEdit timelineOnly />;
