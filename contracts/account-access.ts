/** The roles of the people who work in the managers' shell, and "photographer" for the cabinet. */
export type AccountRole = "owner" | "admin" | "regional" | "manager" | "recruiter" | "observer" | "photographer";

/** An element of `items` in the reply of GET `/api/admin/staff-credentials`. */
export interface AccountAccess {
  /** "a:" and the account's id, or "emp:" and the employee's. */
  accountKey: string;
  full_name: string;
  login: string;
  role: AccountRole;
  /** Only those that the caller has too; `otherCities` counts the rest. */
  cities: string[];
  otherCities: number;
  /** The role itself opens every city. */
  allCities: boolean;
  /** The caller may not change this account. */
  protected: boolean;
  accessRevision: number;
  /** Cities that the person leads, and those whose regional share they get. */
  leads?: string[];
  earnsIn?: string[];
  /** Nobody can sign in with it. */
  isClosed?: boolean;
}

/** The body of POST `/api/admin/account-access`. Cities that the caller does not have stay as they are. */
export interface AccessChange {
  action: "save";
  targetRef: string;
  role: AccountRole;
  cities: string[];
  expectedRevision: number;
  /** Who opened the form: another person may have signed in on this device since. */
  expectedActorId: string;
  clientKey: string;
}

/** A city that somebody has until the end of a day, in that city's zone. */
export interface AccessDelegation {
  id: string;
  /** Whose it is, as among the reply's `people`. */
  targetRef: string;
  fullName: string;
  login: string;
  city: string;
  cityTitle: string;
  expiresOn: string;
  /** Empty when the city's team gave it. */
  givenBy: string;
  /** False for who may not take it back. Where it is left out, the server judges the attempt. */
  canRevoke?: boolean;
}

/** GET `/api/access-delegations`. `cities` and `people` are what the caller may give and to whom. */
export interface AccessDelegationsReply {
  ok: true;
  items: AccessDelegation[];
  cities: { code: string; title: string }[];
  /** `cities`: those that the person has for good. */
  people: { targetRef: string; fullName: string; cities: string[] }[];
}
