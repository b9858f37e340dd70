// Messages to the messenger bots that have not become checks by themselves.
import type { CheckDeliveryItem } from "../../contracts/check-delivery";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { readReason, readRevision } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { raiseCursor } from "../ground/live-cursor";
import { notify, settleNotice } from "../ground/notifications";
import { cityRecords, recordById } from "../ground/records";
import { isManagement, namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { type Author, type City, cardOfPerson, timestamp } from "../ground/world";
import { recordCheck } from "./checks";
import { dayOf, momentOfEvent, peekDay, runningDay } from "./days";
import { deliveryFailed, deliveryKey } from "./notices";
import type { Day, Delivery } from "./records";
import { seedDeliveries } from "./seed/incidents";

const UNKNOWN_SENDER = "Отправитель не найден среди сотрудников города.";

/**
 * The array itself is the store: `addFailedDelivery` pushes into it, and the routes change its
 * records in place.
 */
export const deliveriesOf = cityRecords("workday.deliveries", seedDeliveries);

/** What the attention board lists. */
export function unresolvedDeliveries(city: City): Delivery[] {
  // A recorded message has the status "synced", not "resolved", so it stays in this list;
  // `deliveryState` leaves it out by its `checkId`.
  return deliveriesOf(city).filter(({ status }) => status !== "resolved");
}

/** "deferred": what waits is tried again by itself. "attention": somebody has to decide on a message. */
export function deliveryState(cities: readonly City[]): "ok" | "deferred" | "attention" {
  // One message outside "pending" and "retry" outweighs the others: two pending and one of another
  // status give "attention". With no message waiting, the answer is "ok".
  const waiting = cities.flatMap(deliveriesOf).filter(({ checkId, status }) => !checkId && status !== "resolved");
  if (!waiting.length) return "ok";
  return waiting.every(({ status }) => ["pending", "retry"].includes(status)) ? "deferred" : "attention";
}

function deliveryById(call: Call) {
  return recordById(call, deliveriesOf, "Событие не найдено");
}

/**
 * Both ways out of the inbox, recording and resolving, change the delivery inside a callback given
 * to this trail.
 */
const deliveryTrail = auditTrail<{ city: City; delivery: Delivery }>({
  entity: "check_delivery",
  right: isManagement,
  // Amounts are kept in whole units and told in minor ones: 1500 becomes 150000.
  describe: ({ city, delivery: { id, amount, employee, status, note, checkId, businessDate } }) => ({
    id,
    city,
    fields: { amountMinor: amount * 100, employeeName: employee, status, note, check_id: checkId },
    target: { route: "today", businessDate, employeeName: employee },
  }),
});

/** Why the message cannot become a check of this day; empty when it can. */
function obstacle(delivery: Delivery, day: Day): string {
  // The order decides which reason is shown when several hold, and the message's own state comes
  // before the sender and the day. The day is the caller's choice: a message blocked because its
  // own day is closed can still be recorded into the running day.
  if (delivery.checkId) return "Чек уже записан в CRM.";
  if (delivery.status === "resolved") return "Событие уже закрыто.";
  if (!cardOfPerson(day.city, delivery.employeeId)) return UNKNOWN_SENDER;
  return day.closedWith ? "Рабочий день уже закрыт." : "";
}

function deliveryItem(city: City, delivery: Delivery): CheckDeliveryItem {
  // The day is only peeked at, so listing old messages does not make the server keep their days.
  return { ...delivery, retryBlockedReason: obstacle(delivery, peekDay(city, delivery.businessDate)) };
}

/** Once the message is a check, every request is the repeat of the one that recorded it. */
function demandUnchanged(delivery: Delivery, body: Body): void {
  // Recording raises the revision. A client that sent revision 3 and lost the answer repeats it
  // when the delivery is already at 4; without the test of `checkId` it would get a conflict
  // instead of the result.
  if (delivery.checkId || readRevision(body.revision) === delivery.revision) return;
  throw new Refusal(409, "Событие изменилось. Обновите состояние.");
}

/**
 * Shared by the retry, which gives the message's own day and no reason, and by record-today, which
 * gives the running day and a reason. The obstacle is looked for again here, before anything
 * changes, because what an earlier read said may no longer hold.
 */
function recordDelivery(author: Author, delivery: Delivery, day: Day, reason = ""): void {
  const refusal = obstacle(delivery, day);
  if (refusal) throw new Refusal(409, refusal);
  const sender = { employeeId: delivery.employeeId, fullName: delivery.employee };
  deliveryTrail.changed(author, { city: day.city, delivery }, { action: "check_delivery.record", reason }, () => {
    const madeAt = momentOfEvent(day, delivery.eventAt);
    // The check is made before any field of the delivery changes: if `recordCheck` throws, the
    // message still has no `checkId` and can be tried again.
    delivery.checkId = recordCheck(author, day, sender, delivery.amount, delivery.source, madeAt).id;
    // May differ from `businessDate`, which goes on naming the message's own day.
    delivery.recordedDate = day.date;
    delivery.status = "synced";
    delivery.attempts += 1;
    delivery.lastAttemptAt = timestamp(author.world.now());
    delivery.nextAttemptAt = "";
    delivery.lastError = "";
    delivery.note = reason;
    // Makes the revision that other clients hold out of date; `demandUnchanged` compares against
    // it.
    delivery.revision += 1;
  });
  // Settled last, so that a recording that throws leaves the notice standing. The key must be the
  // one that `deliveryFailed` gave the notice.
  settleNotice(author.world, deliveryKey(day.city, delivery));
}

/** A messenger's event that did not become a check. */
export function addFailedDelivery(author: Author, city: City, delivery: Omit<Delivery, "id">): Delivery {
  // One more than the highest id of this city: 3 and 7 give 8, and an empty list gives 1. Another
  // city may have the same id.
  const added = { ...delivery, id: Math.max(0, ...deliveriesOf(city).map(({ id }) => id)) + 1 };
  deliveriesOf(city).push(added);
  raiseCursor(author.world, city);
  // The notice takes its key and entity from the new id, so it is built from `added` and not from
  // the argument.
  notify(author, deliveryFailed(city, added));
  return added;
}

export const deliveryInboxRoutes = [
  read("GET /api/check-delivery-inbox", {
    who: isManagement,
    // Without an id the call asks for the city's list and `record` stays undefined; with one it
    // asks for a single message.
    find: (call): { city: City; record?: Delivery } =>
      call.input.id === undefined ? namedCity(call) : deliveryById(call),
    reply({ account }, { city, record: delivery }) {
      if (!delivery) {
        return { ok: true, items: unresolvedDeliveries(city).map((each) => deliveryItem(city, each)) };
      }
      const item = deliveryItem(city, delivery);
      const { retryBlockedReason, revision } = item;
      // A read-only admin gets `canRetry: false` even when `retryBlockedReason` is empty, so the
      // two are not simply opposites.
      const canRetry = !retryBlockedReason && !account.rights.read_only_admin;
      return { ok: true, item, canRetry, retryBlockedReason, revision };
    },
  }),
  read("GET /api/check-delivery-inbox/today-preview", {
    who: isManagement,
    find: deliveryById,
    reply({ world, account }, { city, record: delivery }) {
      // The obstacle is judged against the running day, not the message's own. The client sends
      // `targetBusinessDate` back to record-today, which compares it with the day running by then.
      const day = runningDay(world, city);
      const blockedReason = account.rights.read_only_admin ? "Только просмотр." : obstacle(delivery, day);
      const preview = {
        eventId: delivery.id,
        city: city.code,
        canCommit: !blockedReason,
        blockedReason,
        employeeId: delivery.employeeId,
        employee: delivery.employee,
        amountMinor: delivery.amount * 100,
        targetBusinessDate: day.date,
        sourceBusinessDate: delivery.businessDate,
        sourceEventAt: delivery.eventAt,
        revision: delivery.revision,
      };
      return { ok: true, preview };
    },
  }),
  // There is no queue behind this server: a retry is processed on the spot.
  write("POST /api/check-delivery-inbox/retry", {
    who: isManagement,
    find: deliveryById,
    guard: ({ input }, { record }) => demandUnchanged(record, input),
    apply(call, { city, record: delivery }) {
      // A repeat succeeds without a second check, so the money is counted once.
      if (delivery.checkId) return { ok: true, alreadyProcessed: true };
      // `dayOf` and not `peekDay`: the check has to land in a day that is kept.
      recordDelivery(call, delivery, dayOf(city, delivery.businessDate));
      return { ok: true };
    },
  }),
  write("POST /api/check-delivery-inbox/record-today", {
    who: isManagement,
    find: deliveryById,
    guard: ({ input }, { record }) => demandUnchanged(record, input),
    apply(call, { city, record: delivery }) {
      // Taken before the recording, which fills `checkId`; read later, it would be true for the
      // first request too.
      const alreadyRecorded = delivery.checkId !== "";
      if (!alreadyRecorded) {
        const day = runningDay(call.world, city);
        // The business day may turn between the preview and this command. The message is then
        // refused, not put silently into a day that the manager did not see.
        if (call.input.targetBusinessDate !== day.date)
          throw new Refusal(409, "Рабочая дата сменилась. Обновите состояние.");
        recordDelivery(call, delivery, day, readReason(call.input.reason, 1));
      }
      // Read after the recording, so a first request and its repeat give the same proof. A repeat
      // on a later day still names the date on which the check was recorded.
      const { checkId, recordedDate: businessDate, employeeId, amount } = delivery;
      const durableProof = { checkId, city: city.code, employeeId, amountMinor: amount * 100, businessDate };
      return { ok: true, committed: true, alreadyRecorded, checkId, businessDate, durableProof };
    },
  }),
  write("POST /api/check-delivery-inbox/resolve", {
    who: isManagement,
    find: deliveryById,
    apply(call, { city, record: delivery }) {
      // A repeat succeeds and keeps the first note and revision.
      if (delivery.status === "resolved") return { ok: true };
      // A colleague was faster: whoever calls it "not ours" has to know that it is in the money.
      if (delivery.checkId) throw new Refusal(409, "Чек уже записан в CRM.");
      const reason = readReason(call.input.note, 1);
      deliveryTrail.changed(call, { city, delivery }, { action: "check_delivery.resolve", reason }, () => {
        delivery.note = reason;
        delivery.status = "resolved";
        // A retry that still holds the earlier revision is now refused as changed; one with the
        // new revision meets the "resolved" obstacle.
        delivery.revision += 1;
      });
      settleNotice(call.world, deliveryKey(city, delivery));
      return { ok: true };
    },
  }),
];
