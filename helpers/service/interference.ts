import type { MiddlewareHandler } from 'hono';

/** What a test makes of a request instead of, or before, its answer. */
export type Interference = { readonly answer: 401 | 500 | 'no-json' | 'nothing' } | { readonly lateByMs: number };

/** Lets tests see how the interface bears a service that fails. */
export function interfere(choose: (request: Request) => Interference | undefined): MiddlewareHandler {
  return async (c, next) => {
    const chosen = choose(c.req.raw);
    if (chosen && 'answer' in chosen) {
      if (chosen.answer === 'nothing') return new Promise<Response>(() => {});
      if (chosen.answer === 'no-json') return c.html('<p>Bad gateway</p>');
      return c.json({ error: 'Made to fail' }, chosen.answer);
    }
    if (chosen) await new Promise((resolve) => setTimeout(resolve, chosen.lateByMs));
    await next();
  };
}
