/*
 * Drives the finance screen in a browser against a server that runs in the same process, and
 * checks the page as well as the server's own records. The tests mount a fresh book through
 * `mountBook`, act through the small typing and pressing helpers, and poll until the page or a
 * record has reached the expected state. The records "a", "b" and "c" are shared with the server:
 * reading them shows what was saved, and writing to them plays a colleague whose change the page
 * has not read yet. The server's switches hold, refuse or drop replies, and have to be set before
 * the press that sends the request.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { sleep } from "../../lib/async";
import { formatAmount, sumOf } from "../../lib/domain/money";
import { onExpenseNotice } from "../../lib/net/expense-notice";
import { expensesOf, listedExpenses } from "../../server/expenses/records";
import { cityByCode } from "../../server/ground/rights";
import { startInProcess, TEST_DATE } from "../../server/in-process";
import { expense } from "../../server/summary/summary.fixture";
import { mountScreen } from "../../tests/support/mount-screen";
import { isReloadAsked } from "../../tests/support/on-page";

const UPDATE = { method: "PATCH" };
const BOOK_READ = { method: "GET", path: "/api/expenses" };

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
/**
 * Gives an empty text when nothing matches, so a poll can go on waiting for an element that has
 * yet to appear, where `find` would throw.
 */
const textOf = (selector: string) => all(selector)[0]?.textContent ?? "";
const cardIds = () => all(".expense-card").map(({ dataset }) => dataset.id);
const roubles = (amount: number) => formatAmount(amount, "RUB", "ru-RU");
/**
 * Without `exact`, a short name such as "Да" would also match a button whose longer name contains
 * it.
 */
const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
/**
 * Waits until nothing within the page is inert and nothing carries the saving mark. It also passes
 * at once when no work has begun, so it cannot prove by itself that a save took place.
 */
const settled = () => expect.poll(() => all("#financePage [inert], [data-saving]")).toEqual([]);

/**
 * For elements that must be there already: it looks once and does not wait. The type argument is
 * the caller's word and is not checked at run time.
 */
function find<Found extends HTMLElement = HTMLElement>(selector: string): Found {
  const found = document.querySelector<Found>(selector);
  if (!found) throw new Error(`Nothing matches ${selector}`);
  return found;
}

/**
 * Looks the field up anew at each call, so a repaint between two steps leaves no test holding a
 * detached element.
 */
const field = (id: string, name: string) => find<HTMLInputElement>(`[data-id="${id}"] [data-edit="${name}"]`);

/**
 * Selects the old text first, so that "800" typed into a field with "700" replaces it instead of
 * being inserted into it. Enter then commits the field.
 */
async function enter(id: string, name: string, text: string): Promise<void> {
  await userEvent.click(field(id, name));
  field(id, name).select();
  await userEvent.keyboard(`${text}{Enter}`);
}

/**
 * Needs a dialog with one text box, and waits for it to open. The deletion test expects this same
 * text as the stored reason.
 */
async function giveReason(confirm: string): Promise<void> {
  await page.getByRole("dialog").getByRole("textbox").fill("Ошиблись в чеке");
  await page.getByRole("dialog").getByRole("button", { name: confirm }).click();
}

/** With three records of our own on top: "a" approved, "b" and "c" pending, none with a category. */
async function mountBook(login = "manager") {
  await page.viewport(1440, 900);
  const server = startInProcess();
  const city = cityByCode(server.world, "severogorsk");
  const a = expense("2026-07-16", 1500, { id: "a" });
  const b = expense("2026-07-16", 700, { id: "b", approval: "pending" });
  const c = expense("2026-07-16", -300, { id: "c", approval: "pending" });
  // The objects themselves go in before the screen is mounted, so the first read already brings
  // them, and a later `b.amount = 950` changes what the server holds without the page knowing.
  expensesOf(city).push(c, b, a);
  return { ...(await mountScreen("finance", login, { server })), city, a, b, c };
}

