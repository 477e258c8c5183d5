import { isFlag } from '../../../../app/shared/check.ts';
import {
  type HueBridgeStatus,
  isSmartColor,
  LONGEST_FADE_MS,
  MOST_SMART_LIGHTS,
} from '../../../../app/shared/lighting/smart-lights.ts';
import { isIntegerInRange, isList, isUnitNumber } from '../../../../app/shared/lighting/values.ts';
import { asRecord, type Loose } from '../../../../app/shared/record.ts';
import { Refusal, refuseUnless } from '../../../../app/shared/refusal.ts';
import { withDeadline } from '../deadline.ts';
import { checkedAddress, ownName } from '../lan.ts';
import { Session } from '../session.ts';
import { Bridge, CertificateChanged, inspectCertificate } from './bridge.ts';
import { commandFor, type HueLamp, lampsOf } from './lamps.ts';

/** The console waits 45 s. What it has given up on must not go on. */
const LOOK_MS = 40_000;

type Pairing = { readonly bridge: Bridge; readonly id: string; readonly ip: string; lamps: readonly HueLamp[] };

/** One Hue bridge, step by step: inspected, pinned, paired, armed. Its key is in this memory and nowhere else. */
export class HueSession {
  readonly #available: boolean;
  readonly #session = new Session();
  readonly #output = new Session();
  #certificate: HueBridgeStatus['certificate'];
  #pinned = false;
  #pairing: Pairing | undefined;
  #armed = false;
  #busy = false;
  #error: string | undefined;

  constructor(available: boolean) {
    this.#available = available;
  }

  status(): HueBridgeStatus {
    const pairing = this.#pairing;
    return {
      available: this.#available,
      paired: pairing !== undefined,
      armed: this.#armed,
      tlsPinned: this.#pinned,
      certificate: this.#certificate,
      bridge: pairing && { id: pairing.id, ip: pairing.ip },
      lights: pairing?.lamps.map(({ id, name, reachable }) => ({ id, name, reachable })) ?? [],
      error: this.#error,
    };
  }

  inspect({ bridgeIp }: Loose): Promise<void> {
    return this.#alone(async (signal) => {
      refuseUnless(!this.#pairing, 'Forget the Hue session before inspecting another bridge.');
      const ip = checkedAddress(bridgeIp);
      this.#certificate = { ip, fingerprintSha256: await inspectCertificate(ip, signal) };
      this.#pinned = false;
      this.#error = undefined;
    });
  }

  trust({ fingerprintSha256, confirm }: Loose): void {
    refuseUnless(confirm === true, 'Pinning a certificate must be confirmed.');
    refuseUnless(
      this.#certificate !== undefined && this.#certificate.fingerprintSha256 === fingerprintSha256,
      'That is not the fingerprint of the inspected certificate.',
    );
    this.#pinned = true;
  }

  pair({ bridgeIp, confirmLinkButton }: Loose): Promise<void> {
    return this.#alone(async (signal) => {
      const certificate = this.#certificate;
      refuseUnless(confirmLinkButton === true, 'Confirm that the link button was pressed.');
      refuseUnless(!this.#pairing, 'A Hue bridge is paired already.');
      refuseUnless(
        certificate !== undefined && this.#pinned && certificate.ip === bridgeIp,
        'Inspect and trust the bridge’s certificate first.',
      );
      const bridge = new Bridge(certificate.ip, certificate.fingerprintSha256);
      await bridge.pair(signal);
      const [about] = await bridge.list('bridge', signal);
      const lamps = await listLamps(bridge, signal);
      this.#pairing = { bridge, id: ownName(about?.bridge_id), ip: certificate.ip, lamps };
    });
  }

  refresh(): Promise<void> {
    return this.#alone(async (signal) => {
      const pairing = this.#paired();
      refuseUnless(!this.#armed, 'Disarm Hue output before refreshing the lights.');
      pairing.lamps = await listLamps(pairing.bridge, signal);
    });
  }

  arm({ confirm }: Loose): void {
    refuseUnless(confirm === true, 'Arming Hue output must be confirmed.');
    refuseUnless(this.#paired().lamps.length > 0, 'The Hue bridge lists no lights.');
    this.#armed = true;
  }

  /** Lamps stay as they are. Of a look that is under way, the rest isn't sent. */
  disarm(): void {
    this.#armed = false;
    this.#output.end();
  }

  recall({ transitionMs, states }: Loose): Promise<void> {
    return this.#alone(async () => {
      const { bridge, lamps } = this.#paired();
      refuseUnless(this.#armed, 'Arm Hue output first.');
      refuseUnless(isIntegerInRange(transitionMs, 0, LONGEST_FADE_MS), 'Smart transition must be 0-60000 ms');
      refuseUnless(isList(states, MOST_SMART_LIGHTS) && states.length > 0, 'A Hue look has 1 to 128 states.');
      const wishes = states.map(checkedState);
      const failed: string[] = [];
      await withDeadline(LOOK_MS, this.#output.signal, async (signal) => {
        for (const { lightId, ...state } of wishes) {
          const lamp = lamps.find(({ id }) => id === lightId);
          const isTaken = lamp && (await bridge.setLight(lamp.id, commandFor(lamp, state, transitionMs), signal));
          if (!isTaken) failed.push(lamp?.name ?? 'a light that it doesn’t list');
        }
      }).catch((problem) => {
        throw problem instanceof Refusal ? problem : new Refusal('The look was called off before every light had it.');
      });
      refuseUnless(failed.length === 0, `The Hue bridge could not set ${[...new Set(failed)].join(', ')}.`);
    });
  }

  blackout({ transitionMs, lightIds }: Loose): Promise<void> {
    const states = isList(lightIds) && lightIds.map((lightId) => ({ lightId, on: false, brightness: 0 }));
    return this.recall({ transitionMs, states });
  }

  /** Erases the key and the pin. */
  disconnect(): void {
    this.disarm();
    this.#session.end();
    this.#certificate = this.#pairing = this.#error = undefined;
    this.#pinned = false;
  }

  #paired(): Pairing {
    refuseUnless(this.#pairing !== undefined, 'Pair a Hue bridge first.');
    return this.#pairing;
  }

  /** Refused while another is under way: a command that waited would reach the lamps when nobody expects it. */
  async #alone(work: (signal: AbortSignal) => Promise<void>): Promise<void> {
    refuseUnless(this.#available, 'This companion was started without Hue hardware.');
    refuseUnless(!this.#busy, 'Another Hue command is under way.');
    this.#busy = true;
    try {
      await work(this.#session.signal);
    } catch (problem) {
      if (problem instanceof CertificateChanged) {
        this.disconnect();
        this.#error = problem.message;
      }
      throw problem;
    } finally {
      this.#busy = false;
    }
  }
}

const listLamps = async (bridge: Bridge, signal: AbortSignal): Promise<HueLamp[]> =>
  lampsOf(await bridge.list('light', signal), await bridge.list('zigbee_connectivity', signal));

function checkedState(value: unknown) {
  const { lightId, on, brightness, color, kelvin } = asRecord(value);
  refuseUnless(isFlag(on) && isUnitNumber(brightness), 'Invalid Hue light state');
  refuseUnless(color === undefined || isSmartColor(color), 'Unsupported smart color');
  refuseUnless(kelvin === undefined || isIntegerInRange(kelvin, 1000, 20_000), 'Unsupported smart color temperature');
  refuseUnless(color === undefined || kelvin === undefined, 'Choose smart color or temperature, not both');
  return { lightId, on, brightness, color, kelvin };
}
