// Closing a month and taking that back. What a closure forbids is said in one place, `demandMoneyUnlocked`.
import { effectiveShares } from "../cities/shares";
import { closuresOf } from "../director/records";
import { readsDirectorBoard } from "../director/rights";
import { takeSnapshot } from "../director/settlement";
import { directorWrite } from "../director/writes";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { readMonth } from "../ground/fields";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import type { Entity } from "../ground/offline/operation";
import { noCity } from "../ground/rights";
import { read } from "../ground/route";
import type { World } from "../ground/world";
import { fileReport } from "./report";
import { closedMonths, closurePreview, closureStatus } from "./status";

const ENTITY_KEY = "finance:director:personal";

const trail = auditTrail<{ world: World; month: string }>({
  entity: "month_closure",
  right: readsDirectorBoard,
  describe({ world, month }) {
    const closure = closuresOf(world).get(month);
    const fields = { closed: closure !== undefined, reportId: closure?.reportId ?? null };
    return { id: month, city: null, fields, target: { route: "dir", recordLabel: month } };
  },
});

/** A proposal that waits on a device stands on which months were closed when it was made. */
function baselineOf(world: World) {
  return { kind: "director", city: "personal", closed: closedMonths(world) };
}

const closures: Entity<{ city: null }> = {
  entityKey: () => ENTITY_KEY,
  baseline: (_found, { world }) => baselineOf(world),
  conflictCode: "FINANCE_CONFLICT",
};

function closeMonth(call: Call) {
  const { world, account, input } = call;
  const month = readMonth(input.month);
  const { closed, monthEnded, laterClosed, preconditions } = closureStatus(world, month);
  if (closed) throw new Refusal(409, "Месяц уже закрыт");
  if (!monthEnded) throw new Refusal(409, "Месяц ещё идёт — закрытие недоступно");
  if (laterClosed.length)
    throw new Refusal(409, "Закрывай месяцы по возрастанию — сначала откати более поздние закрытия.");
  if (preconditions.open_days.length) throw new Refusal(409, `Сначала закрой дни (${preconditions.open_days.length})`);
  const [snapshot, reportId] = [takeSnapshot(world, month), fileReport(call, month)];
  const cityShares = new Map(world.cities.map((city) => [city.id, effectiveShares(city)]));
  trail.changed(call, { world, month }, { action: "month.close" }, () =>
    closuresOf(world).set(month, { closedAt: world.now(), closedBy: account.fullName, cityShares, snapshot, reportId }),
  );
  return { ok: true, month, report: { ok: true, format: "html", documentId: reportId } } as const;
}

function reopenMonth(call: Call) {
  const { world, input } = call;
  const month = readMonth(input.month);
  if (!closuresOf(world).has(month)) throw new Refusal(409, "Месяц не закрыт");
  if (closedMonths(world).at(-1) !== month)
    throw new Refusal(409, "Откат доступен только у последнего закрытого месяца");
  trail.changed(call, { world, month }, { action: "month.reopen" }, () => closuresOf(world).delete(month));
  return { ok: true, month } as const;
}

export const routes = [
  read("GET /api/dir/month-closure", {
    who: readsDirectorBoard,
    find: noCity,
    reply(call) {
      const month = readMonth(call.input.month);
      const preview = call.input.preview === "1" ? closurePreview(call, month) : undefined;
      return { ...closureStatus(call.world, month), preview };
    },
  }),
  directorWrite("POST /api/dir/month-closure", {
    find: noCity,
    offline: { ...closures, name: "director.close" },
    apply: closeMonth,
  }),
  directorWrite("POST /api/dir/month-closure/reopen", {
    find: noCity,
    offline: { ...closures, name: "director.reopen" },
    apply: reopenMonth,
  }),
  read("GET /api/finance/offline-context", {
    who: readsDirectorBoard,
    find: noCity,
    reply(call) {
      const current = baselineOf(call.world);
      const { kind, city, closed } = current;
      if (call.input.kind !== kind || call.input.city !== city)
        throw new Refusal(404, "Сервер не знает такого запроса");
      const offlineDisplay = { kind, city, closures: closed.map((month) => ({ month, closed: true })).reverse() };
      return { ok: true, current, entityKey: ENTITY_KEY, offlineOperations: leaseOf(call, "personal"), offlineDisplay };
    },
  }),
];
