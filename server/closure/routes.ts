// Closing a month and taking that back. What a closure forbids is said in one place, `demandMoneyUnlocked`.

import { isCanonicallyEqual } from "../../lib/canonical-json";
import { monthLabelRu } from "../../lib/domain/calendar";
import { asText } from "../../lib/parse";
import { closuresOf, ownersOf, reopenedSharesOf } from "../director/records";
import { readsDirectorBoard } from "../director/rights";
import { takeSnapshot } from "../director/settlement";
import { directorWrite } from "../director/writes";
import { auditTrail } from "../ground/audit";
import type { Call, RequestCall } from "../ground/call";
import { readMonth } from "../ground/fields";
import { Refusal } from "../ground/http";
import { demandSameFact } from "../ground/offline/facts";
import { noCity } from "../ground/rights";
import { type Accepted, read } from "../ground/route";
import type { World } from "../ground/world";
import { closureFacts, closuresEntity } from "./offline";
import { fileReport } from "./report";
import { closedMonths, closurePreview, closureStatus } from "./status";

/**
 * The entry is described from the stored closure, so a month without one reads as not closed and
 * with no report.
 */
const trail = auditTrail<{ world: World; month: string }>({
  entity: "month_closure",
  right: readsDirectorBoard,
  describe({ world, month }) {
    const closure = closuresOf(world).get(month);
    const fields = { closed: closure !== undefined, reportId: closure?.reportId ?? null };
    return { id: month, city: null, fields, target: { route: "dir", recordLabel: month } };
  },
});

/**
 * Both writes share the guard and the offline rules and differ in what they apply. The guard looks
 * at the closure of the month named in the input, so a proposal that rests on another state of it
 * is stopped before it is applied.
 */
const closureWrite = (address: `POST /${string}`, name: string, apply: (call: RequestCall) => Accepted) =>
  directorWrite(address, {
    find: ({ world }) => ({ city: null, world }),
    guard: (call, { world }) => demandSameFact(call, closureFacts(world), asText(call.input.month)),
    offline: { ...closuresEntity, name },
    apply,
  });

/** Closing fixes the figures, and leaves what still waits for approval undecided: both as the director saw them. */
function demandKnownMonth(call: Call, month: string, pending: number): void {
  // Both expectations are optional, and one that was not sent is not checked. If the director saw
  // 2 pending expenses and there are 3 by now, the closure is refused even when the preview is the
  // same.
  const { expectedPreview, expectedPending } = call.input;
  const hasMoved = expectedPreview !== undefined && !isCanonicallyEqual(expectedPreview, closurePreview(call, month));
  if (!hasMoved && (expectedPending === undefined || expectedPending === pending)) return;
  throw new Refusal(409, "Итоги месяца тем временем изменились — проверь их и подтверди снова", {
    code: "MONTH_CHANGED",
  });
}

function closeMonth(call: Call) {
  const { world, account, input } = call;
  const month = readMonth(input.month);
  // The order of the checks decides which refusal is told: a month with open days and an earlier
  // open month is first sent to the earlier month. All of them come before anything is written.
  const { closed, monthEnded, laterClosed, earlierOpen, preconditions } = closureStatus(world, month);
  if (closed) throw new Refusal(409, "Месяц уже закрыт");
  if (!monthEnded) throw new Refusal(409, "Месяц ещё идёт — закрытие недоступно");
  if (laterClosed.length)
    throw new Refusal(409, "Закрывай месяцы по возрастанию — сначала откати более поздние закрытия.");
  if (earlierOpen) throw new Refusal(409, `Сначала закрой ${monthLabelRu(earlierOpen)}`);
  if (preconditions.open_days.length) throw new Refusal(409, `Сначала закрой дни (${preconditions.open_days.length})`);
  demandKnownMonth(call, month, preconditions.pending_expenses);
  // The snapshot and the report are made before the closure is recorded, while the month still
  // counts as open. If one of them throws, the month does not become closed.
  const [snapshot, reportId] = [takeSnapshot(world, month), fileReport(call, month)];
  // Shares kept from a reopening win over the present ones. A partner who had 40 when the month
  // was first closed and has 50 now gets 40 again.
  const earlier = reopenedSharesOf(world).get(month);
  const partners = earlier?.partners ?? ownersOf(world).partners;
  trail.changed(call, { world, month }, { action: "month.close" }, () =>
    closuresOf(world).set(month, { closedAt: world.now(), closedBy: account.fullName, partners, snapshot, reportId }),
  );
  return { ok: true, month, report: { ok: true, format: "html", documentId: reportId } } as const;
}

function reopenMonth(call: Call) {
  const { world, input } = call;
  const month = readMonth(input.month);
  const closure = closuresOf(world).get(month);
  if (!closure) throw new Refusal(409, "Месяц не закрыт");
  // Relies on closedMonths being in ascending order. With May and June closed just June may be
  // reopened, so no open month comes to lie before one whose figures are fixed.
  if (closedMonths(world).at(-1) !== month)
    throw new Refusal(409, "Откат доступен только у последнего закрытого месяца");
  trail.changed(call, { world, month }, { action: "month.reopen" }, () => {
    // The shares are put aside before the closure that holds them is deleted. A closure without
    // partners leaves undefined here, and closing again then takes the present ones.
    reopenedSharesOf(world).set(month, { partners: closure.partners });
    closuresOf(world).delete(month);
  });
  return { ok: true, month } as const;
}

export const routes = [
  read("GET /api/dir/month-closure", {
    who: readsDirectorBoard,
    find: noCity,
    reply(call) {
      const month = readMonth(call.input.month);
      // The preview is worked out on request alone; without it the status is answered with an
      // undefined preview.
      const preview = call.input.preview === "1" ? closurePreview(call, month) : undefined;
      return { ...closureStatus(call.world, month), preview };
    },
  }),
  closureWrite("POST /api/dir/month-closure", "director.close", closeMonth),
  closureWrite("POST /api/dir/month-closure/reopen", "director.reopen", reopenMonth),
];
