// `--list`: the sound server's inputs, as JSON. `--capture <id> shared`: every channel of one, on standard output.
// `--hold <process>`: all who listen in that process and its children stay at their inputs, until standard input ends.
import { repeat } from '../../app/shared/waiting.ts';
import { holdListeners } from './hold.ts';
import { record } from './record.ts';
import { listSources, type Source } from './sources.ts';

const RETRY_MS = 5000;

const endpointOf = ({ name, label, channels, sampleRate }: Source) => ({
  id: name,
  name: label,
  sharedMixFormat: { channels, sampleRate, containerBits: 32, validBits: 32, channelMask: 0, sampleType: 'float' },
  // The server shares every device.
  exclusiveExactFormats: [],
});

async function main([task, id]: readonly string[]): Promise<void> {
  if (task === '--hold') {
    process.stdin.on('end', () => process.exit()).resume();
    // The server may start again.
    return repeat(
      RETRY_MS,
      () => true,
      () => holdListeners(Number(id)),
    );
  }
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
