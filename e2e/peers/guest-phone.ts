import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { findChromium } from '../../scripts/find-chromium.mjs';
import type { Desktop } from '../desktop.ts';
import type { Namespace } from './network.ts';
import { openPhone } from './phone.ts';

/** Of the browser's made-up microphone, twice a second or so. Its camera shows green. */
export const BEEP_HERTZ = 400;

/** A phone in that network, whose owner allows camera and microphone. */
export function openGuestPhone(network: Namespace, folder: string, fps = 30) {
  const browser = join(folder, 'guest-browser');
  const devices = [`--use-fake-device-for-media-stream=fps=${fps}`, '--use-fake-ui-for-media-stream'];
  const command = network.enter([String(findChromium()), ...devices]).map((word) => `'${word}'`);
  writeFileSync(browser, `#!/bin/sh\nexec ${command.join(' ')} "$@"\n`, { mode: 0o755 });
  return openPhone(browser);
}

/** The link that the console shows. */
export const invitationOf = ({ console }: Desktop): Promise<string> =>
  console.evaluate(`document.querySelector('[aria-label="Live stream guests"] input[readonly]').value`);

/** The guest's whole road, and the operator's call. */
export async function joinBackstage({ console }: Desktop, phone: Page, link: string, name: string): Promise<void> {
  await phone.goto(link);
  await phone.getByLabel('Your name').fill(name);
  await phone.getByRole('button', { name: 'Join backstage' }).tap();
  await phone.getByRole('heading', { name: 'Waiting for the host' }).waitFor();
  await console.press('Preview guest');
  await phone.getByRole('heading', { name: 'Backstage' }).waitFor();
}

/** In dB, the most that the phone plays at each of these pitches in the next two seconds. */
export const heardOn = (phone: Page, pitches: readonly number[]): Promise<number[]> =>
  phone.evaluate(`(async () => {
    const context = new AudioContext();
    const ear = new AnalyserNode(context, { smoothingTimeConstant: 0 });
    context.createMediaStreamSource(document.querySelector('[aria-label="Host and other guests audio"]').srcObject).connect(ear);
    const bins = ${JSON.stringify(pitches)}.map((hertz) => Math.round(hertz * ear.fftSize / context.sampleRate));
    const levels = new Float32Array(ear.frequencyBinCount);
    let most = bins.map(() => -120);
    for (let look = 0; look < 100; look += 1) {
      await new Promise((resolve) => setTimeout(resolve, 20));
      ear.getFloatFrequencyData(levels);
      most = bins.map((bin, at) => Math.max(most[at], levels[bin]));
    }
    await context.close();
    return most;
  })()`);
