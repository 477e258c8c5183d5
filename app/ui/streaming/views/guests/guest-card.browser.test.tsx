/*
 * Checks in a real browser page that a guest card warns when its guest is seen as the background
 * but not heard. Two cards that differ in name and `live` alone are drawn together, so the warning
 * can depend on nothing else.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { drawConsole, tabOf } from '../../../testing/draw-console.tsx';
import type { GuestCall } from '../../engine/guests/guest-room-sight.ts';
import { GuestCard } from './guest-card.tsx';

/**
 * Connected, ready and already the background; without a stream the card draws no video.
 */
const background = (name: string, live: boolean): GuestCall => ({
  member: { id: name, name, generation: 1 },
  state: 'connected',
  isReady: true,
  live,
  backgroundLive: true,
  hasCamera: true,
  video: document.createElement('video'),
  stream: undefined,
  surface: undefined,
  colors: {},
});

test('the card of a guest who is the background tells that nobody hears them, until they are on air', async () => {
  const calls = [background('Anna', false), background('Ben', true)];
  const cards = calls.map((call) => <GuestCard key={call.member.id} member={call.member} call={call} busy={false} />);
  drawConsole([tabOf('live', 'Live', cards)]);
  // The card's accessible name is the guest's name, which tells the two articles apart.
  const card = (name: string) => page.getByRole('article', { name });
  await expect.element(card('Anna')).toHaveTextContent('not heard until you bring them on air');
  await expect.element(card('Ben')).not.toHaveTextContent('not heard');
});
