/** The signed-in account, as the service returns it. */
export type Account = {
  readonly id: string;
  readonly email: string;
  readonly name: string;
  /** ISO 8601. */
  readonly createdAt: string;
};

export const LOCAL_ADMIN_ID = 'admin-account';