test("a sum that was being typed when the page was reloaded is back in its field, and saved once that is left", async () => {
  const { server, a } = await mountBook();
  await settled();
  await userEvent.click(field("a", "amount"));
  field("a", "amount").select();
  await userEvent.keyboard("1650");
  // The reload is staged. The stored text is noted while the typing is under way, the field gets
  // its old sum back so that leaving it has nothing to save, and the note is then put back as a
  // real reload would have left it.
  const atReload = sessionStorage.getItem("tarkel:expense-typed-sum") ?? "";
  field("a", "amount").value = "1500";
  field("a", "amount").blur();
  sessionStorage.setItem("tarkel:expense-typed-sum", atReload);
  await mountScreen("finance", "manager", { server });
  await expect.poll(() => field("a", "amount").value).toBe("1650");
  // Bringing the typed text back must not save it: the record still has 1500 until Enter. That key
  // goes to whatever has the focus, so the restored field must have it too.
  expect(a.amount).toBe(1500);
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => a.amount).toBe(1650);
});

test("the month's total and forecast take the current month alone, whatever period the list shows", async () => {
  const { city } = await mountBook();
  await press("Всё время");
  await settled();
  // Dates are compared as text. "2026-07" is a prefix of each July date and so sorts before it,
  // while "2026-06-30" sorts below and drops out.
  const approved = listedExpenses(city).filter(({ approval, date }) => approval === "approved" && date >= "2026-07");
  const spent = sumOf(approved, ({ amount }) => amount);
  expect(textOf('#finbStrip [data-rblock="total"] strong')).toBe(roubles(spent));
  // It goes on like the fifteen finished days, and today may have cost more already.
  const today = sumOf(approved, ({ amount, date }) => (date === TEST_DATE ? amount : 0));
  const perDay = Math.round((spent - today) / 15);
  // With 46 500 spent, 1 500 of it today, the finished days give 45 000 / 15 = 3 000 a day. Today
  // counts as the larger of 1 500 and 3 000, and fifteen days remain: 45 000 + 3 000 + 45 000 = 93
  // 000. Had today cost 5 000, it would count in full.
  const total = spent - today + Math.max(today, perDay) + perDay * 15;
  expect(textOf('#finbStrip [data-rblock="forecast"] strong')).toBe(roubles(total));
});

test.each(["Всё время", "Список"])("while «%s» is read, the month's sums do not pass for its own", async (wider) => {
  const { server } = await mountBook();
  const sums = () => all("#finbSeg small").map(({ textContent }) => textContent);
  expect(sums()).toEqual([expect.stringContaining("₽"), expect.stringContaining("₽")]);
  // Held before the press, since a quick reply could otherwise fill the sums again before the
  // dashes were seen.
  const held = server.switches.hold(BOOK_READ);
  await press(wider);
  await expect.poll(sums).toEqual(["—", "—"]);
  held.off();
  await expect.poll(sums).toEqual([expect.stringContaining("₽"), expect.stringContaining("₽")]);
});

test("the tiles set the spending against the takings of the month that the list shows", async () => {
  const { server } = await mountBook();
  await press("Прошлый");
  // The month is taken from the end of the query: "2026-06" is seven characters long.
  const asked = () => server.switches.requests({ path: "/api/finance/report" }).map(({ query }) => query.slice(-7));
  await expect.poll(asked).toEqual(["2026-07", "2026-06"]);
  // Beside it the running month's total and forecast name theirs.
  await expect.poll(() => textOf('#finbStrip [data-rblock="total"]')).toContain("Июль 2026");
  expect(textOf('#finbStrip [data-rblock="forecast"]')).toContain("Июль 2026");
  await press("Блоки расходов");
  await userEvent.click(find("#financeBlocksPop [data-rblocks-showall]"));
  const saidIn = (block: string) => textOf(`#financeRail [data-rblock="${block}"] .dash-foot`);
  // Only the share follows the list to June; total and forecast stay with the running month.
  expect(["total", "pct", "forecast"].map(saidIn)).toEqual(["Июль 2026", "Июнь 2026", "Июль 2026"]);
  await press("Блоки расходов");
  await press("Сумма");
  await settled();
  // Still the two reads from above: neither opening the blocks again nor pressing "Сумма" may ask
  // for the report once more.
  expect(asked()).toHaveLength(2);
});

