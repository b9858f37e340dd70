/*
 * Drives the summary screen in a browser against an in-process server, and follows the month's
 * target and decade plans from typing to storage. The tests compare three things: what the field
 * shows, which toasts appeared and what the server holds. Where the order of events matters, the
 * server's switches hold a write, refuse it or drop its reply, so that the page can change while
 * the write is pending.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { DecadePlansReply, SummaryTargetRecord } from "../../../contracts/summary";
import type { InProcessServer } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find, textOf } from "../summary.fixture";

const JULY = "city=severogorsk&month=2026-07";
const PLAN_WRITE = { method: "POST", path: "/api/decade-targets" };
/**
 * Looks the field up at each call, so a repaint between two steps cannot leave a test with an old
 * element.
 */
const planField = (decade: number) => find<HTMLInputElement>(`#summaryTable [data-decade="${decade}"]`);
/**
 * Sums are drawn with spaces between groups of digits, which would spoil a comparison with plain
 * digits.
 */
const shownPlan = (decade: number) => planField(decade).value.replace(/\s/g, "");

/**
 * Read as the owner and past the screen, so that it shows what was stored and not what the page
 * believes.
 */
async function storedPlans(server: InProcessServer) {
  return (await server.api("owner").get<DecadePlansReply>(`/api/decade-targets?${JULY}`)).body.targets;
}

async function mountAsAdmin() {
  const mounted = await mountScreen("summary", "admin");
  // The seeded month greets with a warning about a changed transfer.
  mounted.toasts.length = 0;
  return mounted;
}

/**
 * Enter makes the browser report the change that starts the save, and the focus stays in the
 * field.
 */
async function commit(field: HTMLInputElement, text: string): Promise<void> {
  await userEvent.fill(field, text);
  await userEvent.keyboard("{Enter}");
}

test("an administrator's plan is saved and gets its percentage; a negative one is refused", async () => {
  const { server, toasts } = await mountAsAdmin();
  const before = await storedPlans(server);
  const row = () => planField(2).closest("tr") ?? document.body;
  const takings = Number(textOf('[data-col="sum"]', row()).replace(/\D/g, ""));

  // Twice the takings makes the expected share independent of the seeded sums: 1000 taken against
  // a plan of 2000 is 50%.
  await commit(planField(2), String(takings * 2));
  await expect.poll(() => toasts).toEqual(["План декады сохранён"]);
  await expect.poll(() => textOf('[data-col="sent"]', row())).toContain("50%");

  await commit(planField(2), "-500");
  expect(toasts.at(-1)).toBe("План не может быть отрицательным");
  // The refused sum leaves both the field and the server with the plan saved before it.
  expect(shownPlan(2)).toBe(String(takings * 2));
  expect(await storedPlans(server)).toEqual({ ...before, 2: takings * 2 });
});

test.each(["manager", "observer"])("%s has no field in either view, and is refused by the server", async (login) => {
  const { server } = await mountScreen("summary", login, { city: "severogorsk" });
  expect(textOf('[data-block="target"]')).toContain("факт с начала месяца");
  await userEvent.click(find('[data-presentation="board"]'));
  expect(textOf("#sumbDecades")).toContain("план не задан");
  expect(document.querySelector(".decade-plan-input")).toBeNull();

  // One body serves both addresses: the decade is there for the plan's sake.
  const body = { city: "severogorsk", month: "2026-07", decade: 1, target: 1 };
  const api = server.api(login);
  expect([
    (await api.post(PLAN_WRITE.path, body)).status,
    (await api.send("PUT", "/api/targets", body)).status,
  ]).toEqual([403, 403]);
});

test("the target is read as people write sums: kopecks round, nonsense is refused, an empty field clears", async () => {
  const { server, toasts } = await mountAsAdmin();
  const stored = async () => (await server.api("owner").get<SummaryTargetRecord>(`/api/targets?${JULY}`)).body.target;
  const field = find<HTMLInputElement>("#summaryTargetInput");

  await commit(field, "150 000,50");
  // 150 000,50 rounds up to 150 001, which is also the sum that the refused text below must leave
  // in place.
  await expect.poll(() => textOf('[data-block="target"]')).toContain("цель 150 001 ₽");
  await commit(field, "1.2.3");
  expect([toasts, await stored()]).toEqual([["Введи сумму цифрами"], 150_001]);
  await commit(field, "");
  await expect.poll(() => textOf(".target-pct")).toBe("цель не задана");
  expect(await stored()).toBe(0);
});

