// For tests of what waits on a device: a server that takes every command of the catalogue, in any city of its sender.
// The real steps round a command run: its sender, the city, repeats and the receipt. What it would change does not.
import { operationDomain, routesOf } from "../../lib/domain/offline-catalogue";
import { asText } from "../../lib/parse";
import type { Domain } from "../domains";
import type { Call } from "../ground/call";
import { leaseOf } from "../ground/offline/leases";
import { cityByCode, isSignedIn as who } from "../ground/rights";
import { read, write } from "../ground/route";

type Address = `/${string}`;

/** Without a lease from here these commands do not leave. */
const FIXED_SOURCES: Readonly<Record<string, Address>> = {
  chat: "/api/team-chat/rooms",
  "inventory.audit_photo_upload": "/api/inventory-audit/files",
  "inventory.audit_photo_delete": "/api/inventory-audit/files",
  "document.delete": "/api/documents/browse",
  "document.set_city": "/api/documents/browse",
};
const ASKED_BESIDE: readonly Address[] = ["/api/galleries/active", "/api/my/galleries"];

/** The read that a command of this operation may stand on. */
export function sourceOf(operation: string): Address {
  const area = operationDomain(operation) ?? "";
  const fixed = FIXED_SOURCES[operation] ?? FIXED_SOURCES[area];
  const [route] = routesOf(operation);
  return fixed ?? `/${(route?.pattern ?? "").split("/*")[0]?.slice(1)}/leased`;
}

const cityOf = ({ world, input }: Call) => ({ city: cityByCode(world, input.expectedCity ?? input.city) });

export function createCatalogueDomain(operations: readonly string[]) {
  /** The operations that have arrived, in their order. */
  const arrived: string[] = [];
  const addresses = new Set(operations.flatMap(routesOf).map(({ method, pattern }) => `${method} ${pattern}`));
  const writes = [...addresses].map((address) => {
    const names = operations.filter((name) => routesOf(name).some((to) => `${to.method} ${to.pattern}` === address));
    let place = 0;
    return write(address.replaceAll("*", () => `:part${++place}`) as `POST /${string}`, {
      who,
      find: cityOf,
      offline: { name: names, entityKey: () => /./, baseline: null, conflictCode: "CHANGED" },
      apply({ body }) {
        arrived.push(asText(body.offlineOperation));
        return { ok: true, id: 1 };
      },
    });
  });
  const sources = new Set([...operations.map(sourceOf), ...ASKED_BESIDE]);
  const reads = [...sources].map((address) =>
    read(`GET ${address}`, {
      who,
      find: ({ world, input }) => ({ city: input.city ? cityByCode(world, input.city) : null }),
      reply: (call, { city }) => ({ ok: true, offlineOperations: leaseOf(call, city ?? "all") }),
    }),
  );
  const parameters = ({ path }: { path: string }) => path.split(":").length;
  const extra: Domain = { routes: [...reads, ...writes].sort((a, b) => parameters(a) - parameters(b)) };
  return { extra, arrived };
}