test("a sum that is none is refused, and a true minus stays a refund", async () => {
  const { toasts, server, c } = await mountBook();
  // A letter between digits, a comma followed by three digits, and zero. Each is refused on the
  // page with "700" put back, and the check after the loop shows that no PATCH was sent for them.
  for (const [typed, problem] of [
    ["5о0", "Введи сумму цифрами"],
    ["1,500", "Введи сумму цифрами"],
    ["0", "Сумма не может быть 0 (минус — это возврат)"],
  ]) {
    await enter("b", "amount", typed ?? "");
    expect([toasts.at(-1), field("b", "amount").value]).toEqual([problem, "700"]);
  }
  expect(server.switches.requests(UPDATE)).toEqual([]);
  // The sign here is the typographic minus, not the hyphen of the keyboard. Going from −300 to
  // −200 raises the sum, so no reason has to be given.
  await enter("c", "amount", "−200");
  await expect.poll(() => c.amount).toBe(-200);
});

test("lowering an approved sum asks why, sends it back for approval and is announced", async () => {
  const { toasts, a, host } = await mountBook();
  const notices: unknown[] = [];
  onExpenseNotice(({ scopes }) => notices.push(scopes), host.signal);
  await enter("a", "amount", "1200");
  // The first attempt is cancelled, and leaving the field afterwards must neither ask again nor
  // save 1200. The displayed sum may have a space between its thousands, which is removed before
  // comparing.
  await page.getByRole("dialog").getByRole("button", { name: "Отмена" }).click();
  await settled();
  await userEvent.click(find("#finbHint"));
  expect([field("a", "amount").value.replace(/\s/, ""), a.amount]).toEqual(["1500", 1500]);

  await enter("a", "amount", "1200");
  await giveReason("Уменьшить расход");
  await expect.poll(() => toasts.at(-1)).toBe("Исправлено · расход снова отправлен на одобрение");
  expect(textOf('[data-id="a"] .exp-approval')).toContain("Ожидает");
  // The whole list is compared, so the cancelled attempt must have announced nothing and the
  // confirmed one exactly once.
  expect(notices).toEqual([[{ city: "severogorsk", month: "2026-07" }]]);
});

test("whoever types on is asked afterwards, and about the sum as it is by then", async () => {
  const { a, b } = await mountBook();
  await userEvent.click(field("a", "amount"));
  field("a", "amount").select();
  await userEvent.keyboard("120");
  // This click leaves "120" behind, which is a lowering from 1500, yet the question must not
  // interrupt the comment. By the time it is asked, the sum reads 1400, and that is what the
  // dialog has to name.
  await userEvent.click(field("b", "comment"));
  await userEvent.keyboard("Такси");
  await enter("a", "amount", "1400");
  await expect.poll(() => textOf("dialog[open]").replace(/\s/g, " ")).toContain("1 500 ₽ → 1 400 ₽");
  await giveReason("Уменьшить расход");
  await expect.poll(() => [a.amount, b.comment]).toEqual([1400, "Такси"]);
});

test("what is typed while a card saves is kept, and follows in one further update", async () => {
  const { server, b } = await mountBook();
  const held = server.switches.holdReply(UPDATE);
  await enter("b", "amount", "800");
  // The first update must be on its way before more is typed. Otherwise 900 could replace 800
  // before anything was sent, and a single request would do.
  await held.hit;
  await enter("b", "amount", "900");
  await enter("b", "comment", "Такси");
  await userEvent.click(field("a", "comment"));
  await userEvent.keyboard("Недопи");
  held.off();
  await settled();
  // Our three records now come to 1500 + 900 − 300 = 2100, which with the other 64 900 makes 67
  // 000 in the group's heading.
  await expect.poll(() => textOf("#finbList .group-head")).toContain(roubles(64_900 + 1500 + 900 - 300));
  expect(b).toMatchObject({ amount: 900, comment: "Такси" });
  // One request for 800, and one for 900 together with the comment. The half-typed comment on "a"
  // is not sent, and keeps both its text and the focus through the repaint.
  expect(server.switches.requests(UPDATE)).toHaveLength(2);
  expect([document.activeElement, field("a", "comment").value]).toEqual([field("a", "comment"), "Недопи"]);
});

