/*
 * Times how long a zipped library of 600 made-up fixtures takes to become catalog entries. The
 * files and the archive are built before the clock starts, so only the reading counts.
 */
import { readOflZipFile } from '../../../app/ui/fixtures/engine/profiles/ofl-archive.ts';
import { oflOf, type ZipFile, zipOf } from '../../../app/ui/fixtures/testing/fixture-files.ts';
import { print } from '../measure.mjs';

/** About 12 KB, as the library's files are. */
function fixture(number: number): ZipFile {
  // Sixteen ranges of 16 values cover a channel from 0 to 255 without a gap: place 15 gives 240 to
  // 255. The 13 channels below share this one list.
  const capabilities = Array.from({ length: 16 }, (_, at) => ({
    dmxRange: [at * 16, at * 16 + 15],
    type: 'Effect',
    comment: `${number * at}`,
  }));
  const keys = Array.from({ length: 13 }, (_, at) => `Channel ${at}`);
  const availableChannels = Object.fromEntries(keys.map((key) => [key, { capabilities }]));
  return [
    `main/fixtures/maker/light-${number}.json`,
    oflOf(`Light ${number}`, { availableChannels, modes: [{ name: 'Full', channels: keys }] }),
  ];
}

export async function measure(): Promise<void> {
  const files = Array.from({ length: 600 }, (_, number) => fixture(number));
  // Counts characters, which equal bytes as long as the text is plain ASCII.
  const megabytes = files.reduce((sum, [, text]) => sum + text.length, 0) / 1e6;
  const archive = new Blob([zipOf(files)]);
  const began = performance.now();
  const { entries } = await readOflZipFile(archive);
  print(
    `${entries.length} fixtures, ${megabytes.toFixed(1)} MB unpacked, to a catalog: seconds`,
    (performance.now() - began) / 1000,
    'at most 3',
  );
}
