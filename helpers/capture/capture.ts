// `--list`: the sound server's inputs, as JSON. `--capture <id> shared`: every channel of one, on standard output.
import { record } from './record.ts';
import { listSources, type Source } from './sources.ts';

const endpointOf = ({ name, label, channels, sampleRate }: Source) => ({
  id: name,
  name: label,
  sharedMixFormat: { channels, sampleRate, containerBits: 32, validBits: 32, channelMask: 0, sampleType: 'float' },
  // The server shares every device.
  exclusiveExactFormats: [],
});

async function main([task, id]: readonly string[]): Promise<void> {
  const sources = await listSources();
  if (task === '--list') return console.log(JSON.stringify({ inputs: sources.map(endpointOf) }));
  const source = sources.find(({ name }) => name === id);
  if (!source) throw new Error('Selected Windows input unavailable; Detect Inputs again');
  record(source);
}

main(process.argv.slice(2)).catch((problem: Error) => {
  console.error(problem.message);
  process.exitCode = 1;
});
