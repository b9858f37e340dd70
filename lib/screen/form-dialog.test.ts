import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { isReloadAsked } from "../../tests/support/on-page";
import { sleep } from "../async";
import { html } from "../dom/html";
import { PAGE_MARK } from "../living-page";
import { createCommand } from "./command";
import { holdForm } from "./files/making";
import { createFormDialog, type FormDialogOptions } from "./form-dialog";
import { fieldOf } from "./form-fields";
import { heldHost, mountForTest } from "./ground.fixture";
import { mayChangeAddress, showQuestion } from "./kept-dialogs";
import { moneyField } from "./money-field";

const MARKUP = html`<dialog><form novalidate>
  ${moneyField({ name: "amount", label: "Сумма", currency: "KZT" })}<textarea name="comment"></textarea>
  <div class="actions"><button type="button" data-dialog-dismiss>Отмена</button><button type="submit">Выплатить</button></div>
</form></dialog>`;

function setUp(options: Partial<FormDialogOptions<string, object>> = {}) {
  const line = heldHost();
  const root = mountForTest(MARKUP.markup);
  const [element, form] = [root.querySelector("dialog"), root.querySelector("form")];
  if (!element || !form) throw new Error("The dialog is not mounted");
  const pay = createCommand(line.host, { failure: "Не записано" });
  const done = vi.fn();
  const dialog = createFormDialog<string, object>(line.host, element, {
    read: (fields, person) => ({ person, amount: fields.money("amount", { zero: "Укажи сумму" }) }),
    send: (body) => pay.send({ path: "/api/payouts", body }),
    success: "Записано",
    done,
    ...options,
  });
  dialog.open("Анна");
  const problem = () => form.querySelector("[data-form-problem]")?.textContent;
  return { ...line, dialog, element, amount: fieldOf(form, "amount"), problem, done };
}

test("a wrong sum is named under its field; a refusal keeps what was typed; a success closes", async () => {
  const { dialog, amount, problem, requests, next, host, done } = setUp();
  await userEvent.type(amount, "5о0{Enter}");
  expect([problem(), amount.ariaInvalid, requests]).toEqual(["Введи сумму цифрами", "true", []]);

  await userEvent.fill(amount, "1 500");
  await userEvent.keyboard("{Enter}{Enter}");
  expect(requests.map(({ body }) => body)).toMatchObject([{ person: "Анна", amount: 1500 }]);
  (await next()).answer({ error: "Месяц закрыт" }, 422);
  await expect.poll(problem).toBe("Месяц закрыт");
  expect([amount.value, host.toast.mock.calls]).toEqual(["1 500", []]);

  const sending = dialog.submit();
  (await next()).answer({ ok: true });
  expect([await sending, dialog.isOpen(), done.mock.calls.length]).toEqual([true, false, 1]);
  expect(host.toast.mock.calls).toEqual([["Записано", "success"]]);
  dialog.open("Борис");
  expect([amount.value, problem()]).toEqual(["", ""]);
});

test("one Enter too many after a save opens nothing; a dialog that was only closed leads back to its opener", async () => {
  const row = mountForTest("<p><button>Лист</button><button id=opener>Выплатить</button></p>");
  const opener = row.querySelector<HTMLElement>("#opener");
  const opened = vi.fn(() => dialog.open("Анна"));
  opener?.addEventListener("click", opened);
  const { dialog, amount, next } = setUp();
  dialog.close();
  opener?.focus();
  await userEvent.keyboard("{Enter}{Escape}");
  expect([opened.mock.calls.length, dialog.isOpen(), document.activeElement]).toEqual([1, false, opener]);

  await userEvent.keyboard("{Enter}");
  await userEvent.type(amount, "1000{Enter}");
  (await next()).answer({ ok: true });
  await expect.poll(dialog.isOpen).toBe(false);
  await userEvent.keyboard("{Enter}{Enter}");
  expect(opened).toHaveBeenCalledTimes(2);
  await userEvent.tab();
  expect(document.activeElement).toBe(opener);
});

