// A closed city's inventory can be looked at, and things can still go into repair; nothing else moves.
import type { InventoryAccessReply } from "../../contracts/inventory";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { isApprover, isManagement, namedCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { type City, timestamp } from "../ground/world";
import { inventoryOf } from "./records";

/**
 * To be called before anything is changed: it returns quietly for an open city and throws for a
 * closed one. The code lets a client tell this refusal from other 409s.
 */
export function demandOpen(city: City): void {
  if (!inventoryOf(city).isClosed) return;
  throw new Refusal(409, "Инвентаризация города закрыта. Сейчас можно только отдать технику в ремонт", {
    code: "INVENTORY_CLOSED",
  });
}

/**
 * A city that has never been switched has no `toggled`, and both fields are then empty strings.
 */
function stateOf(city: City) {
  const { isClosed, toggled } = inventoryOf(city);
  return { open: !isClosed, updated_by: toggled?.by ?? "", updated_at: toggled ? timestamp(toggled.at) : "" };
}

/**
 * The asked city's state stands at the top, and the list repeats it for the cities this account
 * sees. `can_toggle` uses the same right as the POST route below; change them together.
 */
function accessReply({ world, account }: Call, city: City): InventoryAccessReply {
  const cities = visibleCities(world, account).map((each) => ({
    code: each.code,
    title: each.title,
    ...stateOf(each),
  }));
  return { ok: true, city: city.code, ...stateOf(city), cities, can_toggle: isApprover(account) };
}

const trail = auditTrail<City>({
  entity: "inventory_access",
  right: isManagement,
  // Reads the flag anew at each call, so it gives the new state only after the change inside
  // `trail.changed` has run.
  describe: (city) => ({
    id: city.code,
    city,
    fields: { open: !inventoryOf(city).isClosed },
    target: { route: "inventory", recordLabel: city.title },
  }),
});

export const accessRoutes = [
  read("GET /api/inventory-access", {
    who: isManagement,
    find: namedCity,
    reply: (call, { city }) => accessReply(call, city),
  }),
  write("POST /api/inventory-access", {
    who: isApprover,
    find: namedCity,
    apply(call, { city }) {
      const { open } = call.input;
      // Text such as "true" is refused as well as a missing value.
      if (typeof open !== "boolean") throw new Refusal(400, "Укажи, открыть город или закрыть");
      trail.changed(call, city, { action: "inventory.access" }, () => {
        const inventory = inventoryOf(city);
        // The record keeps the opposite of what is sent, so equal values mean that a change is
        // needed. Asking for the state that already holds leaves the name and time of the last
        // switch alone.
        if (inventory.isClosed === open)
          Object.assign(inventory, { isClosed: !open, toggled: { by: call.account.fullName, at: call.world.now() } });
      });
      return accessReply(call, city);
    },
  }),
];
