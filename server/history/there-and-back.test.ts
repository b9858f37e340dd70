// What is taken back, while a colleague has changed something beside it, must leave exactly the colleague's change.
import { expect, test } from "vitest";
import type { AuditFeedReply } from "../../contracts/history";
import type { Reply } from "../../contracts/reply";
import { asRecord, asRecords, asText, isRecord } from "../../lib/parse";
import { type ApiReply, startInProcess, TEST_DATE } from "../in-process";
import { OTHER_DATA } from "./fields";

const [city, month, yesterday] = ["severogorsk", "2026-07", "2026-07-15"];

function openWorld() {
  const server = startInProcess();
  server.switches.usePlainPlan(city);
  const owner = server.api("owner");
  const items = async (path: string, list: string) => asRecords((await owner.get(path)).body[list]);
  const shiftOf = async (name: string) => {
    const shifts = await items(`/api/work-day?city=${city}&date=${TEST_DATE}`, "shifts");
    return shifts.find((shift) => shift.employee_name === name);
  };
  const typeInto = async (name: string, fields: object) =>
    owner.post("/api/work-day/shift", {
      city,
      date: TEST_DATE,
      id: (await shiftOf(name))?.id,
      reason: "сверка",
      ...fields,
    });
  const expense = (more: object) =>
    owner.post("/api/expenses", { city, kind: "expense", date: TEST_DATE, category: "Прочее", ...more });
  async function access(login: string, change: object) {
    const known = (await items("/api/admin/staff-credentials", "items")).find((item) => item.login === login) ?? {};
    const { accountKey: targetRef, accessRevision: expectedRevision, role, cities } = known;
    const asked = { action: "save", targetRef, expectedRevision, expectedActorId: server.account("owner").id };
    return owner.post("/api/admin/account-access", { role, cities, ...asked, ...change });
  }
  return { server, owner, items, typeInto, expense, access };
}

type World = ReturnType<typeof openWorld>;
type Deed = (world: World) => Promise<ApiReply<Reply> | undefined>;

const SUMS = [
  `payroll?city=${city}&from=${month}-01&to=${month}-31`,
  `payroll?city=${city}&from=${month}-11&to=${month}-20`,
  `summary?city=${city}&month=${month}`,
  `dir-summary?month=${month}`,
  `dir-payroll?month=${month}`,
  `work-day?city=${city}&date=${TEST_DATE}`,
  `expenses?city=${city}&kind=expense`,
  `inventory?city=${city}`,
  `equipment?city=${city}`,
  `targets?city=${city}&month=${month}`,
  `rates?city=${city}`,
  "employee-bonuses/waiting",
  "admin/staff-credentials",
];
/** What rises with every write, or tells who made it and when. */
const BESIDE_THE_SUMS =
  /[Rr]evision|[Vv]ersion|boundary|Boundary|bservation|cursor|lease|[Oo]perations|offline|[Tt]oken|[Hh]ash|(^|_)(id|at)$|(Id|At)$|^_|events|changes|decided/;

function sumsIn(value: unknown, path: string, into: Map<string, unknown>): void {
  if (!Array.isArray(value) && !isRecord(value)) return void into.set(path, value);
  const isList = Array.isArray(value);
  for (const [key, member] of Object.entries(value)) {
    if (!isList && BESIDE_THE_SUMS.test(key)) continue;
    const { full_name, employee_name, employee, login, city, date, comment } = asRecord(member);
    const name = isList && asText(full_name ?? employee_name ?? employee ?? login ?? city ?? date ?? comment);
    sumsIn(member, `${path} ${name || key}`, into);
  }
}

async function sumsOf({ owner }: World): Promise<Record<string, unknown>> {
  const sums = new Map<string, unknown>();
  for (const path of SUMS) sumsIn((await owner.get(`/api/${path}`)).body, path, sums);
  return Object.fromEntries(sums);
}

const first = async ({ items }: World, path: string, list = "items") =>
  asText((await items(`/api/${path}`, list))[0]?.id);
const book = `expenses?city=${city}&kind=expense`;

/** Each is taken back by the history's undo. */
const UNDONE: Record<string, Deed> = {
  "a shift's person": ({ server, typeInto }) => {
    const card = server.world.cities[0]?.employees.find(({ fullName }) => fullName === "Дарья Соколова");
    return typeInto("Анна Ветрова", { employee_id: card?.id, employee_name: card?.fullName });
  },
  "a shift's takings": ({ typeInto }) => typeInto("Анна Ветрова", { revenue: 9000 }),
  "a shift's level": ({ typeInto }) => typeInto("Анна Ветрова", { level_code: "N" }),
  "a check's sum": async (world) => {
    const check = (await world.items(`/api/checks?city=${city}&date=${TEST_DATE}`, "items"))[0] ?? {};
    const asked = { amount: 9000, expected_amount_minor: Number(check.amount) * 100, reason: "опечатка" };
    return world.owner.send("PATCH", `/api/checks/${check.id}`, asked);
  },
  "the day's plan": ({ owner }) => owner.post("/api/work-day/plan", { day_id: `d1-${TEST_DATE}`, plan: 77_000 }),
  "an expense's sum": async (world) =>
    world.owner.send("PATCH", `/api/expenses/${await first(world, book)}`, { amount: 99_000 }),
  "an expense's date": async (world) =>
    world.owner.send("PATCH", `/api/expenses/${await first(world, book)}`, { date: yesterday }),
  "a refused expense": async (world) =>
    world.owner.post(`/api/expenses/${await first(world, book)}/approval`, { approval: "rejected" }),
  "a deleted expense": async (world) =>
    world.owner.send("DELETE", `/api/expenses/${await first(world, book)}`, { reason: "дубль" }),
  "a stock item": async (world) =>
    world.owner.post("/api/inventory", { city, id: await first(world, `inventory?city=${city}`), qty: 40 }),
  "a piece of equipment": async (world) =>
    world.owner.post("/api/equipment", { city, id: await first(world, `equipment?city=${city}`), note: "царапина" }),
  "the month's plan": ({ owner }) => owner.send("PUT", "/api/targets", { city, month, target: 5 }),
  "a point's place on the map": ({ owner }) =>
    owner.post("/api/point-coords", { city, name: "Вокзальная", lat: 58.1, lon: 56.2 }),
  "a partner's role": ({ access }) => access("director", { role: "regional", cities: [city] }),
  "an administrator's role": ({ access }) => access("admin", { role: "manager" }),
  "a manager's cities": ({ access }) => access("manager", { cities: ["primorsk"] }),
};