test("what a button or a photo brings ends the message that it was missing, and leaves any other", async () => {
  let missing = ["Выбери человека", "Добавь фото"];
  const bring = (found: string) => (missing = missing.filter((each) => each !== found));
  const { element, problem, next } = setUp({
    read: (fields) => (missing[0] ? fields.refuse(missing[0], "comment") : {}),
  });
  const choice = Object.assign(document.createElement("button"), { type: "button" });
  const tick = Object.assign(document.createElement("input"), { type: "checkbox" });
  element.querySelector("form")?.append(choice, tick);
  async function press(change?: () => unknown): Promise<void> {
    // As a screen's own handlers do, after the form's.
    if (change) element.addEventListener("click", change, { once: true });
    await userEvent.click(choice);
    await sleep(20);
  }
  const save = () => page.getByText("Выплатить").click();

  await save();
  await userEvent.click(tick);
  await press();
  expect(problem()).toBe("Выбери человека");
  await press(() => bring("Выбери человека"));
  // The hand goes on where it is.
  expect([problem(), document.activeElement]).toEqual(["Добавь фото", choice]);

  holdForm(element, Promise.reject(new Error("Не фото")));
  await sleep(20);
  expect(problem()).toBe("Добавь фото");
  holdForm(
    element,
    sleep(5).then(() => bring("Добавь фото")),
  );
  await expect.poll(problem).toBe("");

  await save();
  (await next()).answer({ error: "Месяц закрыт" }, 422);
  await expect.poll(problem).toBe("Месяц закрыт");
  await press();
  expect(problem()).toBe("Месяц закрыт");
});

test("a half typed time is named, not saved as none, unless its field is locked by now", async () => {
  const { dialog, element, problem, requests, next } = setUp({ read: (fields) => ({ time: fields.text("time") }) });
  const time = Object.assign(document.createElement("input"), { type: "time", name: "time" });
  element.querySelector("textarea")?.before(time);
  time.focus();
  await userEvent.keyboard("1");
  expect(await dialog.submit()).toBe(false);
  expect([problem(), requests]).toEqual(["Заполни поле до конца или очисти его", []]);

  time.disabled = true;
  const sending = dialog.submit();
  (await next()).answer({ ok: true });
  expect(await sending).toBe(true);
});

test.each(["in a field", "nowhere"])(
  "no number of Escapes closes it while it sends, the focus being %s",
  async (focus) => {
    const { dialog, amount, next, problem, element } = setUp();
    await userEvent.type(amount, "500{Enter}");
    if (focus === "nowhere") amount.blur();
    for (const _press of [1, 2, 3, 4, 5]) await userEvent.keyboard("{Escape}");
    await page.getByText("Отмена").click();
    element.dispatchEvent(new MouseEvent("click", { clientX: 1, clientY: 1 }));
    expect([dialog.isOpen(), dialog.open("Борис"), dialog.subject]).toEqual([true, false, "Анна"]);
    (await next()).drop();
    await expect.poll(problem).toContain("Нет сети");
    expect(amount.value).toBe("500");
  },
);

test("a text whose page was lost comes back over the same record, but not while a tab still has it, over a colleague's, to another account, nor once thrown away", async () => {
  let actor = "manager";
  vi.stubGlobal("TarkelPWA", { actingRef: () => actor });
  const comment = () => [...document.querySelectorAll("textarea")].at(-1) ?? expect.unreachable();
  const livingPages = async () =>
    (await navigator.locks.query()).held?.filter(({ name }) => name?.startsWith(PAGE_MARK)).length;
  /** Another tab. */
  async function openOver(stored: string, isReadable = true, person = "Борис") {
    function fill() {
      comment().value = stored;
      for (const field of comment().form?.elements ?? []) field.toggleAttribute("disabled", !isReadable);
    }
    const tab = setUp({ keptAs: (record) => record, fill });
    tab.dialog.open(person);
    // Answered after the form's own question.
    await livingPages();
    return { ...tab, shown: comment().value };
  }
  async function leave(...tabs: { leave(): void }[]) {
    for (const tab of tabs) tab.leave();
    await expect.poll(livingPages).toBe(0);
  }

  const first = await openOver("", true, "Анна");
  await userEvent.type(comment(), "Позвонить");
  // The record has just been created.
  first.dialog.adopt("Борис");
  const second = await openOver("");
  await userEvent.type(comment(), "Написать");
  second.dialog.close();
  await leave(first, second);

  const [ofAnother, colleagues] = [await openOver("", true, "Анна"), await openOver("Звонила Вера")];
  await leave(ofAnother, colleagues);
  // Nobody, while they look into a colleague's cabinet.
  actor = "";
  const preview = await openOver("");
  await userEvent.type(comment(), "Чужое");
  actor = "manager";
  const unreadable = await openOver("", false);
  unreadable.dialog.close();
  await leave(preview, unreadable);
  expect([second, ofAnother, colleagues, preview].map(({ shown }) => shown)).toEqual(["", "", "Звонила Вера", ""]);

  const { shown, host, dialog } = await openOver("");
  expect([shown, host.toast.mock.calls.length, dialog.isDirty()]).toEqual(["Позвонить", 1, true]);
  dialog.close();
  expect((await openOver("")).shown).toBe("");
});

