import { LightingEngine } from '../../../shared/lighting/lighting-engine.ts';

const engine = new LightingEngine({
  now: () => performance.now(),
  report: (snapshot) => self.postMessage(snapshot),
  refused: (error) => self.postMessage({ error }),
});
self.onmessage = ({ data }: MessageEvent<unknown>) => engine.post(data);

const run = (): void => void setTimeout(run, engine.engineTick());
run();