test("a refused correction is taken back, and a correction leaves a colleague's other change alone", async () => {
  const { server, toasts, b } = await mountBook();
  server.switches.refuse({ ...UPDATE, times: 1 }, 409, { ok: false, error: "Месяц закрыт" });
  await enter("b", "amount", "800");
  await expect.poll(() => [toasts.at(-1), field("b", "amount").value]).toEqual(["Месяц закрыт", "700"]);
  // The page still shows 700 at this point. If the comment's update carried the whole card, it
  // would write that old sum over the colleague's 950.
  b.amount = 950;
  await enter("b", "comment", "Такси");
  await expect.poll(() => b).toMatchObject({ amount: 950, comment: "Такси" });
});

test("a sum that a colleague has corrected stands beside the typed one, and either is one press away", async () => {
  const { reload, b } = await mountBook();
  async function answer(button: string): Promise<void> {
    const question = `#confirmDialog[open] ${button}`;
    await expect.poll(() => document.querySelector(question)).not.toBeNull();
    await userEvent.click(find(question));
  }
  await userEvent.click(field("b", "amount"));
  // Nothing is selected by hand here, so 900 comes out only if the click has made the typing
  // replace the old text. The reload falls between "90" and "0", and must disturb neither text nor
  // focus.
  await userEvent.keyboard("90");
  b.amount = 950;
  await reload();
  await userEvent.keyboard("0{Enter}");
  await expect.poll(() => textOf("#confirmDialog[open]").replace(/\s/g, " ")).toMatch(/950 ₽.*900 ₽/);
  await answer("#confirmOkBtn");
  // Keeping 900 against the colleague's 950 is a lowering as well, so the question about the
  // reason follows the choice.
  await giveReason("Уменьшить расход");
  await expect.poll(() => b.amount).toBe(900);
  await settled();
  b.comment = "Такси";
  await enter("b", "comment", "Автобус");
  // Cancel is a decision too: it takes the colleague's text into the field and leaves the record
  // alone.
  await answer("#confirmCancelBtn");
  await expect.poll(() => [b.comment, field("b", "comment").value]).toEqual(["Такси", "Такси"]);
  await settled();
  b.comment = "Такси до парка";
  await enter("b", "comment", "Автобус");
  await expect.poll(() => document.querySelector("#confirmDialog[open]")).not.toBeNull();
  // Escape decides nothing: the record keeps the colleague's text and the field keeps the typed
  // one. Leaving the field with Tab then saves it, with no second answer needed.
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => [b.comment, field("b", "comment").value]).toEqual(["Такси до парка", "Автобус"]);
  await userEvent.keyboard("{Tab}");
  await expect.poll(() => b.comment).toBe("Автобус");
});

test("what is typed after a question was closed is not replaced by the text that it was about", async () => {
  const { server, b } = await mountBook();
  b.comment = "Такси";
  await enter("b", "comment", "Автобус");
  await expect.poll(() => document.querySelector("#confirmDialog[open]")).not.toBeNull();
  // Set while the question is open, so that it catches the read that closing it sets off. New text
  // is typed during that read, and its late reply must not overwrite it.
  const slow = server.switches.hold(BOOK_READ);
  await userEvent.keyboard("{Escape}");
  await slow.hit;
  await userEvent.click(field("b", "comment"));
  field("b", "comment").select();
  await userEvent.keyboard("Поезд");
  slow.off();
  await settled();
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => document.querySelector("#confirmDialog[open]")).not.toBeNull();
  await userEvent.click(find("#confirmOkBtn"));
  await expect.poll(() => b.comment).toBe("Поезд");
  // A poll would be content with the first moment at which the text is right. The pause gives a
  // late repaint time to replace it before the last look.
  await sleep(1000);
  expect(field("b", "comment").value).toBe("Поезд");
});

