// What the console opens with, in one file: asked for apart, Live's views would come 36 requests later.
import { keepView } from './kit/lazy-view.ts';
import { live } from './live/index.ts';
import LiveWorkspace from './live/views/live-workspace.tsx';

if (live.workspace) keepView(live.workspace.load, LiveWorkspace);

export { DesktopRoot } from './desktop/views/desktop-root.tsx';
