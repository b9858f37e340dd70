/*
 * Drives the closure card and its dialog in a browser against an in-process server, from the
 * picker to the toast. Steps within a test build on each other, because the server keeps what
 * earlier steps closed or reopened. Texts that depend on a reply are polled, since the card
 * repaints only when its read comes back. Server switches stand in for lost and refused replies.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { startInProcess } from "../../../server/in-process";
import { agree, element, openView, press, textOf } from "../view.fixture";
import { mclMonthOptions } from "./status";

const PATH = "/api/dir/month-closure";
const cardText = () => textOf("[data-mcl-body]");
/**
 * The fallback to the body only satisfies the type, since the picker may be absent; the body has
 * no options to select.
 */
const choose = (month: string) => userEvent.selectOptions(element("[data-mcl-month]") ?? document.body, month);

/**
 * The day is committed before the view opens, so the card's first read already counts it as
 * closed.
 */
async function withDaysClosed() {
  const server = startInProcess();
  await server.api("owner").post("/api/work-day/commit", { city: "zarechye", date: "2026-06-24", status: "closed" });
  return server;
}

// The list runs from the newest month back across the year's edge: index 0 is December 2026 and
// index 11 is January 2026.
test("in January the months of last year are offered", () => {
  expect(mclMonthOptions("2027-01-05")).toMatchObject({ 0: "2026-12", 11: "2026-01", length: 12 });
});

test("a page that stayed open over the turn of the month offers the one that has just ended", async () => {
  const { open } = await openView("finance", "owner");
  const offered = () => expect.poll(() => element("[data-mcl-month]"));
  await offered().toHaveValue("2026-06");
  await expect.poll(cardText).toContain("Закрыть Июнь 2026");
  // Noon on the first of August is past the 8:00 border of the day, so July is over by the
  // business date.
  vi.setSystemTime(Date.parse("2026-08-01T12:00:00+03:00"));
  // Until it is painted anew, its button closes the month that it names.
  await press("[data-mcl-close]");
  expect(textOf("#mclDialog")).toContain("Июнь 2026");
  await press("#mclDialog [data-dialog-dismiss]");
  // Opening the view again repaints the card. Nothing was chosen by hand, so the default moves on
  // to July.
  await open("dir");
  await offered().toHaveValue("2026-07");
});

// May starts out closed. June has to be rolled back before May, as only the last closed month
// offers it.
test("a closure takes the rollback from the month before it, until it is rolled back itself", async () => {
  const { lastToast } = await openView("finance", "owner", { server: await withDaysClosed() });
  await expect.poll(cardText).toContain("неодобренных расходов: 1");
  await choose("2026-05");
  await expect.poll(cardText).toContain("Откатить закрытие");
  await choose("2026-06");
  // The pending expense seen above does not stop the closure.
  await press("[data-mcl-close]");
  await press("[data-mcl-confirm]");
  await expect.poll(lastToast).toBe("Месяц закрыт · 📄 отчёт (HTML) в Документах");
  await expect.poll(cardText).toContain("Июнь 2026 закрыт 16.07.2026 · Виктор Лерант · 📄 отчёт");
  await choose("2026-05");
  await expect.poll(cardText).toContain("Откат доступен только у последнего закрытого месяца");
  await choose("2026-06");
  await press("[data-mcl-reopen]");
  await agree();
  await expect.poll(lastToast).toBe("Закрытие «Июнь 2026» откатано");
  await expect.poll(cardText).toContain("Закрыть Июнь 2026");
  await choose("2026-05");
  await press("[data-mcl-reopen]");
  await agree();
  await expect.poll(cardText).toContain("Закрыть Май 2026");
  await choose("2026-06");
  // An exact match: with May open, June's card holds nothing but the button that leads there.
  await expect.poll(cardText).toBe("Сначала закрой Май 2026");
  await press("[data-mcl-first]");
  await expect.poll(cardText).toContain("Закрыть Май 2026");
  expect(element("[data-mcl-month]")).toHaveValue("2026-05");
});

test("a closure whose reply was lost is not sent again, and shows as made", async () => {
  const { server } = await openView("finance", "owner", { server: await withDaysClosed() });
  // The server makes the closure and only its answer is lost, so the dialog has to learn the
  // result by reading the status again.
  server.switches.dropReply({ method: "POST", path: PATH });
  await press("[data-mcl-close]");
  await press("[data-mcl-confirm]");
  await expect.poll(() => textOf("#mclDialog")).toContain("Месяц уже закрыт");
  await expect.poll(cardText).toContain("Июнь 2026 закрыт");
  expect(element("[data-mcl-confirm]")).toBeDisabled();
  // One request proves that the lost reply did not lead to a second attempt.
  expect(server.switches.requests({ method: "POST", path: PATH })).toHaveLength(1);
});

test("a month whose figures moved under the dialog is closed only after they were seen", async () => {
  const { server, lastToast } = await openView("finance", "owner", { server: await withDaysClosed() });
  await press("[data-mcl-close]");
  // An enabled button means that the preview has arrived. Posting expenses earlier could let them
  // into the figures first shown.
  await expect.poll(() => element("[data-mcl-confirm]")?.matches(":disabled")).toBe(false);
  const spending = { city: "zarechye", kind: "expense", date: "2026-06-24", amount: 700, category: "Прочее" };
  await server.api("manager").post("/api/expenses", spending);
  await server.api("owner").post("/api/expenses", spending);
  // The dialog still shows the old figures here, because nothing has told it of the new expenses.
  const before = textOf(".mcl-preview");
  await press("[data-mcl-confirm]");
  await expect.poll(lastToast).toBe("Итоги месяца тем временем изменились — проверь их и подтверди снова");
  await expect.poll(() => textOf(".mcl-preview")).not.toBe(before);
  // The refusal made the dialog read its preview again, so this second press sends the figures now
  // on screen.
  await press("[data-mcl-confirm]");
  await expect.poll(lastToast).toContain("Месяц закрыт");
});

test("a failed status waits for «Повторить», a colleague's closure arrives, and an observer changes nothing", async () => {
  const server = await withDaysClosed();
  const fault = server.switches.refuse({ path: PATH }, 422, { ok: false, error: "Сбой" });
  const { reload } = await openView("finance", "observer", { server });
  await expect.poll(cardText).toContain("Не загрузилось: Сбой");
  fault.off();
  await press("[data-mcl-retry]");
  // Until the button is drawn the expression is undefined, so polling for `true` waits for a
  // button that is present and disabled.
  await expect.poll(() => element("[data-mcl-close]")?.matches(":disabled")).toBe(true);
  await server.api("owner").post(PATH, { month: "2026-06" });
  await reload();
  await expect.poll(cardText).toContain("Июнь 2026 закрыт");
  expect(element("[data-mcl-reopen]")).toBeNull();
});