/** As the browser tells of it: the field stays the page's active one. */
async function typeAndLookElsewhere(text: string): Promise<void> {
  await userEvent.click(field("b", "amount"));
  field("b", "amount").select();
  await userEvent.keyboard(text);
  // Sent by script because a real blur would move the active element. They bubble, so listeners on
  // an ancestor hear them as well.
  for (const type of ["change", "focusout", "focusin"])
    field("b", "amount").dispatchEvent(new Event(type, { bubbles: true }));
}

test("half a sum is no correction when the manager looks it up in another window", async () => {
  const { server, b } = await mountBook();
  await typeAndLookElsewhere("80");
  expect(isReloadAsked()).toBe(true);
  await userEvent.keyboard("0{Enter}");
  await expect.poll(() => b.amount).toBe(800);
  // A single update shows that "80" was never sent on its own, although the field had reported a
  // change.
  expect([server.switches.requests(UPDATE).length, isReloadAsked()]).toEqual([1, false]);
});

test("a reload asks about a text that its field still holds alone", async () => {
  await mountBook();
  await userEvent.click(field("b", "comment"));
  // The focus alone holds nothing that could be lost; only typed text makes a reload ask, until
  // Escape gives it up.
  expect(isReloadAsked()).toBe(false);
  await userEvent.keyboard("Поезд");
  expect(isReloadAsked()).toBe(true);
  await userEvent.keyboard("{Escape}");
  expect(isReloadAsked()).toBe(false);
});

test("a sum is saved before a phone, on its way to another app, may end the page", async () => {
  const { b } = await mountBook();
  // Taken before the stub is set, or the stub would call itself without end.
  const usual = matchMedia.bind(window);
  // A query about a coarse pointer is answered as "all", which matches, so the page takes the
  // device for a touch one. The same events that left "80" unsaved above must now save the sum.
  vi.stubGlobal("matchMedia", (query: string) => usual(query.includes("coarse") ? "all" : query));
  await typeAndLookElsewhere("800");
  await expect.poll(() => b.amount).toBe(800);
});

test("a card that gets its category stays among those without one until it is left", async () => {
  const { b } = await mountBook();
  await userEvent.click(find(".finb-unsorted"));
  await settled();
  const before = textOf(".finb-unsorted");
  field("b", "comment").focus();
  await userEvent.selectOptions(field("b", "category"), "Аренда");
  await expect.poll(() => textOf(".finb-unsorted")).not.toBe(before);
  // `field` throws when its card is gone, so this step also checks that "b" is still listed after
  // its category was saved.
  await enter("b", "comment", "Павильон");
  await expect.poll(() => b).toMatchObject({ category: "Аренда", comment: "Павильон" });
  await expect.poll(cardIds).not.toContain("b");
});

test("a press or a sweep selects once, and a bulk action counts what went through", async () => {
  const { server, toasts, a, b, c } = await mountBook("owner");
  const tick = (id: string) => find(`[data-finb-sel="${id}"]`);
  await userEvent.click(tick("a"));
  await userEvent.dragAndDrop(tick("b"), find('[data-id="c"] time'));
  // A click into a card's own field must not count as a press on the card: three stay selected.
  await userEvent.click(field("a", "comment"));
  expect(all(".finb-check :checked")).toHaveLength(3);
  // 1500 + 700 − 300 = 1900 in all, of which the two pending ones make 700 − 300 = 400.
  expect(textOf(".bulk-sum")).toBe(`Выделено 3 · ${roubles(1900)}в т.ч. ждёт 2 · ${roubles(400)}`);

  // The second update is the one for "b". Its failure must not stop the third, so "a" and "c" get
  // the category and the message counts two of three.
  server.switches.refuse({ ...UPDATE, nth: 2 });
  await userEvent.selectOptions(find(".finb-masscat"), "ЗП");
  await press("Присвоить");
  await expect.poll(() => toasts.at(-1)).toBe("Категория «ЗП» присвоена: 2 из 3");
  expect([a, b, c].map(({ category }) => category)).toEqual(["ЗП", "", "ЗП"]);

  await press("Одобрить · 2");
  await press("Да");
  await expect.poll(() => toasts.at(-1)).toBe("Одобрено 2 из 2");
  expect([b.approval, c.approval]).toEqual(["approved", "approved"]);
});

