const targets = new WeakMap<AudioParam, number>();

/**
 * Moves a parameter without a click; `seconds` is the time constant. Its first value holds at once, or a muted strip
 * would be heard on its way down. The same value again is not sent: a parameter on the move costs the audio thread dear.
 */
export function glide(context: BaseAudioContext, param: AudioParam, value: number, seconds: number): void {
  const target = targets.get(param);
  if (target === value) return;
  targets.set(param, value);
  if (target === undefined) param.value = value;
  else param.setTargetAtTime(value, context.currentTime, seconds);
}