test("typed input is thrown away only after a yes, however often Escape is pressed", async () => {
  const { dialog, amount, host } = setUp();
  await userEvent.keyboard("{Escape}");
  expect([dialog.isOpen(), host.confirm.mock.calls]).toEqual([false, []]);

  dialog.open("Анна");
  await userEvent.type(amount, "500");
  for (const _press of [1, 2, 3]) await userEvent.keyboard("{Escape}");
  await expect.poll(() => [dialog.isOpen(), amount.value, host.confirm.mock.calls.length]).toEqual([true, "500", 3]);
  host.confirm.mockResolvedValue(true);
  await page.getByText("Отмена").click();
  await expect.poll(dialog.isOpen).toBe(false);
});

test("neither another address nor a reload takes typed input away without a question", async () => {
  const answers: boolean[] = [];
  const router = () => void mayChangeAddress().then((answer) => answers.push(answer));
  addEventListener("hashchange", router);
  onTestFinished(() => removeEventListener("hashchange", router));
  const { dialog, amount, host } = setUp();
  expect(isReloadAsked()).toBe(false);
  await userEvent.type(amount, "500");
  expect(isReloadAsked()).toBe(true);
  location.hash = crypto.randomUUID();
  await expect.poll(() => [...answers, dialog.isOpen(), amount.value]).toEqual([false, true, "500"]);
  host.confirm.mockResolvedValue(true);
  location.hash = crypto.randomUUID();
  await expect.poll(() => [...answers, dialog.isOpen()]).toEqual([false, true, false]);
});

test("Back under a question that holds the write up takes nothing away unasked either", async () => {
  const question = document.body.appendChild(document.createElement("dialog"));
  onTestFinished(() => {
    question.close();
    question.remove();
  });
  function send(): Promise<undefined> {
    showQuestion(question);
    return new Promise((resolve) => question.addEventListener("close", () => resolve(undefined)));
  }
  const { dialog, amount, host } = setUp({ send });
  await userEvent.type(amount, "500{Enter}");
  location.hash = crypto.randomUUID();
  await expect.poll(() => host.confirm.mock.calls.length).toBe(1);
  expect([dialog.isOpen(), amount.value]).toEqual([true, "500"]);
});

test("Back while a save is being prepared waits for it to leave, or asks once it has failed to", async () => {
  const gates: (() => void)[] = [];
  const gate = () => new Promise<void>((open) => gates.push(open));
  const send = async (body: object) => {
    await gate();
    return pay.send({ path: "/api/payouts", body });
  };
  const { dialog, element, amount, next, requests, host } = setUp({ send });
  const pay = createCommand(host, { failure: "Не записано" });
  async function goBack(): Promise<boolean[]> {
    const left: boolean[] = [];
    addEventListener("hashchange", () => void mayChangeAddress().then((answer) => left.push(answer)), { once: true });
    location.hash = crypto.randomUUID();
    await sleep(20);
    expect([left, dialog.isOpen(), requests]).toEqual([[], true, []]);
    return left;
  }

  holdForm(element, gate());
  await userEvent.type(amount, "500{Enter}");
  const left = await goBack();
  gates.shift()?.();
  await expect.poll(() => gates.length).toBe(1);
  expect([left, dialog.isOpen()]).toEqual([[], true]);
  gates.shift()?.();
  const { body, answer } = await next();
  await expect.poll(() => [left, dialog.isOpen()]).toEqual([[true], false]);
  expect(body).toMatchObject({ person: "Анна", amount: 500 });
  answer({ ok: true });

  dialog.open("Борис");
  holdForm(element, gate());
  await userEvent.type(amount, "5о0{Enter}");
  const stayed = await goBack();
  gates.shift()?.();
  await expect.poll(() => stayed).toEqual([false]);
  expect([host.confirm.mock.calls.length, amount.value]).toEqual([1, "5о0"]);
});

test.each([
  [{ ok: true }, 200, ["Записано", "success"]],
  [{ error: "Месяц закрыт" }, 400, ["Месяц закрыт", "error"]],
])("after Back, the late reply %j is told and leaves the next record's form alone", async (reply, status, toast) => {
  const { dialog, amount, next, host, problem } = setUp();
  amount.value = "500";
  const sending = dialog.submit();
  location.hash = crypto.randomUUID();
  await expect.poll(dialog.isOpen).toBe(false);
  expect(dialog.open("Борис")).toBe(true);
  amount.value = "700";
  (await next()).answer(reply, status);
  await sending;
  await sleep(20);
  expect([dialog.isOpen(), dialog.subject, amount.value, problem() ?? ""]).toEqual([true, "Борис", "700", ""]);
  expect(host.toast.mock.calls).toEqual([toast]);
});

