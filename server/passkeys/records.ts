import { worldRecords } from "../ground/records";
import type { Account } from "../ground/world";
import type { Credential } from "./verify";

export interface Passkey extends Credential {
  account: Account;
  label: string;
  createdAt: number;
  lastUsedAt?: number;
}

export const passkeysOf = worldRecords((): Passkey[] => []);
