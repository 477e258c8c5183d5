import { isRecordOf, isText, readEach } from '../../../shared/check.ts';

/** The signed-in account, as the service returns it. */
export type Account = {
  readonly id: string;
  readonly email: string;
  readonly name: string;
  /** ISO 8601. */
  readonly createdAt: string;
};

export const LOCAL_ADMIN_ID = 'admin-account';

/** The built-in account of the administrator's page. Its e-mail only names the owner of local data. */
export function localAdminAccount(email: string, createdAt: string): Account {
  return { id: LOCAL_ADMIN_ID, email, name: 'Administrator', createdAt };
}

export const isAccount = isRecordOf<Account>({ id: isText, email: isText, name: isText, createdAt: isText });

/** The accounts seen on this computer, as they were stored. */
export function readCachedAccounts(stored: unknown): readonly Account[] {
  return Array.isArray(stored) ? readEach(isAccount, stored) : [];
}

const sameEmail = (a: string, b: string): boolean => a.toLowerCase() === b.toLowerCase();

/** The list with the account last, in place of an older record of the same e-mail. */
export function withAccount(accounts: readonly Account[], account: Account): readonly Account[] {
  return [...accounts.filter(({ email }) => !sameEmail(email, account.email)), account];
}

export function accountOf(accounts: readonly Account[], email: string): Account | undefined {
  return accounts.find((account) => sameEmail(account.email, email));
}
