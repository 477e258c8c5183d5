import { execFile, spawn } from 'node:child_process';
import { promisify } from 'node:util';
import { asRecord, type Loose } from '../../app/shared/record.ts';

/** An input of the sound server. */
export type Source = {
  /** New each time that it is plugged in. Its name stays. */
  readonly index: number;
  readonly name: string;
  readonly label: string;
  readonly channels: number;
  readonly sampleRate: number;
  readonly channelMap: string;
};

/** The server's tools speak English then, and write numbers as JSON wants them. */
export const toolEnvironment = { ...process.env, LC_ALL: 'C.UTF-8', LANGUAGE: '' };

/** The kernel ends it with this process, however that ends. `pactl subscribe` may never write, and so never notice. */
export const startTool = (...command: string[]) =>
  spawn('setpriv', ['--pdeathsig', 'KILL', ...command], { env: toolEnvironment, stdio: ['ignore', 'pipe', 'ignore'] });

/** As the server's tool tells of them. None, where no server runs. Fails where its tools are missing. */
export async function listAll(kind: 'sources' | 'source-outputs'): Promise<readonly Loose[]> {
  const options = { env: toolEnvironment, maxBuffer: 16 * 2 ** 20, timeout: 8000 };
  const listed = await promisify(execFile)('pactl', ['-f', 'json', 'list', kind], options).catch(({ code }) => {
    if (code === 'ENOENT') throw new Error('Native capture needs pactl and parec: install the tools of PulseAudio');
  });
  const all: readonly unknown[] = JSON.parse(listed?.stdout || '[]');
  return all.map(asRecord);
}

/** Without the monitors of outputs. */
export async function listSources(): Promise<readonly Source[]> {
  const all = await listAll('sources');
  return all.flatMap(({ index, name, description, sample_specification, channel_map, properties }) => {
    const [, channels, sampleRate] = /(\d+)ch (\d+)Hz/.exec(String(sample_specification)) ?? [];
    if (!channels || asRecord(properties)['device.class'] === 'monitor') return [];
    return {
      index: Number(index),
      name: String(name),
      // Some versions write this for a label with an accent.
      label: String(description && description !== '(null)' ? description : name),
      channels: Number(channels),
      sampleRate: Number(sampleRate),
      channelMap: String(channel_map),
    };
  });
}
