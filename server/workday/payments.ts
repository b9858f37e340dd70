// A day's money leaves as the transfer to the company and as payouts; each is marked as made and proven by receipts.
import { Hono } from "hono";
import { asText } from "../../lib/parse";
import { fromBase64, toHex } from "../ground/bytes";
import { readMonth, readText } from "../ground/fields";
import { type Body, type Call, Refusal, type Routes, readBody, type Scope } from "../ground/http";
import { writeOnce } from "../ground/idempotency";
import { demand, managedCity, seesCity } from "../ground/rights";
import type { City } from "../ground/world";
import { daysBetween, recordChange, requestedDay } from "./days";
import { financeOf } from "./finance";
import { type Day, nextId, type Payment, type StoredFile } from "./records";

type Kind = keyof Day["payments"];

const MAX_RECEIPTS = 10;

const KINDS = {
  shipment: { figure: "transfer", title: "отправка" },
  regional: { figure: "regionalShare", title: "выплата регионалу" },
  director: { figure: "regionalDirectorShare", title: "выплата региональному директору" },
} as const;

/** A file is what its first bytes say: it is served from our own origin, so its sender's word is not enough. */
const SIGNATURES = [
  [/^89504e47/, "image/png"],
  [/^ffd8ff/, "image/jpeg"],
  [/^52494646.{8}57454250/, "image/webp"],
  [/^25504446/, "application/pdf"],
] as const;

function amountDue(day: Day, kind: Kind): number {
  return financeOf(day)[KINDS[kind].figure];
}

function payoutKind({ kind }: Body): Kind {
  return kind === "director" ? "director" : "regional";
}

function accessTo(call: Call, kind: Kind) {
  const { can_approve, access_role, read_only_admin } = call.var.account.rights;
  const canDelete = !read_only_admin && can_approve === true;
  const canAttach = canDelete || (!read_only_admin && (kind === "shipment" || access_role === "regional"));
  return { canMark: canAttach, canAttach, canDelete };
}

function collection({ receipts }: Payment) {
  const items = receipts.map(({ id, name, type }) => ({
    id,
    name,
    isImage: type.startsWith("image/"),
    missing: false,
  }));
  return { items, primary: items[0], count: items.length, missing: 0 };
}

function byDate<Value>(days: readonly Day[], valueOfDay: (day: Day) => Value | false): Record<string, Value> {
  return Object.fromEntries(
    days.flatMap((day) => {
      const value = valueOfDay(day);
      return value === false ? [] : [[day.date, value]];
    }),
  );
}

function readMonthOfPayments(call: Call, kind: Kind) {
  const city = managedCity(call, call.req.query("city"));
  const month = readMonth(call.req.query("month"));
  const days = daysBetween(city, `${month}-01`, `${month}-31`);
  const marks = byDate(days, ({ payments }) => payments[kind].markedAmount !== undefined);
  const receipts = byDate(days, ({ payments }) => payments[kind].receipts.length > 0 && collection(payments[kind]));
  const outdated = byDate(days, (day) => {
    const previous = day.payments[kind].markedAmount;
    const current = amountDue(day, kind);
    return previous !== undefined && previous !== current && { previous, current };
  });
  return { city, days, outdated, reply: { ok: true, city: city.code, month, marks, receipts } };
}

function mark(call: Call, body: Body, kind: Kind, made: boolean): Response {
  const day = requestedDay(call, body);
  demand(accessTo(call, kind).canMark);
  day.payments[kind].markedAmount = made ? amountDue(day, kind) : undefined;
  recordChange(call.var, day, "payment.mark", `${KINDS[kind].title} — отметка ${made ? "поставлена" : "снята"}`);
  return call.json({ ok: true });
}

function regionalManagerId(call: Call, city: City): number | undefined {
  const regionals = call.var.world.accounts.filter(({ rights }) => rights.access_role === "regional");
  return city.shares.regional ? regionals.find((account) => seesCity(account, city))?.id : undefined;
}

function readFile(day: Day, body: Body): StoredFile {
  const content = fromBase64(asText(body.dataBase64));
  const [, type] = SIGNATURES.find(([start]) => content && start.test(toHex(content.subarray(0, 12)))) ?? [];
  if (!content || !type) throw new Refusal(422, "Чек — это PNG, JPG, WebP или PDF");
  return { id: nextId(day), name: readText(body.name, "Имя файла", 255), type, content };
}

function receiptRoutes(kindOf: (fields: Body) => Kind): Routes {
  return new Hono<Scope>()
    .get("/", (call) => {
      const query = call.req.query();
      const payment = requestedDay(call).payments[kindOf(query)];
      if (query.fileId === undefined) return call.json({ ok: true, ...collection(payment) });
      const file = payment.receipts.find(({ id }) => id === query.fileId);
      if (!file) throw new Refusal(404, "Файл не найден");
      return call.body(file.content, 200, { "Content-Type": file.type, "X-Content-Type-Options": "nosniff" });
    })
    .post("/", async (call) => {
      const body = await readBody(call);
      const [day, kind] = [requestedDay(call, body), kindOf(body)];
      demand(accessTo(call, kind).canAttach);
      return writeOnce(call, body, () => {
        if (day.payments[kind].receipts.length >= MAX_RECEIPTS) {
          throw new Refusal(422, `Можно прикрепить не больше ${MAX_RECEIPTS} чеков`);
        }
        day.payments[kind].receipts.push(readFile(day, body));
        recordChange(call.var, day, "payment.receipt", `${KINDS[kind].title} — прикреплён чек`);
        return { ok: true, ...collection(day.payments[kind]) };
      });
    })
    .delete("/", async (call) => {
      const fields = { ...call.req.query(), ...(await readBody(call)) };
      const [day, kind] = [requestedDay(call, fields), kindOf(fields)];
      demand(accessTo(call, kind).canDelete);
      const payment = day.payments[kind];
      if (payment.receipts.some(({ id }) => id === fields.fileId)) {
        payment.receipts = payment.receipts.filter(({ id }) => id !== fields.fileId);
        recordChange(call.var, day, "payment.receipt", `${KINDS[kind].title} — удалён чек`);
      }
      return call.json({ ok: true, ...collection(payment) });
    });
}

export const paymentRoutes = new Hono<Scope>()
  .get("/shipment-marks", (call) => {
    const { reply, outdated } = readMonthOfPayments(call, "shipment");
    const reviews = Object.entries(outdated).map(([date, { previous, current }]) => [
      date,
      { reason: "transfer_changed", previousTransfer: previous, currentTransfer: current },
    ]);
    return call.json({ ...reply, reviews: Object.fromEntries(reviews), reviewsState: "confirmed" });
  })
  .post("/shipment-marks", async (call) => {
    const body = await readBody(call);
    return mark(call, body, "shipment", body.sent === true);
  })
  .get("/regional-salary-marks", (call) => {
    const { city, days, reply, outdated } = readMonthOfPayments(call, "regional");
    // The client prefers these to the day's live figure, so an open day must not be among them.
    const amounts = byDate(days, (day) => day.closedWith !== undefined && amountDue(day, "regional"));
    const regionalUserId = regionalManagerId(call, city);
    return call.json({ ...reply, amounts, invalidated: outdated, regionalUserId, ...accessTo(call, "regional") });
  })
  .post("/regional-salary-marks", async (call) => {
    const body = await readBody(call);
    return mark(call, body, payoutKind(body), body.paid === true);
  })
  .route(
    "/shipment-receipt",
    receiptRoutes(() => "shipment"),
  )
  .route("/regional-salary-receipt", receiptRoutes(payoutKind));
