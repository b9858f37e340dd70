import { newClientKey } from "./net/client-key";
import { readStored, writeStored } from "./storage";

/** Names the saved reads' database, their channel between tabs and their keys in local storage. */
export const SAVED_READS = "tarkel-scoped-reads-v1";
export const REVOKE_KEY = `${SAVED_READS}:revoke`;

/** Whatever was saved under another stamp is never shown, even if it could not be wiped. */
export function revokeStamp(): string {
  return readStored(REVOKE_KEY) ?? "";
}

export function renewRevokeStamp(): void {
  writeStored(REVOKE_KEY, newClientKey());
}
