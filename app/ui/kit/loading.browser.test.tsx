import { useEffect, useState } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { draw } from '../testing/draw.ts';
import { lazyView } from './lazy-view.ts';
import { Loading } from './loading.tsx';

function work(ms: number): void {
  for (const until = performance.now() + ms; performance.now() < until; );
}

function Strip({ name }: { readonly name: string }) {
  work(2);
  return <li>{name}</li>;
}

const strips = Array.from({ length: 50 }, (_, place) => `Strip ${place + 1}`);

const Mixer = lazyView(async () => ({
  default: () => (
    <ul>
      {strips.map((name) => (
        <Strip key={name} name={name} />
      ))}
    </ul>
  ),
}));

/** As a clock, a meter or a phone does. */
function Clock() {
  const [time, setTime] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setTime(performance.now()), 40);
    return () => clearInterval(timer);
  }, []);
  return <time>{time}</time>;
}

test('a large view comes although something else on the page changes all the time', async () => {
  draw(
    <>
      <Clock />
      <Loading fallback="Opening Audio">
        <Mixer />
      </Loading>
    </>,
  );
  await expect.element(page.getByText('Strip 50')).toBeVisible();
});
