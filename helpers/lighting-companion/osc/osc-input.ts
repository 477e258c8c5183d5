import type { OscStatus } from '../../../app/shared/lighting/companion-status.ts';
import { showGroups } from '../../../app/shared/lighting/fixtures.ts';
import type { LightingEngineCommand } from '../../../app/shared/lighting/protocol.ts';
import type { LightingShow } from '../../../app/shared/lighting/show.ts';
import { isUnitNumber } from '../../../app/shared/lighting/values.ts';
import { bindSocket, codeOf, Listener } from '../network/sockets.ts';
import { type OscMessage, readOscPacket } from './osc-packet.ts';

type Engine = { show(): LightingShow | undefined; post(command: LightingEngineCommand): void };

/** As the console has it: what takes the stage takes it from the hand, too. */
const takesHeld = true;

/** Nothing for a message that isn't ours, or names what the show doesn't have. None of them arms. */
function commandOf({ address, values }: OscMessage, show: LightingShow | undefined): LightingEngineCommand | undefined {
  const [first, second] = values;
  const idAmong = (records: readonly { readonly id: string; readonly name: string }[] = []) =>
    (records.find(({ id }) => id === first) ?? records.find(({ name }) => name === first))?.id;
  switch (address) {
    case '/lighting/scene': {
      const id = idAmong(show?.scenes);
      return id === undefined ? undefined : { type: 'scene', id, takesHeld };
    }
    case '/lighting/go':
    case '/lighting/back': {
      const listId = idAmong(show?.cueLists);
      const operation = address === '/lighting/go' ? 'go' : 'back';
      return listId === undefined ? undefined : { type: 'cue', listId, operation, takesHeld };
    }
    case '/lighting/release':
      return { type: 'release', takesHeld };
    case '/lighting/master':
      return isUnitNumber(first) ? { type: 'master', value: first } : undefined;
    case '/lighting/group': {
      const group = show && showGroups(show).find((name) => name === first);
      return group !== undefined && isUnitNumber(second) ? { type: 'group-master', group, value: second } : undefined;
    }
    case '/lighting/blackout':
      return first === 0 || first === 1 ? { type: 'blackout', value: first === 1 } : undefined;
    default:
      return undefined;
  }
}

/** Hears OSC from programs of this computer. It counts; only when allowed does it obey. */
export class OscInput {
  readonly #port: number;
  readonly #engine: Engine;
  readonly #listener = new Listener(async () =>
    (await bindSocket('127.0.0.1', this.#port)).on('message', (packet) => this.#hear(packet)),
  );
  #apply = false;
  #accepted = 0;
  #rejected = 0;
  #last: OscStatus['oscLast'];
  #error: string | undefined;

  constructor(port: number, engine: Engine) {
    this.#port = port;
    this.#engine = engine;
  }

  status(): OscStatus {
    const oscEnabled = this.#listener.socket !== undefined;
    return {
      oscEnabled,
      oscApply: oscEnabled && this.#apply,
      oscPort: this.#port,
      oscAccepted: this.#accepted,
      oscRejected: this.#rejected,
      oscLast: this.#last,
      oscError: this.#error,
    };
  }

  async choose(enabled: boolean, apply: boolean): Promise<void> {
    this.#apply = enabled && apply;
    this.#error = await this.#listener.listen(enabled).then(
      () => undefined,
      (problem) => `OSC port ${this.#port} can’t be opened (${codeOf(problem)}).`,
    );
  }

  close(): Promise<void> {
    return this.choose(false, false);
  }

  #hear(packet: Buffer): void {
    try {
      for (const message of readOscPacket(packet)) this.#obey(commandOf(message, this.#engine.show()));
    } catch {
      this.#rejected++;
    }
  }

  #obey(command: LightingEngineCommand | undefined): void {
    if (!command) return void this.#rejected++;
    this.#accepted++;
    this.#last = { type: command.type };
    if (this.#apply) this.#engine.post(command);
  }
}
