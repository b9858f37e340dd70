import { parse as parseCookies } from "hono/utils/cookie";
import type { AppVersionRecord } from "../../contracts/app-updates";
import { DEFAULT_CITY } from "../../lib/settings";
import { findAccount } from "../account/credentials";
import { type CrmServer, createServer, type ServerOptions } from "../create-server";
import { systemAuthor } from "../ground/due-work";
import { newToken, openSession, revokeSessions, SESSION_COOKIE, sessionUnder } from "../ground/sessions";
import { type Account, type Rights, timestamp, type World } from "../ground/world";
import { isForPeople, OTHER_DATA, rowLabel } from "../history/fields";
import { createFaults } from "./faults";

// Not imported outright: a broken workday must fail only the tests that deliver a check.
const workday = await Promise.all([
  import("../workday/checks"),
  import("../workday/days"),
  import("../workday/delivery-inbox"),
]).catch(() => undefined);

/** Where tests stand unless they say otherwise: a Thursday, 18:42 in the default city, with the day in full swing. */
export const TEST_NOW = Date.parse("2026-07-16T18:42:00+03:00");
export const TEST_DATE = "2026-07-16";

export type Moment = number | string | Date;

export interface TestServerOptions extends Partial<Omit<ServerOptions, "now">> {
  /** Where the server's clock starts. It keeps running. */
  now?: Moment;
}

interface DeliveredCheck {
  /** The employee's full name or id. */
  employee: string;
  amount: number;
  city?: string;
  source?: string;
  /** When the sale was, if it is older than its check. */
  madeAt?: number;
}

export type TestServer = ReturnType<typeof createTestServer>;
export type Switches = TestServer["switches"];

/** A field that the audit trail does not describe is saved without history, and no colleague's screen hears of it. */
function watchRecord(this: World, record: unknown, unlogged: readonly string[]): () => void {
  const owners: unknown[] = [this, ...this.cities];
  const isElsewhere = (key: string, value: unknown) =>
    unlogged.includes(key) || owners.includes(value) || value instanceof Map || ArrayBuffer.isView(value);
  const textOf = () => JSON.stringify(record, (key, value) => (isElsewhere(key, value) ? undefined : value));
  const before = textOf();
  return () => {
    if (textOf() !== before)
      throw new Error(`A change that its audit trail does not describe: ${before} → ${textOf()}`);
  };
}

function watchFields(fields: readonly string[]): void {
  const wordless = fields.filter((field) => isForPeople(field) && rowLabel(field) === OTHER_DATA.label);
  if (wordless.length) throw new Error(`No word in lib/domain/audit/fields.ts for ${wordless.join(", ")}`);
}

/** The server with a settable clock, faults in front of it and switches that reach into its world. */
export function createTestServer({ now = TEST_NOW, demoPassword = "demo", ...options }: TestServerOptions = {}) {
  let clockOffset = 0;
  function setClock(moment: Moment): void {
    clockOffset = new Date(moment).getTime() - Date.now();
  }
  setClock(now);

  const server = createServer({ ...options, demoPassword, now: () => Date.now() + clockOffset });
  const { world } = server;
  Object.assign(world, { watchRecord, watchFields });
  const faults = createFaults();

  function account(login: string): Account {
    const found = findAccount(world, login);
    if (!found) throw new Error(`test server: no account "${login}"`);
    return found;
  }

  function senderNamed(employee: string, code = DEFAULT_CITY.code as string) {
    const city = world.cities.find((known) => known.code === code);
    const card = city?.employees.find(({ id, fullName }) => employee === id || employee === fullName);
    if (!city || !card) throw new Error(`test server: no employee "${employee}" in ${code}`);
    return { city, sender: { employeeId: card.id, fullName: card.fullName } };
  }

  /** A photographer's check arrives from a messenger bot, now. */
  function deliverCheck({ employee, amount, city: code, source = "telegram", madeAt }: DeliveredCheck) {
    if (!workday) throw new Error("test server: the workday did not load");
    const [{ recordCheck }, { runningDay }] = workday;
    const { city, sender } = senderNamed(employee, code);
    const id = world.accounts.find(({ employeeId }) => employeeId === sender.employeeId)?.id ?? 0;
    const author = { world, account: { id, ...sender }, source };
    return recordCheck(author, runningDay(world, city), sender, amount, source, madeAt);
  }

  /** The bot's message has come, but no check was made of it: the city's managers get an alert. */
  function failDelivery({ employee, amount, city: code, source = "telegram" }: DeliveredCheck) {
    if (!workday) throw new Error("test server: the workday did not load");
    const [, { businessDate }, { addFailedDelivery }] = workday;
    const { city, sender } = senderNamed(employee, code);
    const at = timestamp(world.now());
    return addFailedDelivery(systemAuthor(world), city, {
      city: city.code,
      employee: sender.fullName,
      employeeId: sender.employeeId,
      amount,
      status: "paused",
      source,
      eventAt: at,
      businessDate: businessDate(city),
      chatId: "",
      messageId: "",
      attempts: 3,
      lastAttemptAt: at,
      nextAttemptAt: "",
      checkId: "",
      recordedDate: "",
      lastError: "CRM не ответила вовремя",
      note: "",
      revision: 1,
    });
  }

  /** The running day's target as if it had been typed on the workday, where it can then be changed. */
  function usePlainPlan(code: string = DEFAULT_CITY.code): void {
    const city = world.cities.find((known) => known.code === code);
    if (!workday || !city) throw new Error(`test server: no workday in ${code}`);
    workday[1].runningDay(world, city).managedPlanMinor = undefined;
  }

  /** The running pages hear of a newer build, until `off()` withdraws it. Its files are not there. */
  function publishBuild(record: Partial<AppVersionRecord>) {
    return faults.switches.refuse({ path: "/assets/app-version.json" }, 200, record);
  }

  const switches = {
    publishBuild,
    deliverCheck,
    failDelivery,
    usePlainPlan,
    ...faults.switches,
    setClock,
    /** Signs the person out on every device. */
    revokeSessions: (login: string) => revokeSessions(world, account(login)),
    grantCity(login: string, code: string): void {
      account(login).cities = [...new Set([...account(login).cities, code])];
    },
    takeCity(login: string, code: string): void {
      account(login).cities = account(login).cities.filter((own) => own !== code);
    },
    setRights(login: string, rights: Rights): void {
      Object.assign(account(login).rights, rights);
    },
  };

  const fetch: CrmServer["fetch"] = (request, caller) => {
    const token = caller.cookieJar?.token ?? parseCookies(request.headers.get("Cookie") ?? "")[SESSION_COOKIE];
    const login = sessionUnder(world, token ?? "")?.account.login ?? "";
    return faults.pass(request, login, (passed) => server.fetch(passed, caller));
  };

  /** Opens a session without the password and answers its token. */
  function signIn(login: string, userAgent = ""): string {
    return newToken(openSession(world, account(login), userAgent, "127.0.0.1"));
  }

  return { world, fetch, switches, account, signIn };
}
