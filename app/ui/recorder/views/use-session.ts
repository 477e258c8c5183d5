import { useMemo } from 'react';
import type { LoopCapture } from '../../../shared/take-manifest.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { type TimeRange, wrapToRange } from '../../song/model/time.ts';
import { type RecorderPanel, recorderPanel } from '../engine/recorder-panel.ts';
import { loopSeconds, passesOf } from '../model/loop-passes.ts';

export type Session = ReturnType<typeof useSession>;

/** What plays again and again, or what the next loop take will record. Beats of the take. */
function selectionOf({ recorder, form }: RecorderPanel, loopCapture: LoopCapture | undefined): TimeRange {
  const { loop, loopTake, loopStart, loopEnd, tempo } = form.get();
  const recording = recorder.status.state !== 'idle';
  if (recording && loopCapture) return { start: 0, end: loopCapture.end - loopCapture.start };
  const { start, end } = recorder.playback.range;
  const beats = (seconds: number) => Number(((seconds * (loopCapture?.tempo ?? tempo)) / 60).toFixed(6));
  if (!recording && loop && !loopTake && beats(end) > beats(start)) return { start: beats(start), end: beats(end) };
  return { start: loopStart, end: loopEnd };
}

/** The take that is recorded, or else the one that is open. Draws again with every block and every tick. */
export function useSession() {
  const panel = useEngine(recorderPanel);
  const { recorder } = panel;
  const { playback, status, timeline } = recorder;
  useSignal(recorder.revision);
  const form = useSignal(panel.form);
  const { isBusy: busy, text, tone } = useSignal(panel.status);

  const recording = status.state !== 'idle';
  const loopCapture = recording ? recorder.captureRange : playback.take?.loopCapture;
  const time = recording ? status.frames / status.sampleRate || 0 : playback.position;
  const growing = useMemo(
    () => (recording && status.frames > 0 ? passesOf(status.frames, status.sampleRate, loopCapture) : []),
    [recording, status, loopCapture],
  );
  const recorded = timeline ? timeline.frames / timeline.sampleRate : 0;
  const captured = loopCapture ? loopSeconds(loopCapture) : recorded;
  return {
    panel,
    recorder,
    playback,
    form,
    busy,
    error: tone === 'failure' ? text : '',
    recording,
    loopCapture,
    selection: selectionOf(panel, loopCapture),
    passes: recording ? growing : playback.passes,
    shownTime: recording && loopCapture ? wrapToRange(time, { start: 0, end: captured }) : time,
    takeLength: recording ? captured : playback.duration() || recorded,
    tempo: (loopCapture ?? form).tempo,
  };
}
