/*
 * Draws the kit into `#root`, or throws when there is none, then has hover, active and focus held.
 */
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import '../tokens.css';
import { KitPage } from './kit-page.tsx';
import { showStates } from './show-states.ts';

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root');
createRoot(root).render(
  <StrictMode>
    <KitPage />
  </StrictMode>,
);
// Runs once, over the style sheets present now: rules added later keep their own selectors.
showStates(document);
