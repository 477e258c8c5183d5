import { Hono } from 'hono';
import { NO_VIDEO_CREATION, sizesOf } from '../../app/ui/ai-studio/model/request.ts';
import { askForPicture, type PictureProvider } from './picture-provider.ts';
import { atMost, HttpRefusal, isOperator, nameOf, readFields, text } from './requests.ts';
import type { UploadServices } from './uploads/routes.ts';

const wordsOfKind = new Map([
  ['image', 'A finished picture for a large screen.'],
  ['background', 'A calm background without any text, with open space for lyrics.'],
  ['animation', 'A still with depth and room at its edges, for a slow camera move.'],
]);

/** A generous guess: nobody should pay for a picture that can't be kept. */
const PICTURE_BYTES = 16 * 2 ** 20;

const fileNameOf = (prompt: string): string => `${[...nameOf(prompt)].slice(0, 48).join('').trim()}.png`;

/** The AI Studio's pictures, which become uploads of the account that asked. */
export function generationRoutes({ uploads, sessions, provider }: UploadServices & { provider: PictureProvider }) {
  return (
    new Hono()
      .post('/ai-generate', atMost(1), async (c) => {
        const account = sessions.anyAccount(c);
        if (!account) throw new HttpRefusal(401, 'Sign in to use the AI Studio');
        // The key costs its owner money, and anybody can make an account.
        if (!isOperator(c)) throw new HttpRefusal(403, 'Only the console on the main computer can generate.');
        if (!provider.key) throw new HttpRefusal(503, 'No media generator is connected: set CORVELLAN_AI_KEY.');

        const fields = await readFields(c);
        const [prompt, style, size] = [text(fields.prompt).trim(), text(fields.style).trim(), text(fields.size)];
        const kindWords = wordsOfKind.get(text(fields.kind));
        if (fields.kind === 'video') throw new HttpRefusal(400, NO_VIDEO_CREATION);
        if (!prompt) throw new HttpRefusal(400, 'Describe what AI should generate first');
        if (!kindWords || !Object.hasOwn(sizesOf('image'), size))
          throw new HttpRefusal(400, 'Choose a kind and a size.');

        uploads.needRoomFor(PICTURE_BYTES);
        const picture = await askForPicture(provider, [prompt, style, kindWords].filter(Boolean).join('\n\n'), size);
        return c.json({ asset: await uploads.save(account, fileNameOf(prompt), [picture]) });
      })
      // Only videos would take long enough to become jobs.
      .get('/ai-video-status', () => {
        throw new HttpRefusal(404, 'There is no such video job.');
      })
  );
}
