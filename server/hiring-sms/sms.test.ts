/*
 * Runs the SMS rules through the API of an in-process server, with the clock set by hand. Each
 * test starts a server of its own, and all but the one on rights do so through `desk`, whose
 * helpers save settings, book interviews and move time. Time has to be moved before a message can
 * change state, so most checks follow a call of `later` or `goTo`. What the replies leave out,
 * such as a message's text or the balance to be set, is reached in the server's records.
 */
import { expect, test } from "vitest";
import type { InterviewsReply } from "../../contracts/hiring";
import type { HiringSmsSettings } from "../../contracts/hiring-sms";
import { addDaysIso, cityWallClockToMs } from "../../lib/domain/dates";
import { auditLog } from "../ground/audit";
import { cityByCode } from "../ground/rights";
import { startInProcess, TEST_DATE } from "../in-process";
import { messagesOf, providerOf } from "./records";

const PATH = "/api/hiring/v2/sms-settings";
const city = "severogorsk";
/**
 * The kind given here has no effect: the route queues the message as a test.
 */
const TEST = { cityCode: city, phone: "8 900 123-45-67", kind: "confirmation", candidateName: "Тест", message: "Тест" };

function desk() {
  const server = startInProcess();
  const api = server.api("owner");
  const settings = async () => (await api.get<HiringSmsSettings>(PATH)).body;
  async function save(change: object) {
    // The present config is sent back with the change laid over it. There is no baseline, so the
    // save goes through without a comparison.
    const { config, cities } = await settings();
    return api.post<HiringSmsSettings>(PATH, { ...config, city: cities[0], ...change });
  }
  function goTo(moment: number) {
    server.switches.setClock(moment);
    return settings();
  }
  // Ten seconds is longer than both of the provider's delays, so a message already queued ends up
  // delivered, failed or cancelled.
  const later = (ms = 10_000) => goTo(server.world.now() + ms);
  async function book(scheduledDate: string, time: string, smsConsentConfirmed = true) {
    // The last digit follows the consent, so the willing and the unwilling candidate of one test
    // have different phones.
    const phone = `+7 900 111-22-3${Number(smsConsentConfirmed)}`;
    const candidate = { name: "Зоя", phone, sourceCode: "avito", smsConsentConfirmed };
    const { id } = (await api.post<{ id: string }>("/api/interviews", { city, scheduledDate, time, ...candidate }))
      .body;
    const sms = async () =>
      (await api.get<InterviewsReply>(`/api/interviews?city=${city}`)).body.interviews.find((each) => each.id === id)
        ?.sms;
    return { id, sms };
  }
  async function switchOn() {
    // The save that follows changes neither the name nor the token, so the sender tested here is
    // still the present one when the switch goes on.
    await api.post("/api/hiring/v2/sms-test", TEST);
    await later();
    await save({ enabled: true });
  }
  return { server, api, settings, save, goTo, later, book, switchOn };
}

test("automation needs a delivered test of this very sender, and the token is never told", async () => {
  const { server, api, save, later } = desk();
  // The switch alone is not enough: no test has been delivered yet.
  expect((await save({ enabled: true })).body.config.active).toBe(false);
  await api.post("/api/hiring/v2/sms-test", { ...TEST, clientKey: "test-1" });
  expect((await api.post("/api/hiring/v2/sms-test", { ...TEST, clientKey: "test-1" })).body.duplicate).toBe(true);
  const { config, items } = await later();
  // One segment was charged once, 1250 − 4, although the request was made twice.
  expect(config).toMatchObject({ active: true, lastBalance: 1246 });
  expect(items.filter(({ kind }) => kind === "test")).toMatchObject([
    { state: "delivered", phone: "+7 ••• •••-45-67" },
  ]);

  // The token raises the count from 1 to 2, while the provider remembers answering and testing the
  // sender with 1.
  const { body } = await save({ token: "very-secret" });
  expect(body.config).toMatchObject({ tokenConfigured: true, apiReady: false, active: false });
  expect(JSON.stringify([body, auditLog(server.world)])).not.toContain("very-secret");
});

// A meeting after 09:00 is reminded of at 09:00. An earlier one goes by the city's 120 minutes:
// 08:30 less two hours is 06:30.
test.each([
  ["15:00", "08:59", "09:00"],
  ["08:30", "06:29", "06:30"],
])("a meeting at %s is confirmed once, and reminded of not at %s but at %s", async (time, early, due) => {
  const { server, book, goTo, later, switchOn } = desk();
  await switchOn();
  const tomorrow = addDaysIso(TEST_DATE, 1);
  const at = (clock: string) => cityWallClockToMs(tomorrow, clock, cityByCode(server.world, city).timezone);
  const [willing, unwilling] = [await book(tomorrow, time), await book(tomorrow, time, false)];
  await later();
  await goTo(at(early));
  expect(await willing.sms()).toEqual({ hasValidPhone: true, confirmation: { state: "delivered" } });
  await goTo(at(due));
  // The reminder is queued only once its hour has come, so it needs these further seconds to be
  // delivered.
  await later();
  expect(await unwilling.sms()).toEqual({ hasValidPhone: true });
  expect(messagesOf(server.world).filter(({ interviewId }) => interviewId === willing.id)).toMatchObject([
    { kind: "confirmation", state: "delivered" },
    { kind: "reminder", state: "delivered", text: `Зоя, собеседование в ${time}. Тел. +7 900 555-00-01` },
  ]);
});

test("a message by hand waits once, is cancelled with its consent, and fails on an empty account", async () => {
  const { server, api, book, later } = desk();
  const { id, sms } = await book(addDaysIso(TEST_DATE, 1), "12:00");
  // The automation is never switched on in this test: a message by hand does without it.
  const ask = async () => (await api.post("/api/hiring/v2/sms-attempt", { attemptId: `attempt-${id}` })).body.queued;
  const consent = (smsConsentConfirmed: boolean) => api.send("PATCH", `/api/interviews/${id}`, { smsConsentConfirmed });
  // The clock stands still between the two requests, so the first message is still waiting and the
  // second is turned down.
  expect([await ask(), await ask()]).toEqual([true, false]);
  await consent(false);
  await later();
  expect((await sms())?.manual?.state).toBe("cancelled");

  // The cancelled message no longer waits, so a new one may be asked for.
  await consent(true);
  // This is one rouble short of a single segment. The balance is looked at on sending, so the
  // request itself still succeeds.
  providerOf(server.world).balance = 3;
  expect(await ask()).toBe(true);
  expect((await later()).items[0]).toMatchObject({ state: "failed", error: "На счёте МТС не хватает денег" });
});

test.each(["manager", "recruiter", "observer"])("%s changes neither SMS nor sources", async (login) => {
  const api = startInProcess().api(login);
  // This body lacks the texts that a save requires, so a 403 also shows that rights are checked
  // before the fields.
  const answers = await Promise.all([
    api.post(PATH, { city: { code: city } }),
    api.post("/api/hiring/v2/sms-test", TEST),
    api.post("/api/hiring/sources", { city, code: "custom-1", title: "Школа" }),
  ]);
  expect(answers.map(({ status }) => status)).toEqual([403, 403, 403]);
});

test("nobody is invited to a city that was archived", async () => {
  const { server, book, later, switchOn } = desk();
  await switchOn();
  const { sms } = await book(addDaysIso(TEST_DATE, 1), "12:00");
  // The city is archived before the clock moves. A message that had been queued and then cancelled
  // would still show on the card, so the bare reply proves that none was made.
  cityByCode(server.world, city).isArchived = true;
  await later();
  expect(await sms()).toEqual({ hasValidPhone: true });
});
