// Something is done, a colleague changes something else, and the first is taken back: then every sum must be what the
// colleague's change alone would leave.
//
//   const office = openOffice();
//   await there(office);
//   await meanwhile(office);
//   await back(office);
//   expect(await sumsOf(office)).toEqual(await sumsAfter(meanwhile));
import type { Reply } from "../../contracts/reply";
import { asRecord, asText, isRecord } from "../../lib/parse";
import { type ApiClient, type ApiReply, startInProcess, TEST_DATE } from "../in-process";

export const CITY = "severogorsk";
export const MONTH = "2026-07";
export const YESTERDAY = "2026-07-15";

/** Each test opens a dozen offices, which takes a busy machine a while. */
export const LONG = { timeout: 120_000 };

/** All that a change of the running month may move. */
const READS = [
  ...[CITY, "primorsk"].map((city) => `payroll?city=${city}&from=${MONTH}-01&to=${MONTH}-31`),
  `payroll?city=${CITY}&from=${MONTH}-11&to=${MONTH}-20`,
  `summary?city=${CITY}&month=${MONTH}`,
  `dir-summary?month=${MONTH}`,
  `dir-payroll?month=${MONTH}`,
  `work-day?city=${CITY}&date=${TEST_DATE}`,
  `expenses?city=${CITY}&kind=expense`,
  `inventory?city=${CITY}`,
  `equipment?city=${CITY}`,
  `targets?city=${CITY}&month=${MONTH}`,
  `rates?city=${CITY}`,
  "employee-bonuses/waiting",
  "admin/staff-credentials",
];
/** For `more`: what a change may move in the months before, which take long to count. */
export const EARLIER_MONTHS = [
  "dir-summary?month=2026-06",
  "dir-payroll?month=2026-06",
  ...["2026-05", "2026-06"].map((month) => `dir/month-closure?month=${month}&preview=1`),
];
/** What rises with every write, or tells who made it and when. A duel that was called off stays in the day's list. */
const BESIDE_THE_SUMS =
  /[Rr]evision|[Vv]ersion|boundary|Boundary|bservation|cursor|lease|[Oo]perations|offline|[Tt]oken|[Hh]ash|(^|_)(id|at)$|(Id|At)$|^_|events|changes|decided|[Cc]ommit|cityDuels/;

/** Its `get`, `post` and `send` throw at a refusal; `owner` answers it. */
export function openOffice() {
  const server = startInProcess();
  server.switches.usePlainPlan(CITY);
  const owner = server.api("owner");

  async function demand<Body>(reply: Promise<ApiReply<Body>>): Promise<Body> {
    const { status, body } = await reply;
    if (status !== 200) throw new Error(`${status}: ${JSON.stringify(body)}`);
    return body;
  }
  return {
    server,
    owner,
    get: <Body = Reply>(path: string) => demand(owner.get<Body>(path)),
    post: (path: string, body: object = {}, api: ApiClient = owner) => demand(api.post(path, { city: CITY, ...body })),
    send: (method: string, path: string, body: object) => demand(owner.send(method, path, body)),
  };
}

export type Office = ReturnType<typeof openOffice>;
export type Deed = (office: Office) => unknown;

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

export async function sumsOf({ get }: Office, more: readonly string[] = []): Promise<Record<string, unknown>> {
  const sums = new Map<string, unknown>();
  for (const path of [...READS, ...more]) sumsIn(await get(`/api/${path}`), path, sums);
  return Object.fromEntries(sums);
}

const alone = new Map<Deed, Promise<Record<string, unknown>>>();

/** In an office where nothing else was done. */
export function sumsAfter(deed: Deed, more?: readonly string[]): Promise<Record<string, unknown>> {
  async function act() {
    const office = openOffice();
    await deed(office);
    return sumsOf(office, more);
  }
  const sums = alone.get(deed) ?? act();
  alone.set(deed, sums);
  return sums;
}
