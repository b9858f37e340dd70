// The ground of the finance proposals that wait on a device, and what their forms list.
import { expensesContext } from "../approvals/offline";
import { maySeeApprovals } from "../approvals/queue";
import { closuresContext } from "../closure/offline";
import { readsDirectorBoard } from "../director/rights";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { demand, isManagement, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import type { City } from "../ground/world";
import { payrollContext } from "../payroll/offline";

/**
 * The kind and the city are matched together: payroll needs a city, expenses go with or without
 * one, and the director's context exists only without one. Other pairs, such as payroll for
 * "personal", fall through to the 404.
 */
function contextOf(call: Call, city: City | null) {
  const { account, input } = call;
  if (input.kind === "payroll" && city) return payrollContext(city);
  if (input.kind === "expenses") {
    // The route admits management as a whole, so this narrower right is demanded before the
    // context is built.
    demand(maySeeApprovals(account));
    return expensesContext(call, city);
  }
  if (input.kind === "director" && !city) {
    demand(readsDirectorBoard(account));
    return closuresContext(call.world);
  }
  throw new Refusal(404, "Сервер не знает такого запроса");
}

export const routes = [
  read("GET /api/finance/offline-context", {
    who: isManagement,
    // "personal" stands for no city and must be caught before namedCity looks for one.
    find: (call): { city: City | null } => (call.input.city === "personal" ? { city: null } : namedCity(call)),
    reply(call, { city }) {
      const { current, display } = contextOf(call, city);
      // Kind and code come from the context, not the request. With "payroll" and "aksai" the key
      // is finance:payroll:aksai.
      const { kind, city: code } = current;
      return {
        ok: true,
        current,
        entityKey: `finance:${kind}:${code}`,
        offlineOperations: leaseOf(call, city ?? "personal"),
        offlineDisplay: { kind, city: code, ...display },
      };
    },
  }),
];
