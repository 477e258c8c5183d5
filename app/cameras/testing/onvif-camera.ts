import { createHash } from 'node:crypto';
import { createServer, type ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import type { Login } from '../address.ts';

/** With all that XML, addresses and shells take for their own. */
export const cameraLogin: Login = { username: 'crew&co', password: "100%25 s'cret:@/" };

/** Nobody may call it: whatever the camera advertises, it is reached where it was found. */
const ELSEWHERE = '203.0.113.9';

const envelope = (body: string) =>
  `<s:Envelope xmlns:s="http://www.w3.org/2003/05/soap-envelope"><s:Body>${body}</s:Body></s:Envelope>`;
const tag = (name: string, ...content: readonly (string | number)[]) =>
  `<${name}>${content.join('')}</${name.split(' ')[0]}>`;
const range = (name: string, min: number | string, max: number | string) => tag(name, tag('Min', min), tag('Max', max));
const inside = (xml: string, name: string) => xml.match(new RegExp(`<${name}\\b[^>]*>([^<]*)<`))?.[1] ?? '';
const plain = (xml: string) => xml.replace(/&#(\d+);/g, (_, code) => String.fromCharCode(Number(code)));

const service = (name: string, version: string) =>
  tag(
    'Service',
    tag('Namespace', `http://www.onvif.org/${version}/${name}/wsdl`),
    tag('XAddr', `http://${ELSEWHERE}/${name}`),
  );

function profile(token: string, width: number, height: number): string {
  const video = tag('Encoding', 'H264') + tag('Resolution', tag('Width', width), tag('Height', height));
  const ptz = tag('PTZConfiguration token="7"', tag('NodeToken', 'head'));
  return tag(`Profiles token="${token}"`, tag('VideoEncoderConfiguration', video), ptz);
}

const spaces =
  tag('ContinuousPanTiltVelocitySpace', tag('URI', 'urn:turn'), range('XRange', -2, 2), range('YRange', 0, 1)) +
  tag('ContinuousZoomVelocitySpace', tag('URI', 'urn:zoom'), range('XRange', -1, 1));

/** Its answer to a search. */
export const probeMatch = envelope(
  tag(
    'ProbeMatches',
    tag(
      'ProbeMatch',
      tag('EndpointReference', tag('Address', 'urn:uuid:5F5A69C2-1')),
      tag('Scopes', 'onvif://www.onvif.org/name/Pulpit%20camera'),
      tag('XAddrs', `http://${ELSEWHERE}/onvif/device_service`),
    ),
  ),
);

/** A small ONVIF device that pans, tilts and zooms. Its `server` still has to listen. */
export class OnvifCamera {
  /** The commands that it has carried out, a line each. */
  readonly heard: string[] = [];
  /** As XML. Their tokens count from 1. */
  readonly presets = ['Wide', 'Wide'];
  /** Answers in its place while it is set. */
  mischief: ((response: ServerResponse) => void) | undefined;
  readonly server = createServer(async (request, response) => {
    const xml = await text(request).catch(() => '');
    if (this.mischief) return this.mischief(response);
    const [, name = ''] = xml.match(/<s:Body[^>]*><(\w+)/) ?? [];
    const isAllowed = name === 'GetSystemDateAndTime' || isSigned(xml);
    // Like a real one, it can't read a bare ampersand.
    const answer = isAllowed && !/&(?!#?\w+;)/.test(xml) ? this.#answer(name, xml) : undefined;
    if (answer === undefined) response.writeHead(400).end(envelope(tag('Fault', tag('Code', 'NotAuthorized'))));
    else response.end(envelope(tag(`${name}Response`, answer)));
  });

  close(): void {
    this.server.closeAllConnections();
    this.server.close();
  }

  #answer(name: string, xml: string): string | undefined {
    switch (name) {
      case 'GetSystemDateAndTime':
        return tag('SystemDateAndTime', tag('DateTimeType', 'NTP'));
      case 'GetServices':
        return service('media', 'ver10') + service('ptz', 'ver20');
      case 'GetDeviceInformation':
        return tag('Manufacturer', 'Acme') + tag('Model', 300) + tag('SerialNumber', '0042');
      case 'GetProfiles':
        return profile('large', 3840, 2160) + profile('small', 1280, 720);
      case 'GetNodes':
        return tag(
          'PTZNode token="head"',
          tag('SupportedPTZSpaces', spaces),
          tag('MaximumNumberOfPresets', 9),
          tag('HomeSupported', 'true'),
        );
      case 'GetConfigurationOptions':
        return tag('PTZConfigurationOptions', tag('Spaces', spaces), range('PTZTimeout', 'PT1.5S', 'PT5S'));
      case 'GetPresets':
        return this.presets.map((shot, index) => tag(`Preset token="${index + 1}"`, tag('Name', shot))).join('');
      case 'SetPreset':
        return tag('PresetToken', this.presets.push(inside(xml, 'PresetName')));
      case 'GetStreamUri':
        return tag('MediaUri', tag('Uri', `rtsp://guest:guest@${ELSEWHERE}:8554/${inside(xml, 'ProfileToken')}`));
      case 'ContinuousMove':
        return this.#do(
          'move',
          ...[...xml.matchAll(/ [xy]="([^"]*)"/g)].map(([, speed]) => speed),
          inside(xml, 'Timeout'),
        );
      case 'Stop':
        return this.#do('stop');
      case 'GotoHomePosition':
        return this.#do('home');
      case 'GotoPreset':
        return this.#do('preset', inside(xml, 'PresetToken'));
    }
  }

  #do(...words: readonly (string | undefined)[]): string {
    this.heard.push(words.join(' '));
    return '';
  }
}

function isSigned(xml: string): boolean {
  const hash = createHash('sha1').update(inside(xml, 'Nonce'), 'base64').update(inside(xml, 'Created'));
  const signature = hash.update(cameraLogin.password).digest('base64');
  return plain(inside(xml, 'Username')) === cameraLogin.username && inside(xml, 'Password') === signature;
}