const check = ({ server }: World, employee: string) =>
  void server.switches.deliverCheck({ city, employee, amount: 1500 });

/** What a colleague does meanwhile, and whether it may stand in the way. */
const MEANWHILE: Record<string, { isBeside: boolean; deed: Deed }> = {
  "other people's money": {
    isBeside: true,
    async deed({ owner, typeInto, expense }) {
      await expense({ amount: 900, comment: "скотч" });
      await owner.post("/api/rates", { tiers: { Ш: [11, 12, 13] } });
      await owner.send("PATCH", "/api/cities/1", { regional_pct: 0.07, regional_tg: "regional2" });
      return typeInto("Марья Ёлкина", { revenue: 14_400 });
    },
  },
  "a check of who was there": { isBeside: false, deed: async (world) => check(world, "Анна Ветрова") },
  "a check of who is there now": { isBeside: false, deed: async (world) => check(world, "Дарья Соколова") },
};

const aloneAfter = new Map<string, Promise<Record<string, unknown>>>();
function sumsAfter(name: string): Promise<Record<string, unknown>> {
  const known = aloneAfter.get(name) ?? alone();
  aloneAfter.set(name, known);
  return known;

  async function alone() {
    const world = openWorld();
    await MEANWHILE[name]?.deed(world);
    return sumsOf(world);
  }
}

test.each(Object.keys(UNDONE))(
  "%s is undone beside a colleague's change, or is refused and moves nothing",
  async (name) => {
    for (const [meanwhile, { isBeside, deed }] of Object.entries(MEANWHILE)) {
      const world = openWorld();
      const { owner } = world;
      expect([name, (await UNDONE[name]?.(world))?.body.error]).toEqual([name, undefined]);
      const [event] = (await owner.get<AuditFeedReply>("/api/audit?limit=1")).body.events;
      expect(JSON.stringify(event), "whoever takes it back reads what it was").not.toContain(OTHER_DATA.label);
      await deed(world);
      const before = isBeside ? {} : await sumsOf(world);
      const { status } = await owner.post("/api/audit/undo", { auditId: event?.id, reason: "" });
      const isUndone = status === 200;
      if (isBeside) expect([meanwhile, status]).toEqual([meanwhile, 200]);
      expect([meanwhile, await sumsOf(world)]).toEqual([meanwhile, isUndone ? await sumsAfter(meanwhile) : before]);
    }
  },
);

const close = ({ owner }: World) =>
  owner.post("/api/work-day/commit", { city, date: TEST_DATE, status: "closed", plan: 50_000 });
const reopen = ({ owner }: World) => owner.post("/api/work-day/reopen", { city, date: TEST_DATE, reason: "опечатка" });
const rule = (shiftsBonusN: number) => (world: World) =>
  world.owner.post("/api/ops-settings", { shiftsBonusN, shiftsBonusAmount: 500 });
const rates = (body: object) => (world: World) => world.owner.post("/api/rates", body);
const OWNERS = [
  { key: "owner", label: "Лерант", pct: 0.6 },
  { key: "zorvik", label: "Зорвика", pct: 0.4 },
];
const shares = (partners: object[]) => (world: World) => world.owner.send("PUT", "/api/dir-config", { partners });
const payIn = ({ owner }: World) =>
  owner.post("/api/dir-settlement", { mode: "add", month, partner: "zorvik", paid: 1000, comment: "" });

/** What has been agreed before, the way there, a change meanwhile, and the way back. */
test.each<[string, Deed[], Deed, Deed, Deed]>([
  ["a day that is opened after the bonuses' rule has changed", [rule(1), close], reopen, rule(30), close],
  [
    "the network's rates, which were a city's own for a while",
    [rates({ city, trainee: 12 })],
    rates({ trainee: 12 }),
    rates({ city, tiers: { Ш: [11, 12, 13] } }),
    rates({ trainee: 10 }),
  ],
  ["an owner who leaves the split", [payIn], shares([{ ...OWNERS[0], pct: 1 }]), payIn, shares(OWNERS)],
])("%s: back again, only the change in between is left", async (_name, agreed, there, meanwhile, back) => {
  const after = async (deeds: Deed[]) => {
    const world = openWorld();
    for (const deed of [...agreed, ...deeds]) expect((await deed(world))?.body.error).toBeUndefined();
    return sumsOf(world);
  };
  expect(await after([there, meanwhile, back])).toEqual(await after([meanwhile]));
});