// A refused write stores nothing, so the field ends empty. A dropped reply hides a write that was
// applied, so the field ends on 700000, which only a new read can tell.
test.each([
  ["is refused", (server: InProcessServer) => server.switches.refuse(PLAN_WRITE, 400), ""],
  ["loses its reply", (server: InProcessServer) => server.switches.dropReply(PLAN_WRITE), "700000"],
])("a plan that %s is reported, and the field ends on what the server holds", async (_, fail, expected) => {
  const { server, toasts, screen } = await mountAsAdmin();
  fail(server);
  await commit(planField(3), "700000");
  await expect.poll(() => toasts).toEqual(["Не удалось сохранить план декады"]);
  // The field is compared only after the write has been settled, because until then it shows the
  // typed sum whatever the server holds.
  await expect.poll(() => screen()?.isEditing?.()).toBe(false);
  expect([shownPlan(3), String((await storedPlans(server))[3] ?? "")]).toEqual([expected, expected]);
});

test("a failure is reported also after another month took over, and leaves that month alone", async () => {
  const { server, toasts, reload } = await mountAsAdmin();
  // The write is held so that the month can be changed while it is under way; waiting for the hit
  // makes sure that it had left the page before.
  const held = server.switches.hold(PLAN_WRITE);
  server.switches.dropReply(PLAN_WRITE);
  await commit(planField(3), "700001");
  await held.hit;
  await userEvent.click(find('[data-month="2026-06"]'));
  await expect.poll(() => document.querySelector('[data-block="target"]:not([hidden])')).not.toBeNull();
  await reload();
  // June's plan is noted before the July write fails, so that the last line can show that the
  // failure did not touch it.
  const june = shownPlan(3);
  held.off();
  await expect.poll(() => toasts).toEqual(["Не удалось сохранить план декады"]);
  expect(june).not.toBe("700001");
  expect(shownPlan(3)).toBe(june);
});

// Covers two kinds of unsaved sums at once: the first and third plans are held on their way, and
// the second is typed but not committed.
test("a reload takes back neither a plan on its way nor what is being typed", async () => {
  const { server, reload, toasts } = await mountAsAdmin();
  const held = server.switches.hold(PLAN_WRITE);
  await commit(planField(1), "111000");
  await commit(planField(3), "333000");
  const typedIn = planField(2);
  await userEvent.fill(typedIn, "22");
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await reload();
  expect([1, 2, 3].map(shownPlan)).toEqual(["111000", "22", "333000"]);

  held.off();
  await expect.poll(() => toasts.length).toBe(2);
  // Saving the other two must neither overwrite the unfinished "22" nor take the focus from its
  // field.
  expect([[1, 2, 3].map(shownPlan), document.activeElement]).toEqual([["111000", "22", "333000"], typedIn]);
  expect(await storedPlans(server)).toMatchObject({ 1: 111_000, 3: 333_000 });
});

test("a colleague's plan that came since is not replaced unseen", async () => {
  const { server } = await mountAsAdmin();
  // The order makes the conflict: the click lets the page remember the plan it shows, then the
  // owner stores another, and only then is 390000 sent with the remembered plan as its base.
  const answer = async (target: number, press: () => unknown) => {
    await userEvent.click(planField(2));
    await server.api("owner").post(PLAN_WRITE.path, { city: "severogorsk", month: "2026-07", decade: 2, target });
    await commit(planField(2), "390000");
    const question = `: «${target}». Записать вместо этого «390000»?`;
    // Joins digits parted by a space, so that a sum drawn as 411 111 matches the plain number in
    // the question.
    await expect.poll(() => textOf("#confirmDialog[open]").replace(/(\d)\s(\d)/g, "$1$2")).toContain(question);
    await press();
  };
  await answer(411_111, () => find("#confirmCancelBtn").click());
  await expect.poll(() => shownPlan(2)).toBe("411111");
  // Whoever closes the question has their own again, and saves it by leaving the field.
  await answer(415_555, () => userEvent.keyboard("{Escape}"));
  await expect.poll(() => [shownPlan(2), document.activeElement]).toEqual(["390000", planField(2)]);
  // Leaving the field reports the change again. This time the colleague's 415555 is the base, so
  // the plan is stored without a question.
  await userEvent.keyboard("{Tab}");
  await expect.poll(async () => (await storedPlans(server))[2]).toBe(390_000);
  await answer(422_222, () => find("#confirmOkBtn").click());
  await expect.poll(async () => (await storedPlans(server))[2]).toBe(390_000);
  await expect.poll(() => shownPlan(2)).toBe("390000");
});
