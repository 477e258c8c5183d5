import type { Context } from 'hono';
import { connection, HttpRefusal, isOperator } from '../requests.ts';
import { hashToken, isToken, newToken } from '../tokens.ts';
import type { Connection, Platform, PlatformApp, SignIn } from './platform.ts';

const VALID_MS = 10 * 60_000;

type Begun = SignIn & { readonly stateHash: string; readonly until: number; isSpent: boolean };

/**
 * The sign-ins at one platform that are under way, one for an account. They end in another browser, which has no
 * session of ours: the `state` that it brings back names the account, once.
 */
export class SignIns {
  readonly #name: string;
  readonly #platform: Platform;
  readonly #app: PlatformApp;
  readonly #now: () => number;
  readonly #byAccount = new Map<string, Begun>();

  constructor(name: string, platform: Platform, app: PlatformApp, now: () => number) {
    this.#name = name;
    this.#platform = platform;
    this.#app = app;
    this.#now = now;
  }

  isUnderWay(account: string): boolean {
    return (this.#byAccount.get(account)?.until ?? 0) > this.#now();
  }

  /** Gives the address of the platform's page. */
  begin(c: Context, account: string, callbackPath: string): string {
    // The way back leads to localhost. From anybody else, a link could only trick the operator out of the channel.
    if (!isOperator(c)) throw new HttpRefusal(403, `Connect ${this.#name} on the computer that runs Corvellan.`);
    if (!this.#app.clientId || !this.#app.clientSecret) {
      throw new HttpRefusal(409, `${this.#name} API credentials need to be added`);
    }
    const state = newToken();
    const { ownAddress } = connection(c);
    const signIn = { redirectUri: ownAddress.replace('127.0.0.1', 'localhost') + callbackPath, verifier: newToken() };
    this.#byAccount.set(account, {
      ...signIn,
      stateHash: hashToken(state),
      until: this.#now() + VALID_MS,
      isSpent: false,
    });
    const query = {
      ...this.#platform.wishes(this.#app, signIn),
      response_type: 'code',
      redirect_uri: signIn.redirectUri,
      state,
    };
    return `${this.#app.signInAddress}?${new URLSearchParams(query)}`;
  }

  async finish(state: string, code: string, keep: (account: string, connection: Connection) => void): Promise<void> {
    const [account = '', begun] = [...this.#byAccount].find(([, { stateHash }]) => isToken(state, stateHash)) ?? [];
    if (!begun || begun.isSpent || !this.isUnderWay(account)) {
      throw new HttpRefusal(400, 'This sign-in is no longer valid. Connect again in Corvellan.');
    }
    begun.isSpent = true;
    try {
      if (!code) throw new HttpRefusal(400, `${this.#name} was not connected: access was not allowed.`);
      keep(account, await this.#platform.connect(this.#app, code, begun));
    } finally {
      if (this.#byAccount.get(account) === begun) this.#byAccount.delete(account);
    }
  }
}
