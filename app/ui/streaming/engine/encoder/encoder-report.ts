/*
 * Builds a diagnostic report from two status samples taken about three seconds apart, the helper's
 * health, the desktop version and what the browser knows of its outputs, then saves it as JSON.
 * Progress and failure are told through the streaming status.
 */
import { wait } from '../../../../shared/waiting.ts';
import { applicationBuildId } from '../../../control/model/build.ts';
import { outputResolution } from '../../../program/paint/program-painter.ts';
import { downloadJson } from '../../../shell/engine/download.ts';
import { sentenceOf } from '../../../shell/engine/sentence-of.ts';
import type { Services } from '../../../shell/services.ts';
import type { Shell } from '../../../shell/shell.ts';
import { buildEncoderReport } from '../../model/encoder-report.ts';
import { changeStreaming } from '../../operations/change-streaming.ts';
import type { EncoderClient } from './encoder-client.ts';

const SAMPLES_APART_MS = 3000;

/** Asks the helper twice, and saves what its counters did in between. The stream goes on. */
export async function downloadEncoderReport(shell: Shell, encoder: EncoderClient, { bridge }: Services): Promise<void> {
  const tell = (status: string) => shell.run(changeStreaming, { status });
  // A question that fails becomes undefined, so the report is still written when the helper is
  // silent.
  const ask = (path: string) => encoder.transport(path).catch(() => undefined);
  // The reply is awaited before the clock is read, so `at` is the time of arrival. With replies at
  // 10,000 and 13,080 the interval is 3,080 ms, not the nominal 3,000.
  const sample = async () => ({ reply: await ask('/encoder/status'), at: Date.now() });
  tell('Collecting encoder progress for three seconds. Streaming continues.');
  try {
    const [health, first, update] = await Promise.all([
      ask('/health'),
      sample(),
      bridge?.updates({ op: 'status' }).catch(() => undefined),
    ]);
    await wait(SAMPLES_APART_MS);
    const second = await sample();
    // Read after the wait, so a setting changed during the three seconds appears as it is at the
    // second sample.
    const { settings, destinations } = shell.state.streaming;
    const { width: canvasWidth, height: canvasHeight } = outputResolution(settings.recordingResolution);
    const report = buildEncoderReport({
      createdAt: new Date().toISOString(),
      build: applicationBuildId,
      logicalProcessors: navigator.hardwareConcurrency,
      desktopVersion: update?.current,
      settings,
      destinations,
      health,
      previousStatus: first.reply,
      status: second.reply,
      intervalMs: second.at - first.at,
      browserOutputs: encoder.diagnostics(),
      renderer: { visibility: document.visibilityState, focused: document.hasFocus(), canvasWidth, canvasHeight },
    });
    downloadJson(JSON.stringify(report, null, 2), 'Corvellan-Encoder-Report.json');
    tell('Encoder report downloaded. It contains no stream keys, account details or media.');
  } catch (problem) {
    const advice = 'Try again or open the diagnostics folder in Corvellan Desktop.';
    tell(sentenceOf(problem, `The encoder report could not be saved. ${advice}`));
  }
}
