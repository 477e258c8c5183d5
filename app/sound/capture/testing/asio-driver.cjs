#!/usr/bin/env node
// In place of the ASIO helper, which only Windows can have: one driver with 40 inputs, each of which carries its number.
const { writeFileSync } = require('node:fs');

const [task, , rate] = process.argv.slice(2);
const channels = 40;
const say = (/** @type {object} */ answer) => console.log(JSON.stringify(answer));

if (task === '--list')
  say({ drivers: [{ id: '{12345678-1234-1234-1234-123456789ABC}', name: 'Stage box' }, { id: 'x' }] });
if (task === '--probe') say({ channels, sampleRate: 48000, buffer: { minimum: 64, maximum: 256, granularity: -1 } });
if (task === '--capture' && rate === '8000') {
  console.error('The driver has no such clock');
} else if (task === '--capture') {
  say({ channels, sampleRate: Number(rate) || 48000 });
  const packet = Buffer.alloc(24 + channels * 4);
  packet.writeUInt32LE(1);
  for (let channel = 0; channel < channels; channel++) packet.writeFloatLE(channel + 1, 24 + channel * 4);
  setInterval(() => process.stdout.write(packet), 5);
  process.stdin.on('data', (line) => writeFileSync(`${__dirname}/heard`, line)).on('end', () => process.exit());
}
