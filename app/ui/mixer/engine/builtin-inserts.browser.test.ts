/*
 * Renders one click through two mixer strips at once, one with four effects and one with none, and
 * checks that both come out on the same frame. The strips are panned hard to opposite sides, so
 * each can be read from its own channel of the result.
 */
import { expect, test } from 'vitest';
import { insertOf, rackOf } from '../../effects/testing/rack.ts';
import { loudestFrame, offlineContext, peak, RATE, whenLoaded } from '../../effects/testing/render.ts';
import { defaultAudioChannel } from '../model/channel.ts';
import { defaultAudioMaster } from '../model/master.ts';
import { emptyRouting } from '../model/routing.ts';
import { Desk } from './desk.ts';

test('a click through a strip of late effects and one through an empty strip reach the master together', async () => {
  const context = offlineContext(1);
  const left = defaultAudioChannel(0, { armed: true, pan: -1, eq: [] });
  const right = defaultAudioChannel(1, { armed: true, pan: 1, eq: [] });
  const late = (['limiter', 'denoise', 'vocal-tune', 'saturation'] as const).map((kind) => insertOf(kind));
  const desk = new Desk(context, rackOf({ [left.id]: late }));
  desk.applyChannelParams({
    channels: [left, right],
    master: defaultAudioMaster,
    routing: emptyRouting(),
    eqBypass: {},
  });
  desk.master.output.connect(context.destination);
  const buffer = context.createBuffer(1, RATE, RATE);
  // A single sample of 0.1 in the middle of a buffer of `RATE` frames; the rest is silence, so the
  // loudest frame marks its arrival.
  buffer.copyToChannel(Float32Array.of(0.1), 0, RATE / 2);
  const click = new AudioBufferSourceNode(context, { buffer });
  for (const { trim } of desk.strips.values()) click.connect(trim);
  click.start();
  // An offline context renders only once, so the effects must be loaded before it starts.
  await whenLoaded(context);

  const heard = await context.startRendering();
  const [processed, plain] = [heard.getChannelData(0), heard.getChannelData(1)];
  // Rules out silence, in which the two loudest frames could agree without any click having
  // passed.
  expect(Math.min(peak(processed), peak(plain))).toBeGreaterThan(0.01);
  expect(loudestFrame(processed)).toBe(loudestFrame(plain));
});