test("a category for all that is selected brings no rejected expense back into the month", async () => {
  const { toasts, b, c } = await mountBook("owner");
  const assign = () => press("Присвоить");
  await userEvent.click(find('[data-id="b"] [data-action="reject"]'));
  await expect.poll(() => b.approval).toBe("rejected");
  await settled();
  await userEvent.click(find('[data-finb-sel="b"]'));
  await userEvent.selectOptions(find(".finb-masscat"), "ЗП");
  await assign();
  await expect.poll(() => toasts.at(-1)).toBe("Категория «ЗП» присвоена: 0 из 1 · отклонённые не изменены: 1");
  await userEvent.click(find('[data-finb-sel="c"]'));
  await assign();
  // "b" is still selected from before, so two are counted, and the rejected one is again left as
  // it was.
  await expect.poll(() => toasts.at(-1)).toBe("Категория «ЗП» присвоена: 1 из 2 · отклонённые не изменены: 1");
  expect([b, c]).toMatchObject([
    { approval: "rejected", category: "" },
    { approval: "pending", category: "ЗП" },
  ]);
});

test("all that waits is approved, also after an earlier approval of all got no answer", async () => {
  const { server, toasts, city, b } = await mountBook("owner");
  async function approveAll(): Promise<void> {
    await press("Одобрить всё");
    await press("Да");
  }
  await press("Список");
  // The server does the work and only its answer is lost: the page reports a failure while "b" is
  // already approved.
  server.switches.dropReply({ path: "/api/expenses/approve-all", times: 1 });
  await approveAll();
  await expect.poll(() => toasts.at(-1)).toContain("Не удалось одобрить");
  expect(b.approval).toBe("approved");
  const later = expense("2026-07-16", 900, { id: "later", approval: "pending" });
  expensesOf(city).push(later);
  await approveAll();
  // Only the later record is counted, so what the unanswered request approved is not reported a
  // second time.
  await expect.poll(() => toasts.at(-1)).toBe("Одобрено: 1");
  expect(later.approval).toBe("approved");
});

test("what a colleague has corrected while the question stood is not approved with the rest", async () => {
  const { toasts, a, b, c } = await mountBook("owner");
  // Picks the records before the approval, "b" and "c", so that the same two can be looked at
  // again afterwards.
  const waiting = [a, b, c].filter(({ approval }) => approval === "pending");
  await press("Одобрить всё");
  // The question must already state its count and sum before "b" is changed; otherwise the change
  // could still be part of what the owner is asked about.
  await expect.poll(() => textOf("#confirmDialog")).toMatch(/\(\d+ на .*₽\)\?/);
  b.comment = "Личная покупка";
  await press("Да");
  await expect.poll(() => toasts.at(-1)).toMatch(/^Одобрено: /);
  const left = waiting.filter(({ approval }) => approval === "pending");
  expect(left).toEqual([b]);
});

