import { passwordPolicyMessage } from '../../../shared/password-policy.ts';
import { type Account, accountOf } from '../../shell/model/account.ts';

export type AccountMode = 'create' | 'signin';

export type AccountForm = {
  readonly email: string;
  readonly name: string;
  readonly password: string;
  readonly confirmation: string;
  readonly deviceName: string;
};

/** What stands between a person and the workspace. */
export type GateState = {
  readonly mode: AccountMode;
  readonly form: AccountForm;
  /** From a setup link; empty without one. */
  readonly setupToken: string;
  /** The service asked for a first password. */
  readonly needsPassword: boolean;
  readonly busy: boolean;
  readonly status: string;
  /** The status tells of something to put right. */
  readonly trouble: boolean;
  /** In a plain browser the form comes when it is asked for. */
  readonly formOpen: boolean;
  /** The service has said that this computer is signed in. */
  readonly confirmed: boolean;
  /** The session is gone, but work in progress keeps the workspace open. */
  readonly ended: boolean;
  readonly accounts: readonly Account[];
  readonly sessionEmail: string;
};

export const nobody = { confirmed: false, ended: false, accounts: [], sessionEmail: '' } satisfies Partial<GateState>;

export const initialGate: GateState = {
  ...nobody,
  mode: 'create',
  form: { email: '', name: '', password: '', confirmation: '', deviceName: '' },
  setupToken: '',
  needsPassword: false,
  busy: true,
  status: '',
  trouble: false,
  formOpen: false,
};

export function signedInAccount(gate: GateState): Account | undefined {
  return gate.confirmed && !gate.busy ? accountOf(gate.accounts, gate.sessionEmail) : undefined;
}

export function choosesPassword(gate: GateState): boolean {
  return gate.mode === 'create' || gate.setupToken !== '';
}

/** What to put right before the form can be sent; empty when nothing is. */
export function formProblem(gate: GateState): string {
  const { email, password, confirmation } = gate.form;
  if (!email.includes('@')) return 'Enter a valid email address';
  if (!choosesPassword(gate)) return password && password.length <= 128 ? '' : 'Enter your password.';
  const mismatch = 'Passwords do not match. Enter the same password in both fields.';
  return passwordPolicyMessage(password) || (confirmation === password ? '' : mismatch);
}
