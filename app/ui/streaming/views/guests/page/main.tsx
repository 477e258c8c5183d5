/*
 * Starts the guest page: it builds one caller from the invitation in the page's address, renders
 * the page around it, and leaves the call when the page is hidden for unloading.
 */
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import '../../../../kit/tokens.css';
import { Caller } from '../../../engine/guests/caller.ts';
import { parseGuestInvite } from '../../../engine/guests/guest-room.ts';
import { GuestPage } from './guest-page.tsx';

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root');

/**
 * Browsers refuse fetch when it is called as a method of another object, so it is bound to the
 * window first.
 */
const world = { fetch: window.fetch.bind(window), devices: navigator.mediaDevices };
/**
 * Made outside the render, so StrictMode's doubled rendering in development can't create a second
 * caller.
 */
const caller = new Caller(parseGuestInvite(location.href), world);
window.addEventListener('pagehide', () => caller.leave());
createRoot(root).render(
  <StrictMode>
    <GuestPage caller={caller} />
  </StrictMode>,
);