test("a selection of two pages is renewed by every read, and a changed book starts at its first page", async () => {
  const { city, reload, a, b } = await mountBook();
  // Computed afresh at each call, so the expected count and sum follow the deletion and the new
  // amount below.
  const book = () => listedExpenses(city).filter(({ kind }) => kind === "expense");
  await press("Всё время");
  // Selects all on the first page, turns, selects all on the second and turns back, which leaves
  // both pages selected with the first one showing.
  for (const turn of ["Следующая страница", "Предыдущая страница"]) {
    await settled();
    await userEvent.click(find("[data-finb-selall]"));
    await press(turn);
  }
  await settled();
  a.deleted = { by: "", reason: "", at: 0 };
  Object.assign(expensesOf(city).find(({ kind }) => kind === "expense") ?? {}, { amount: 77 });
  expect(await reload()).toBe(true);
  expect(textOf(".bulk-sum b")).toBe(`Выделено ${book().length} · ${roubles(sumOf(book(), ({ amount }) => amount))}`);

  b.amount = 701;
  await press("Следующая страница");
  // "b" belongs to the first page. Seeing it with 701 after asking for the next page means that
  // the changed book was shown from its start.
  await expect.poll(() => document.querySelector<HTMLInputElement>('[data-id="b"] .amount')?.value).toBe("701");
});

test("a failed quiet reload says nothing, and an incomplete reply never replaces the rows", async () => {
  const { server, toasts, reload, open } = await mountBook();
  const [rows, told] = [cardIds(), toasts.length];
  // The reply claims success but has nothing except an empty list. Taken at its word, it would
  // clear the page.
  server.switches.refuse(BOOK_READ, 200, { ok: true, items: [] });
  expect([await reload(), toasts.length]).toEqual([false, told]);
  // Opening the screen is a request by the user, so here the failure is told, while the quiet
  // reload above added no message.
  await open("finance");
  await expect.element(page.getByText("Сервер не вернул полные данные расходов")).toBeVisible();
  expect(cardIds()).toEqual(rows);
});

test("without a network other filters have no rows, and the last ones keep theirs", async () => {
  const { setOnline } = await mountBook();
  const rows = cardIds();
  setOnline(false);
  await press("Прошлый");
  await expect.poll(cardIds).toEqual([]);
  // This month was read before the network went, so its rows come back; the previous month was
  // not, and has none to show.
  await press("Этот месяц");
  await settled();
  expect(cardIds()).toEqual(rows);
});

test("the classic list deletes with a reason; the other kind and another city start without the selection", async () => {
  const { b, selectCity, toasts } = await mountBook("owner");
  await userEvent.click(find('[data-id="a"] time'));
  expect(all(".bulk-bar")).toHaveLength(1);
  await userEvent.keyboard("{ArrowRight}");
  await expect.poll(() => all('.expense-card[data-kind="ad"]').length).toBeGreaterThan(0);
  // The selection belonged to the other kind, so its bar must go along with the cards.
  expect(all(".bulk-bar")).toEqual([]);
  await userEvent.keyboard("{ArrowLeft}");

  await press("Список");
  await expect.poll(() => all("#expenseBody .expense-card").length).toBeGreaterThan(100);
  await userEvent.click(find('[data-id="b"] [data-action="delete"]'));
  await giveReason("Удалить расход");
  await expect.poll(cardIds).not.toContain("b");
  expect([b.deleted?.reason, toasts.at(-1)]).toEqual([
    "Ошиблись в чеке",
    expect.stringMatching(/^Расход удалён: .+, [\d\s]+₽$/),
  ]);

  await selectCity("aksai");
  // Collects the different currency signs on the page. As long as a rouble sign is left from the
  // first city, the set has two members and the poll goes on.
  await expect.poll(() => new Set(textOf("#financePage").match(/[₽₸]/g))).toEqual(new Set("₸"));
});

test.each([
  ["manager", ["delete"]],
  ["observer", []],
])("%s is offered no decision", async (login, actions) => {
  await mountBook(login);
  // The pending "b" would be the one to decide on. A manager may only delete it, and an observer
  // has no action and a read-only sum.
  expect(all('[data-id="b"] [data-action]').map(({ dataset }) => dataset.action)).toEqual(actions);
  expect([all("#finbApprove"), field("b", "amount").readOnly]).toEqual([[], login === "observer"]);
});
