import { createRoot } from 'react-dom/client';
import { ReleaseDownloadStrip } from './release-download-strip.tsx';

const root = document.getElementById('releases');
if (!root) throw new Error('The page has no place for the releases');
createRoot(root).render(<ReleaseDownloadStrip />);
