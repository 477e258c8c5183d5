import { isText } from '../../../shared/check.ts';
import { type ConnectablePlatform, connectablePlatforms } from '../../../shared/connectable-platforms.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { Alarm } from '../../../shared/waiting.ts';
import { said } from '../../shell/engine/ask-service.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { accountWords, missingSecret } from '../model/account-words.ts';
import { changeStreaming } from '../operations/change-streaming.ts';
import { type PlatformAccounts, platformAccounts } from './platform-accounts.ts';

const LOOK_MS = 2000;

/** Signs in at a platform in another window: the console must not go there, since stream and recording live in it. */
export class PlatformSignIn implements Engine {
  readonly #shell: Shell;
  readonly #bridge: Services['bridge'];
  readonly #accounts: PlatformAccounts;
  readonly #looks = new Map<ConnectablePlatform, Alarm>();

  constructor(shell: Shell, bridge: Services['bridge'], accounts: PlatformAccounts) {
    this.#shell = shell;
    this.#bridge = bridge;
    this.#accounts = accounts;
  }

  async connect(platform: ConnectablePlatform): Promise<void> {
    const { name } = connectablePlatforms[platform];
    const unchecked = `Could not check ${name} API setup`;
    this.#tell(`Checking ${name} API setup...`);
    try {
      await this.#accounts.check(platform);
      const { missingConfig, missingClientSecret, error } = this.#shell.state.streaming.connections[platform];
      refuseUnless(!error, unchecked);
      refuseUnless(!missingConfig, accountWords[platform].cannotConnect);
      refuseUnless(!missingClientSecret, missingSecret(platform));
      const { url, error: refusal } = (await this.#accounts.ask(platform, 'oauth/start', {}))?.body ?? {};
      refuseUnless(isText(url), said(refusal, unchecked));
      if (this.#bridge) await this.#bridge.openPlatformSignIn(url);
      else window.open(url, '_blank', 'noopener');
      this.#tell(`Sign in to ${name} in your browser, then return here`);
      this.#lookLater(platform);
    } catch (problem) {
      this.#tell(sentenceOf(problem, unchecked));
    }
  }

  close(): void {
    for (const look of this.#looks.values()) look.stop();
  }

  /** Not by the window's focus: on air it never seems to lose it. */
  #lookLater(platform: ConnectablePlatform): void {
    const look = async () => {
      const reply = await this.#accounts.ask(platform, 'oauth/status');
      if (!reply) return;
      if (reply.body?.signingIn) return this.#lookLater(platform);
      if (!(await this.#accounts.check(platform)))
        this.#tell(`${connectablePlatforms[platform].name} was not connected`);
    };
    const next = this.#looks.get(platform) ?? new Alarm();
    this.#looks.set(platform, next);
    next.set(LOOK_MS, look);
  }

  #tell(status: string): void {
    this.#shell.run(changeStreaming, { status });
  }
}

export const platformSignIn: EngineMaker<PlatformSignIn> = (shell, { bridge }, engines) =>
  new PlatformSignIn(shell, bridge, engines.get(platformAccounts));
