import { removeWhere, worldRecords } from "../ground/records";
import type { Account, World } from "../ground/world";
import type { Credential } from "./verify";

export interface Passkey extends Credential {
  account: Account;
  label: string;
  createdAt: number;
  lastUsedAt?: number;
}

export const passkeysOf = worldRecords("passkeys.passkeys", (): Passkey[] => []);

/** With a new password: a device that was bound before may be somebody else's by now. Answers how many there were. */
export function unbindDevices(world: World, account: Account): number {
  const passkeys = passkeysOf(world);
  const before = passkeys.length;
  removeWhere(passkeys, (passkey) => passkey.account === account);
  return before - passkeys.length;
}
