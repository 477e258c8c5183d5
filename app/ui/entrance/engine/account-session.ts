import { Endings } from '../../../shared/endings.ts';
import { askService, type ServiceReply, said } from '../../shell/engine/ask-service.ts';
import type { KeyValueStore } from '../../shell/engine/storage.ts';
import { type Account, isAccount, readCachedAccounts, withAccount } from '../../shell/model/account.ts';
import { Signal } from '../../shell/signal.ts';
import {
  type AccountForm,
  type AccountMode,
  formProblem,
  type GateState,
  initialGate,
  nobody,
  signedInAccount,
} from '../model/account-gate.ts';

const ACCOUNTS = 'corvellan-halvane-product-accounts';
/** Who was signed in here last. */
export const SESSION = 'corvellan-halvane-product-session';
/** Signed out here, but the service has not heard of it: its cookie would still open the account. */
const SIGN_OUT_OWED = 'corvellan-sign-out-owed-v1';

const UNCHECKED = 'Account status could not be checked.';

const WATCH_MS = 30_000;
const RETRY_MS = 3_000;

export const SESSION_GONE = 'This device was signed out or its session expired. Sign in again to continue.';

export type AccountWorld = {
  readonly fetch: typeof fetch;
  readonly storage: KeyValueStore;
  readonly address: { read(): URL; replace(url: string): void };
  /** Calls again and again until the returned function is called. */
  readonly every: (ms: number, run: () => void) => () => void;
  /** An audience may be looking at an output, a stream or the lights, or listening: it needs the workspace behind them. */
  readonly isInUse: () => Promise<boolean>;
  readonly forgetPairings: () => void;
};

/** Who is signed in on this computer, and all that leads there. */
export class AccountSession {
  private readonly world: AccountWorld;
  private readonly gate = new Signal<GateState>(initialGate);
  /** Grows when a person acts: answers to earlier questions no longer count. */
  private turn = 0;
  private unanswered = false;
  private watching = false;
  private signingOut: Promise<boolean> | undefined;

  constructor(world: AccountWorld) {
    this.world = world;
    const email = world.storage.get(SESSION);
    const accounts = world.storage.get(ACCOUNTS);
    this.gate.change({
      // Signing out leaves an empty list; a computer that nobody has used yet has none.
      mode: accounts === undefined ? 'create' : 'signin',
      accounts: readCachedAccounts(accounts),
      sessionEmail: typeof email === 'string' ? email : '',
    });
  }

  get state(): GateState {
    return this.gate.get();
  }

  readonly subscribe = this.gate.subscribe;

  start(): () => void {
    const mode = this.world.address.read().searchParams.get('auth');
    if (mode === 'signin' || mode === 'create') this.change({ mode, formOpen: true });
    if (!this.openSetupLink()) {
      void this.refreshAccountStatus(this.state.sessionEmail);
    }
    const ends = new Endings([
      this.world.every(WATCH_MS, () => void this.checkSession()),
      this.world.every(RETRY_MS, () => {
        if (this.unanswered && !this.state.busy) void this.refreshAccountStatus('');
      }),
    ]);
    return () => {
      this.turn += 1;
      ends.end();
    };
  }

  /** Takes up the setup link in the address, if there is one. */
  openSetupLink(): boolean {
    const { hash } = this.world.address.read();
    if (this.state.confirmed || !hash.includes('setup=')) return false;
    const link = new URLSearchParams(hash.slice(1));
    const setupToken = link.get('setup') ?? '';
    if (!/^[0-9a-f]{64}$/.test(setupToken)) {
      this.change({ formOpen: true });
      return false;
    }
    this.turn += 1;
    this.unanswered = false;
    this.change({
      ...nobody,
      formOpen: true,
      setupToken,
      form: { ...this.state.form, email: link.get('email') ?? '' },
      mode: 'signin',
      busy: false,
      ...info('Verify your email below and choose your new password.'),
    });
    return true;
  }

