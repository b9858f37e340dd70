/** One of the people who are signed in on this device. */
export interface AccountSwitchItem {
  /** Names the account on this device only. It is no token. */
  key: string;
  fullName: string;
  username: string;
  avatarUrl?: string;
  role: string;
  city: string;
  /** The account of this page. */
  active: boolean;
}

export interface AccountsReply {
  ok: true;
  /** Whether switching is offered at all: one of the accounts is a manager's. */
  enabled: boolean;
  items: AccountSwitchItem[];
}
