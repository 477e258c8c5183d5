import { expect, test } from 'vitest';
import { endpoint, identityOf } from './address.ts';
import { moveTimeout } from './camera-controls.ts';
import { readSighting } from './onvif/discovery.ts';

test.each([
  ['192.168.1.20', 'http://192.168.1.20/onvif/device_service'],
  ['10.0.0.5:8080/own', 'http://10.0.0.5:8080/own'],
  ['https://172.31.0.9', 'https://172.31.0.9/onvif/device_service'],
  ['169.254.10.1/a', 'http://169.254.10.1/a'],
])('%s is a camera at %s', (typed, url) => expect(endpoint(typed)).toBe(url));

test.each([
  '8.8.8.8',
  '127.0.0.1',
  '169.254.169.254',
  '172.32.0.1',
  '[fe80::1]',
  'me@10.0.0.5',
  'ftp://10.0.0.5',
  '10.evil.example',
])('%s is none', (typed) => expect(() => endpoint(typed)).toThrow('Use a camera address on your local network.'));

test.each([
  ['10.0.0.7', { url: 'http://10.0.0.7:81/b', name: 'Left aisle', identity: 'urn:uuid:ab' }],
  ['8.8.8.8', undefined],
])('an answer to a search names nobody but its sender %s', (sender, sighting) => {
  const probeMatch = {
    XAddrs: 'nonsense http://me:secret@10.0.0.7/a http://example.org:81/b',
    scopes: 'onvif://x/name/Left%20aisle onvif://x/name/%zz',
    endpointReference: { address: 'URN:UUID:AB' },
  };
  expect(readSighting({ probeMatches: { probeMatch } }, sender)).toEqual(sighting);
});

test.each([
  ['uuid:5F5A69C2-1', 'urn:uuid:5f5a69c2-1'],
  ['http://10.0.0.7', ''],
  [undefined, ''],
])('a camera that calls itself %s is known by “%s”', (address, identity) => expect(identityOf(address)).toBe(identity));

test.each([
  ['PT0.5S', 'PT5S', 1000],
  ['', 'PT0.2S', 200],
  ['PT0S', 'PT1M', 1000],
  ['PT3S', 'PT5S', undefined],
  ['', 'PT0.05S', undefined],
])('a camera that times out from %s to %s is told %s ms', (min, max, ms) => expect(moveTimeout({ min, max })).toBe(ms));
