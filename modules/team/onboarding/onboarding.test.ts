/*
 * These browser tests drive the onboarding dialog against a test server whose replies can be
 * delayed, held, refused or dropped. Nearly all of them mount the screen as an admin, open one
 * person's checklist by id, and then act on it through the note, the ticks or the template editor.
 * What is checked is the text the user would see, the toasts, and the requests the server has
 * counted. The switches have to be set before the action they are meant to catch, since they work
 * on requests that arrive later.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { sleep } from "../../../lib/async";
import { globals } from "../../../lib/globals";
import { mountScreen } from "../../../tests/support/mount-screen";

/**
 * Only the id matters to these tests, as it ends up in the request path. The name is built from it
 * so that two people never look alike.
 */
const open = (id: string) =>
  globals.openOnboarding({ id, full_name: `Сотрудник ${id}`, status: "active", hired_at: "" });
/**
 * Undefined while the label is not in the page, so a poll goes on waiting where a direct read
 * would throw.
 */
const progress = () => document.getElementById("onbProgressLabel")?.textContent;
const note = () => page.getByRole("textbox", { name: "Заметка" }).first();
const tick = () => page.getByRole("checkbox").first().click();

test("a note and the tick that commits it both survive reopening", async () => {
  const { server } = await mountScreen("team.onboarding", "admin");
  await open("101");
  // The reply comes 100 ms late, so the dialog has to live with an unanswered save for a while.
  server.switches.delayReply({ method: "POST", path: "/api/employees/101/onboarding" }, 100);
  await note().fill("Копия у бухгалтера");
  // Clicking the checkbox takes focus from the note, and that fires the note's change event before
  // the tick itself is handled. One gesture therefore starts two changes.
  await tick();
  await expect.poll(progress).toBe("1 из 5");
  await open("102");
  // Read once, without polling: when `open` resolves, the progress of 102 must already stand in
  // place of that of 101.
  expect(progress()).toBe("0 из 5");
  await open("101");
  await expect.poll(progress).toBe("1 из 5");
  await expect.element(note()).toHaveValue("Копия у бухгалтера");
});

test("a wrong step is taken back while its save is on its way", async () => {
  const { server } = await mountScreen("team.onboarding", "admin");
  await open("101");
  // Only the first save is held; the one that takes the tick back is answered normally.
  const held = server.switches.holdReply({ method: "POST", path: "/api/employees/101/onboarding", times: 1 });
  await tick();
  // The second click must come while the first save is on the server, not before it has left.
  await held.hit;
  // Sooner, it would be a double click.
  await sleep(600);
  await tick();
  held.off();
  // Two writes are expected, the tick and its undoing. It is polled because the second may go out
  // only after the first is answered.
  await expect.poll(() => server.switches.requests({ method: "POST" }).length).toBe(2);
  // Reopening shows what the server has kept, not just what the dialog has drawn.
  await open("101");
  expect(progress()).toBe("0 из 5");
});

test("a late answer about one person does not show under the next, and a refused note is taken back", async () => {
  const { server, toasts } = await mountScreen("team.onboarding", "admin");
  await open("101");
  // With no `times`, the hold lasts until the switches are healed, which happens only after 102 is
  // open. The answer about 101 thus arrives under another person.
  server.switches.holdReply({ method: "POST", path: "/api/employees/101/onboarding" });
  await tick();
  await open("102");
  server.switches.heal();
  const write = { method: "POST", path: "/api/employees/102/onboarding" };
  const refusal = server.switches.refuse(write, 400, { error: "Нельзя" });
  await note().fill("Не сохранится");
  // Leaving the field is what saves a note, so the Tab key stands for the end of typing.
  await userEvent.tab();
  await expect.element(note()).toHaveValue("");
  // Comparing the whole array proves that exactly one toast came, and the progress shows that the
  // tick of 101 did not leak in.
  expect([toasts, progress()]).toEqual([["Нельзя"], "0 из 5"]);
  // The next one is being typed by then.
  refusal.off();
  const slow = server.switches.hold(write);
  // This write is both held and refused: the hold buys time to type "Ещё пишу" before the refusal
  // lands.
  server.switches.refuse({ ...write, times: 1 }, 400, { error: "Нельзя" });
  await note().fill("И это не сохранится");
  await userEvent.tab();
  await slow.hit;
  await note().fill("Ещё пишу");
  const reads = () => server.switches.requests({ method: "GET", path: "/api/employees/102/onboarding" }).length;
  // Taken before the reply is let go, so that only a read caused by the refusal can raise the
  // count.
  const before = reads();
  slow.off();
  await expect.poll(reads).toBeGreaterThan(before);
  // The request being counted does not mean its answer is drawn. Without the pause the check could
  // pass before a redraw had its chance to overwrite the typing.
  await sleep(200);
  await expect.element(note()).toHaveValue("Ещё пишу");
  // It is saved without a question about a colleague, for none has written anything.
  await userEvent.tab();
  await expect.poll(() => server.switches.requests(write).at(-1)?.status).toBe(200);
});