test("a conflict shows the colleague's version together with the reason", async () => {
  const { dialog, amount, next, host, problem } = setUp({ failed: (): unknown => dialog.refill("Анна, исправлено") });
  amount.value = "500";
  const sending = dialog.submit();
  (await next()).answer({ error: "Уже изменено" }, 409);
  await sending;
  expect([dialog.subject, problem(), host.toast.mock.calls]).toEqual(["Анна, исправлено", "Уже изменено", []]);
});

test.each([
  { now: "1500", problem: "" },
  { now: "1600", problem: "Выплату изменили" },
  // A colleague has put it back.
  { now: "", problem: "Выплату изменили" },
])("one's own save that had arrived without an answer is in nobody's way, a colleague's is: $now", async (expected) => {
  let stored = "";
  const fill = () => Object.assign(document.querySelector("dialog [name=amount]") ?? {}, { value: stored });
  const { dialog, amount, problem, requests, next } = setUp({ fill, present: () => ({ subject: "Анна" }) });
  const save = async (typed: string) => {
    await userEvent.fill(amount, typed);
    return { saving: dialog.submit(), request: await next() };
  };
  const lost = await save("1500");
  lost.request.drop();
  await lost.saving;

  stored = expected.now;
  const { saving, request } = await save("1700");
  request.answer({ error: "Выплату изменили" }, 409);
  if (!expected.problem) (await next()).answer({ ok: true });
  expect([await saving, problem(), requests]).toEqual([!expected.problem, expected.problem, []]);
});

test("what a colleague has changed stands beside one's own, also where a receipt tells of it; a record that is gone is named", async () => {
  const kept = { amount: "1500", comment: "Аванс" };
  const found = [{ subject: "Анна", by: "Вера", at: new Date().toISOString() }, "gone" as const];
  const fill = () => {
    for (const [name, value] of Object.entries(kept))
      Object.assign(document.querySelector(`dialog [name=${name}]`) ?? {}, { value });
  };
  const { dialog, element, amount, problem, next } = setUp({ fill, present: () => found.shift() });
  const comment = () => element.querySelector("textarea") as HTMLTextAreaElement;
  const lines = () => [...element.querySelectorAll(".field-theirs")].map(({ textContent }) => textContent);
  await userEvent.fill(amount, "1 700");
  const refuse = async (status: number) => {
    const saving = dialog.submit();
    (await next()).answer({ error: "Выплату изменили" }, status);
    await saving;
  };

  Object.assign(kept, { amount: "1600", comment: "Расчёт" });
  await refuse(409);
  expect([amount.value, comment().value, problem()]).toEqual(["1 700", "Расчёт", "Выплату изменили"]);
  expect(lines()).toEqual([
    expect.stringMatching(/^Вера, сегодня \d\d:\d\d: 1600Взять$/),
    expect.stringMatching(/^Изменено: Вера, сегодня/),
  ]);

  await refuse(404);
  expect([amount.value, problem()]).toEqual(["1 700", expect.stringMatching(/^Этой записи больше нет/)]);

  kept.amount = "1650";
  dialog.meet({ subject: "Анна" });
  expect(lines()).toEqual(["Коллега: 1650Взять"]);
  element.querySelector<HTMLElement>("[data-take-theirs]")?.click();
  expect([amount.value, lines(), dialog.isDirty()]).toEqual(["1650", [], false]);
});

test.each([
  { ending: "the colleague's sum is taken", isOver: true },
  { ending: "the typed sum is given up", isOver: true },
  { ending: "the screen closes the form over the typed sum", isOver: false },
])("a refused save leaves the queue once its person has decided: $ending", async ({ ending, isOver }) => {
  const entries = ["refused", "another"].map((clientKey) => ({ status: "failed", body: { clientKey } }));
  const gone: unknown[] = [];
  const discardWithFollowers = (entry: unknown, isMeant: (follower: unknown) => boolean) =>
    gone.push(entry, ...entries.slice(1).filter(isMeant));
  vi.stubGlobal("TarkelPWA", { queuedEntries: async () => entries, discardWithFollowers, actingRef: () => "" });
  const fill = () => Object.assign(document.querySelector("dialog [name=amount]") ?? {}, { value: "1600" });
  const { dialog, element, amount, host } = setUp({ fill });
  await userEvent.fill(amount, "1 700");
  dialog.meet({ subject: "Анна", key: "refused" });
  host.confirm.mockResolvedValue(true);
  if (ending.includes("taken")) await userEvent.fill(amount, "1600");
  if (ending.includes("screen")) dialog.close();
  else await page.getByText("Отмена").click();
  await expect.poll(() => element.open).toBe(false);
  await sleep(20);
  expect(gone).toEqual(isOver ? entries.slice(0, 1) : []);
});
