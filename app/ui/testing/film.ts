/** A canvas whose colour changes with each frame, as a stream: a camera for tests. */
export function changingColors(): MediaStream {
  const canvas = Object.assign(document.createElement('canvas'), { width: 64, height: 36 });
  const context = canvas.getContext('2d');
  const stream = canvas.captureStream();
  const paint = (now: number): void => {
    if (!context || !stream.active) return;
    context.fillStyle = `hsl(${now / 3} 100% 50%)`;
    context.fillRect(0, 0, 64, 36);
    requestAnimationFrame(paint);
  };
  paint(0);
  return stream;
}

/** The address of a second of film, made on the spot. */
export async function film(): Promise<string> {
  const stream = changingColors();
  const recorder = new MediaRecorder(stream, { mimeType: 'video/webm;codecs=vp8' });
  const recorded = new Promise<Blob>((resolve) => {
    recorder.ondataavailable = ({ data }) => resolve(data);
  });
  recorder.start();
  for (let frame = 0; frame < 60; frame += 1) await new Promise(requestAnimationFrame);
  recorder.stop();
  const whole = await recorded;
  for (const track of stream.getTracks()) track.stop();
  return URL.createObjectURL(whole);
}
