// Something is done, a colleague changes something else, and the first is taken back: then all sums are those of the
// colleague's change alone.
import type { Reply } from "../../contracts/reply";
import type { WorkDayReply } from "../../contracts/workday-api";
import { planOf } from "../day-plan/plans";
import { cityByCode } from "../ground/rights";
import { type ApiClient, type ApiReply, startInProcess, TEST_DATE } from "../in-process";

export const CITY = "severogorsk";
const YESTERDAY = "2026-07-15";

/**
 * Nine reads in all: four for the director's summary and payroll, two closure previews, two city
 * payrolls and one city summary. Each path also becomes the start of its sums' places, so equal
 * field names from two reads stay apart.
 */
const READS = [
  ...["06", "07"].flatMap((month) => [`/api/dir-summary?month=2026-${month}`, `/api/dir-payroll?month=2026-${month}`]),
  ...["2026-05", "2026-06"].map((month) => `/api/dir/month-closure?month=${month}&preview=1`),
  ...[CITY, "primorsk"].map((city) => `/api/payroll?city=${city}&from=2026-07-01&to=2026-07-31`),
  `/api/summary?city=${CITY}&month=2026-07`,
];

/** Numbers that count changes or name records, and no money: what was `paid` is some. */
const COUNTERS = /revision|cursor|version|commit|(^|_)(id|at)$|(Id|At)$/;

/**
 * Each call starts another server, so what one scenario does cannot reach the next.
 */
function openOffice() {
  const server = startInProcess();
  const owner = server.api("owner");
  // Emptied in place, by length, so the very array that `planOf` hands out loses its rows. With
  // nobody planned there is no absent person over whom `demandPlanResolved` would refuse to close
  // the day.
  planOf(cityByCode(server.world, CITY), TEST_DATE).rows.length = 0;

  // Any status but 200 throws. A refused step would otherwise change nothing and could pass for
  // one that was neatly taken back.
  async function demand(reply: Promise<ApiReply<Reply>>): Promise<Reply> {
    const { status, body } = await reply;
    if (status !== 200) throw new Error(`${status}: ${body.error}`);
    return body;
  }
  return {
    server,
    owner,
    // The body is spread after the city, so a step can name another city, and `api` lets it act
    // under another account. `send` adds no city.
    post: (path: string, body: object = {}, api: ApiClient = owner) => demand(api.post(path, { city: CITY, ...body })),
    send: (method: string, path: string, body: object) => demand(owner.send(method, path, body)),
    get: <Body>(path: string) => owner.get<Body>(path).then(({ body }) => body),
  };
}

export type Office = ReturnType<typeof openOffice>;
type Act = (office: Office) => Promise<unknown>;

/** Each is made in an office where the first thing was done, and in one where it never was. */
const COLLEAGUES: Readonly<Record<string, Act>> = {
  "a check arrives": async ({ server }) =>
    server.switches.deliverCheck({ city: CITY, employee: "Анна Ветрова", amount: 1500 }),
  "takings are corrected": async ({ post, get }) => {
    // The shift's id is looked up in this very office, by the employee's name, so the step does
    // not depend on how ids are given out.
    const { shifts } = await get<WorkDayReply>(`/api/work-day?city=${CITY}&date=${TEST_DATE}`);
    const exit = shifts.find(({ employee_name }) => employee_name === "Тимур Садыков");
    return post("/api/work-day/shift", { date: TEST_DATE, id: exit?.id, revenue: 9900, reason: "пересчитали" });
  },
  "an expense comes late": ({ post }) =>
    post("/api/expenses", { kind: "expense", date: YESTERDAY, amount: 700, category: "Прочее", comment: "такси" }),
  "a photographer is paid": ({ post }) =>
    post("/api/payroll/payout", {
      from: "2026-07-11",
      to: "2026-07-20",
      employee_id: "101",
      amount: 5000,
      client_key: "pay",
      note: "",
    }),
  "the owners share anew": ({ send, get }) =>
    get<{ partners: { pct: number }[] }>("/api/dir-config").then(({ partners: [first, second, ...others] }) =>
      send("PUT", "/api/dir-config", {
        partners: [{ ...first, pct: second?.pct }, { ...second, pct: first?.pct }, ...others],
      }),
    ),
  "the city gets other shares": ({ send }) => send("PATCH", "/api/cities/1", { regional_pct: 0.07 }),
};

type Sums = Map<string, number>;

/**
 * Walks a reply down to its numbers and files each under the path that leads to it. An element
 * with a city or a date is named by that and not by its index, so a row added before it does not
 * rename it: a day's `sum` ends in "2026-07-15 sum", whatever its position. Texts, booleans and
 * null are left out, but a zero is filed and so differs from a missing number.
 */
function addSums(sums: Sums, place: string, value: unknown): void {
  if (typeof value === "number") sums.set(place, value);
  if (typeof value !== "object" || value === null) return;
  for (const [name, part] of Object.entries(value))
    if (!COUNTERS.test(name)) addSums(sums, `${place} ${part?.city ?? part?.date ?? name}`, part);
}

async function sumsIn({ get }: Office): Promise<Sums> {
  const sums: Sums = new Map();
  for (const path of READS) addSums(sums, path, await get(path));
  return sums;
}

/**
 * Keyed by the function itself and kept for the whole module, so several calls of `leftBehind`
 * work out each lone change once. The promise is kept, not its result, so a call that comes while
 * it is still running waits for the same one.
 */
const alone = new Map<Act, Promise<Sums>>();

async function sumsOfChangeAlone(change: Act): Promise<Sums> {
  const office = openOffice();
  await change(office);
  return sumsIn(office);
}

/** `there` answers what `back` takes back. Answers each sum that is not as the colleague's change alone would leave it. */
export async function leftBehind<Done>(
  there: (office: Office) => Promise<Done>,
  back: (office: Office, done: Done) => Promise<unknown>,
): Promise<string[]> {
  const differences: string[] = [];
  for (const [name, change] of Object.entries(COLLEAGUES)) {
    // The entry exists from here on; the empty map in the next line only satisfies the type.
    if (!alone.has(change)) alone.set(change, sumsOfChangeAlone(change));
    const expected: Sums = (await alone.get(change)) ?? new Map();
    const office = openOffice();
    const done = await there(office);
    // The colleague has to act between the two steps: `back` must then undo its own part without
    // restoring an older state over the change.
    await change(office);
    await back(office, done);
    const found = await sumsIn(office);
    // Places from both sides are compared, so a sum that vanished or newly appeared counts as well
    // and is printed with undefined on one side. An empty answer means that nothing was left
    // behind.
    for (const place of new Set([...expected.keys(), ...found.keys()]))
      if (found.get(place) !== expected.get(place))
        differences.push(`${name}: ${place}: ${expected.get(place)} → ${found.get(place)}`);
  }
  return differences;
}