  /** Asks who is signed in. Where nobody answers it is asked again, quietly, until somebody does. */
  async refreshAccountStatus(rememberedEmail: string): Promise<void> {
    const { turn } = this;
    const reply = await this.askStatus('/api/accounts');
    if (turn !== this.turn) return;

    const repeated = this.unanswered;
    this.unanswered = reply.status === 0 || reply.status >= 500;
    if (repeated && this.unanswered) return;

    if (!reply.ok || reply.body?.ok !== true) {
      const remembered: Partial<GateState> = rememberedEmail
        ? { form: { ...this.state.form, email: rememberedEmail }, mode: 'signin', needsPassword: true }
        : {};
      const problem = said(reply.body?.error, UNCHECKED);
      this.change({ ...nobody, ...remembered, busy: false, ...trouble(problem) });
    } else if (isAccount(reply.body.account)) {
      this.change({ ...this.signedInAs(reply.body.account), busy: false });
    } else {
      this.change({ busy: false, ...this.knownPerson(), ...(this.state.status === UNCHECKED && info('')) });
    }
  }

  readonly submitAccountForm = async (): Promise<void> => {
    if (this.state.busy) return;
    const problem = formProblem(this.state);
    if (problem) return this.change(trouble(problem));

    this.turn += 1;
    const creating = this.state.mode === 'create' && !this.state.setupToken;
    this.change({ busy: true, ...info(creating ? 'Creating your account...' : 'Checking your account...') });
    const { email, name } = this.state.form;
    await this.submitAccountRequest(email.trim().toLowerCase(), name);
    this.change({ busy: false });
  };

  private async submitAccountRequest(email: string, name: string): Promise<void> {
    const { form, mode, setupToken } = this.state;
    const deviceName = form.deviceName.trim();
    // A sign-out that arrives late would end the session that begins now.
    await this.signOutTold();
    const { ok, status, body } = await this.ask('/api/accounts', {
      action: setupToken ? 'set-password' : mode,
      email,
      name,
      password: form.password,
      ...(setupToken && { token: setupToken }),
      ...(deviceName && { deviceName }),
    });
    if (!ok || body?.ok !== true || !isAccount(body.account)) {
      const otherwise =
        status === 0 ? 'The account service did not answer. Please try again.' : 'Account could not be created.';
      this.change({ needsPassword: body?.requiresPasswordSetup === true, ...trouble(said(body?.error, otherwise)) });
      return;
    }

    this.unanswered = false;
    void this.world.storage.delete(SIGN_OUT_OWED).catch(() => {});
    const address = this.world.address.read();
    if (address.hash.includes('setup=')) this.world.address.replace(address.pathname);
    this.change({
      ...this.signedInAs(body.account),
      needsPassword: false,
      setupToken: '',
      form: { ...form, password: '', confirmation: '' },
      ...info(said(body.message, 'Signed in')),
    });
  }

  /** Asks for the link with which a first or a forgotten password is set. */
  readonly requestPasswordSetup = async (): Promise<void> => {
    this.turn += 1;
    this.change({ busy: true, ...info('') });
    const { ok, body } = await this.ask('/api/customer-auth', {
      action: 'setup-request',
      email: this.state.form.email,
    });
    const answer = said(body?.message, said(body?.error, 'Request unavailable.'));
    this.change({ busy: false, status: body ? answer : 'Setup request failed. Please retry.', trouble: !ok || !body });
  };

  /** Is this computer still signed in? While an audience looks on or listens, the workspace outlives its session. */
  readonly checkSession = async (): Promise<void> => {
    if (!this.state.confirmed || this.watching) return;
    const { turn } = this;
    this.watching = true;
    const { ok, status } = await this.askStatus('/api/customer-auth');
    const inUse = status === 401 && (await this.world.isInUse());
    this.watching = false;
    if (turn !== this.turn) return;

    if (ok && this.state.ended) this.change({ ended: false });
    if (status !== 401) return;
    if (inUse) return this.change({ ended: true });
    this.world.forgetPairings();
    const email = this.state.form.email || this.state.sessionEmail;
    const form = { ...this.state.form, email };
    // A browser would show the overview again, without a word of what happened.
    this.change({ ...nobody, mode: 'signin', formOpen: true, form, ...trouble(SESSION_GONE) });
  };

