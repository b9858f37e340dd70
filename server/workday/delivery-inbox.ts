// Messages to the messenger bots that have not become checks by themselves.
import { Hono } from "hono";
import type { CheckDeliveryItem } from "../../contracts/check-delivery";
import { asNumber } from "../../lib/parse";
import { readReason, readRevision } from "../ground/fields";
import { type Body, type Call, Refusal, readBody, type Scope } from "../ground/http";
import { raiseCursor } from "../ground/live-cursor";
import { managedCity } from "../ground/rights";
import { type City, timestamp } from "../ground/world";
import { recordCheck } from "./checks";
import { dayOf, runningDay } from "./days";
import type { Day } from "./records";

export interface Delivery extends Omit<CheckDeliveryItem, "revision" | "retryBlockedReason"> {
  revision: number;
  /** Empty when the sender was not recognised. */
  employeeId: string;
  /** The business date that its check went to. */
  recordedDate: string;
  /** Why a person recorded or closed it by hand. */
  note: string;
}

const UNKNOWN_SENDER = "Отправитель не найден среди сотрудников города.";

function requestedDelivery(call: Call, id: unknown): { city: City; delivery: Delivery } {
  for (const city of call.var.world.cities) {
    const delivery = city.deliveries.find((known) => known.id === asNumber(id));
    if (delivery) return { city: managedCity(call, city.code), delivery };
  }
  throw new Refusal(404, "Событие не найдено");
}

/** Why the message cannot become a check of this day; empty when it can. */
function obstacle(delivery: Delivery, day: Day): string {
  if (delivery.checkId) return "Чек уже записан в CRM.";
  if (delivery.status === "resolved") return "Событие уже закрыто.";
  if (!delivery.employeeId) return UNKNOWN_SENDER;
  return day.closedWith ? "Рабочий день уже закрыт." : "";
}

function deliveryItem(city: City, delivery: Delivery): CheckDeliveryItem {
  return { ...delivery, retryBlockedReason: obstacle(delivery, dayOf(city, delivery.businessDate)) };
}

function demandRevision(delivery: Delivery, body: Body): void {
  if (readRevision(body.revision) !== delivery.revision)
    throw new Refusal(409, "Событие изменилось. Обновите состояние.");
}

function record(call: Call, delivery: Delivery, day: Day): void {
  const refusal = obstacle(delivery, day);
  if (refusal) throw new Refusal(409, refusal);
  const sender = { employeeId: delivery.employeeId, fullName: delivery.employee };
  delivery.checkId = recordCheck(call.var, day, sender, delivery.amount, delivery.source).id;
  delivery.recordedDate = day.date;
  delivery.status = "synced";
  delivery.attempts += 1;
  delivery.lastAttemptAt = timestamp(call.var.world.now());
  delivery.nextAttemptAt = "";
  delivery.lastError = "";
  delivery.revision += 1;
}

export const deliveryInboxRoutes = new Hono<Scope>()
  .basePath("/check-delivery-inbox")
  .get("/", (call) => {
    const id = call.req.query("id");
    if (id === undefined) {
      const city = managedCity(call, call.req.query("city"));
      const unresolved = city.deliveries.filter(({ status }) => status !== "resolved");
      return call.json({ ok: true, items: unresolved.map((delivery) => deliveryItem(city, delivery)) });
    }
    const { city, delivery } = requestedDelivery(call, id);
    const item = deliveryItem(city, delivery);
    const { retryBlockedReason, revision } = item;
    const canRetry = !retryBlockedReason && !call.var.account.rights.read_only_admin;
    return call.json({ ok: true, item, canRetry, retryBlockedReason, revision });
  })
  .get("/today-preview", (call) => {
    const { city, delivery } = requestedDelivery(call, call.req.query("id"));
    const day = runningDay(call.var.world, city);
    const blockedReason = call.var.account.rights.read_only_admin ? "Только просмотр." : obstacle(delivery, day);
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
    return call.json({ ok: true, preview });
  })
  // There is no queue behind this server: a retry is processed on the spot.
  .post("/retry", async (call) => {
    const body = await readBody(call);
    const { city, delivery } = requestedDelivery(call, body.id);
    if (delivery.checkId) return call.json({ ok: true, alreadyProcessed: true });
    demandRevision(delivery, body);
    record(call, delivery, dayOf(city, delivery.businessDate));
    return call.json({ ok: true });
  })
  .post("/record-today", async (call) => {
    const body = await readBody(call);
    const { city, delivery } = requestedDelivery(call, body.id);
    const alreadyRecorded = delivery.checkId !== "";
    if (!alreadyRecorded) {
      demandRevision(delivery, body);
      const day = runningDay(call.var.world, city);
      if (body.targetBusinessDate !== day.date) throw new Refusal(409, "Рабочая дата сменилась. Обновите состояние.");
      const note = readReason(body.reason, 1);
      record(call, delivery, day);
      delivery.note = note;
    }
    const { checkId, recordedDate: businessDate, employeeId, amount } = delivery;
    const durableProof = { checkId, city: city.code, employeeId, amountMinor: amount * 100, businessDate };
    return call.json({ ok: true, committed: true, alreadyRecorded, checkId, businessDate, durableProof });
  })
  .post("/resolve", async (call) => {
    const body = await readBody(call);
    const { city, delivery } = requestedDelivery(call, body.id);
    if (delivery.status === "resolved") return call.json({ ok: true });
    delivery.note = readReason(body.note, 1);
    delivery.status = "resolved";
    delivery.revision += 1;
    raiseCursor(call.var.world, city);
    return call.json({ ok: true });
  });
