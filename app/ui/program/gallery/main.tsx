import { createRoot } from 'react-dom/client';
import '../../kit/tokens.css';
import { Gallery } from './gallery.tsx';

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root');
createRoot(root).render(<Gallery />);