  /** Signs out here at once; the service is told as soon as it answers. */
  readonly signOut = async (): Promise<void> => {
    this.turn += 1;
    this.world.forgetPairings();
    void this.world.storage.set(SIGN_OUT_OWED, true).catch(() => {});
    this.change({ ...nobody, mode: 'signin', ...info('Signed out') });
    this.unanswered = !(await this.signOutTold());
  };

  /** Changes what is kept of the signed-in account. */
  readonly update = (fields: Partial<Omit<Account, 'id' | 'email'>>): void => {
    const account = signedInAccount(this.state);
    if (account) this.change({ accounts: withAccount(this.state.accounts, { ...account, ...fields }) });
  };

  readonly say = (sentence: string): void => this.change(info(sentence));

  readonly edit = (fields: Partial<AccountForm>): void => this.change({ form: { ...this.state.form, ...fields } });

  readonly choose = (mode: AccountMode): void =>
    this.change({ mode, setupToken: '', needsPassword: mode === 'signin' && this.state.needsPassword });

  /** In a plain browser: from the overview to the form. */
  readonly openForm = (mode: AccountMode): void => {
    this.change({ mode, formOpen: true });
    this.readdress((query) => query.set('auth', mode));
  };

  readonly closeForm = (): void => {
    this.change({ formOpen: false });
    this.readdress((query) => query.delete('auth'));
  };

  private readdress(edit: (query: URLSearchParams) => void): void {
    const url = this.world.address.read();
    edit(url.searchParams);
    this.world.address.replace(url.href);
  }

  /** Whoever has an account here would else be offered another one, and find it empty. */
  private knownPerson(): Partial<GateState> {
    const { sessionEmail, accounts, form, formOpen } = this.state;
    const email = sessionEmail || accounts[0]?.email;
    return email && !formOpen && !form.email ? { mode: 'signin', form: { ...form, email } } : {};
  }

  private signedInAs(account: Account): Partial<GateState> {
    const accounts = withAccount(this.state.accounts, account);
    return { confirmed: true, ended: false, accounts, sessionEmail: account.email };
  }

  /** True when no sign-out is owed to the service, or it has heard of it now. */
  private signOutTold(): Promise<boolean> {
    if (!this.world.storage.get(SIGN_OUT_OWED)) return Promise.resolve(true);
    this.signingOut ??= this.ask('/api/customer-auth', { action: 'logout' }).then(({ ok, status }) => {
      this.signingOut = undefined;
      const told = ok || status === 401;
      if (told) void this.world.storage.delete(SIGN_OUT_OWED).catch(() => {});
      return told;
    });
    return this.signingOut;
  }

  /** What the service says of a session that was ended here doesn't count. */
  private async askStatus(path: string): Promise<ServiceReply> {
    return (await this.signOutTold()) ? this.ask(path) : NO_ANSWER;
  }

  private ask(path: string, post?: object): Promise<ServiceReply> {
    return askService(this.world.fetch, path, post);
  }

  private change(part: Partial<GateState>): void {
    const before = this.state;
    const { accounts, sessionEmail } = { ...before, ...part };
    const { storage } = this.world;
    if (accounts !== before.accounts) void storage.set(ACCOUNTS, accounts).catch(() => {});
    if (sessionEmail !== before.sessionEmail)
      void (sessionEmail ? storage.set(SESSION, sessionEmail) : storage.delete(SESSION)).catch(() => {});
    this.gate.change(part);
  }
}

const NO_ANSWER: ServiceReply = { ok: false, status: 0, body: undefined };
const info = (status: string) => ({ status, trouble: false });
const trouble = (status: string) => ({ status, trouble: true });
