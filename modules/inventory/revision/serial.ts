import type { InventoryRevisionLine } from "../../../contracts/inventory";

const SERIAL = /^(.*) · S\/N (.+)$/su;

/** Older snapshots carry the serial in the name. */
export function namesOf({ name, serial }: InventoryRevisionLine): { name: string; serial: string } {
  const [, bare, inName] = (!serial && SERIAL.exec(name)) || [];
  return bare !== undefined && inName ? { name: bare, serial: inName } : { name, serial };
}
