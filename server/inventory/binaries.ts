// Which files a device may keep. The client takes a copy only of what exactly this describes.
import type { InventoryBinary } from "../../contracts/inventory";
import type { Call } from "../ground/call";
import type { StoredFile } from "../ground/files";
import { leaseOf } from "../ground/offline/leases";
import type { City } from "../ground/world";
import { mayWrite } from "./stock";

type Owner = Pick<InventoryBinary, "kind" | "readPath"> & Record<string, unknown>;

/** Nothing for observers, who keep no files. */
export function binariesOf(
  call: Call,
  city: City,
  files: readonly { file: StoredFile; url: string; owner: Owner }[],
): InventoryBinary[] {
  if (!mayWrite(call.account)) return [];
  const { actor, expiresAt } = leaseOf(call, city);
  return files.map(({ file: { id, name, type, content, sha256 }, url, owner }) => ({
    domain: "inventory",
    fileId: id,
    city: city.code,
    actor,
    expiresAt,
    version: sha256,
    sha256,
    bytes: content.length,
    mime: type,
    name,
    url,
    ...owner,
  }));
}