test("the template's steps are everybody's checklist", async () => {
  await mountScreen("team.onboarding", "admin");
  await open("101");
  await tick();
  await page.getByRole("button", { name: "Шаблон для всех городов" }).click();
  await page.getByRole("textbox", { name: "Новый шаг" }).fill(" Выдать бейдж ");
  await userEvent.keyboard("{Enter}");
  // Five steps and the new one make six, and the earlier tick still counts.
  await expect.poll(progress).toBe("1 из 6");
  await page.getByRole("button", { name: "Архивировать" }).first().click();
  // The first step is the ticked one. Archived, it leaves both numbers, so 1 of 6 becomes 0 of 5,
  // while its row stays in the checklist with its mark.
  await expect.poll(progress).toBe("0 из 5");
  expect(document.querySelector(".onb-step.is-done")?.textContent).toContain("архив");
  await page.getByRole("button", { name: "Удалить", exact: true }).first().click();
  document.getElementById("confirmOkBtn")?.click();
  // Deletion goes further than archiving: the ticked row itself disappears.
  await expect.poll(() => document.querySelector(".onb-step.is-done")).toBeNull();
});

test("a step whose reply was lost is added once, and one that was deleted unheard leaves the list", async () => {
  const { server, toasts } = await mountScreen("team.onboarding", "admin");
  await open("101");
  await page.getByRole("button", { name: "Шаблон для всех городов" }).click();
  await page.getByRole("textbox", { name: "Новый шаг" }).fill("Выдать бейдж");
  // The first Enter loses its reply and raises a toast; the text stays in the field, so the second
  // Enter sends the same step again.
  for (const said of [1, 2]) {
    if (said === 1) server.switches.dropReply({ method: "POST", path: "/api/onboarding/template", times: 1 });
    await userEvent.keyboard("{Enter}");
    if (said === 1) await expect.poll(() => toasts.length).toBe(1);
  }
  // Seven here would mean that both presses had created a step.
  await expect.poll(progress).toBe("0 из 6");

  const rows = () => document.querySelectorAll("[data-tpl-id]").length;
  // The server deletes the step but the reply is lost, so the row stays. The second round presses
  // the same row, gets a toast for a step already gone, and the list is read again: 6 rows become
  // 5.
  server.switches.dropReply({ method: "DELETE", times: 1 });
  // One toast is left from the adding above, so the two deletions bring the count to 2 and then 3.
  for (const said of [2, 3]) {
    await page.getByRole("button", { name: "Удалить", exact: true }).first().click();
    document.getElementById("confirmOkBtn")?.click();
    await expect.poll(() => toasts.length).toBe(said);
  }
  await expect.poll(rows).toBe(5);
});

test("a manager gets neither the dialog nor the checklist", async () => {
  const { server } = await mountScreen("team.onboarding", "manager");
  await open("101");
  expect(document.querySelector("#onboardingDialog[open]")).toBeNull();
  // Asked of the server directly, because a dialog that stays shut says nothing about whether the
  // data is refused.
  expect((await server.api("manager").get("/api/employees/101/onboarding")).status).toBe(403);
});
