/*
 * Two kinds of checks share these helpers. The first call the address, period, parsing and display
 * functions directly on small literals, with no screen. The others mount the screen, change how
 * the test server answers through its switches, click real elements, and read the outcome from the
 * page, the recorded requests and the toasts. Those steps finish asynchronously, so results are
 * polled for and not read straight after a click. The document and the browser's address are
 * shared state, which is why the mounting helper restores the address when a test ends.
 */
import { expect, onTestFinished, test } from "vitest";
import { addDaysIso } from "../../lib/domain/dates";
import { globals } from "../../lib/globals";
import { mountScreen } from "../../tests/support/mount-screen";
import { centreAddress, isInQueue, parseCentre } from "./centre";
import { changedText, issueRows, minorMoney } from "./changes";
import {
  addressWith,
  type Filters,
  filtersInAddress,
  historyHref,
  NO_FILTERS,
  periodDates,
  periodNameOf,
} from "./filters";
import { parseIssue, recordNameOf } from "./issue";
import { showSnapshot } from "./snapshot";

const LIST = { method: "GET", path: "/api/integrity-center" };
const DECISION = { method: "POST", path: /\/api\/audit-review\// };
/**
 * The usual filters with the critical queue, as the first opening asks for them. The offline test
 * finds the saved read by the address built from this, so the two must stay equal.
 */
const ALL: Filters = { ...NO_FILTERS, queue: "critical" };

/**
 * Throws with the selector in its message, so callers can click or read without a null check. The
 * element type is the caller's word and is not checked at run time.
 */
const find = <Found extends HTMLElement = HTMLElement>(selector: string) => {
  const found = document.querySelector<Found>(selector);
  if (!found) throw new Error(`nothing matches ${selector}`);
  return found;
};
/**
 * Runs of whitespace, non-breaking spaces included, become one plain space, so expected texts can
 * be typed with ordinary ones.
 */
const textOf = (selector: string) => find(selector).textContent?.replace(/\s+/g, " ").trim() ?? "";
const cards = () => [...document.querySelectorAll<HTMLElement>("[data-integrity-issue]")];
const countOf = (queue: string) => Number(textOf(`[data-integrity-filter=${queue}] .figure`));

/** Mounted with a page query of its own, which is put back afterwards. */
async function mountCentre(login = "owner", query = "") {
  const { href } = location;
  // Registered before the address is touched, so a test that fails halfway still leaves no filters
  // to the next one.
  onTestFinished(() => history.replaceState(history.state, "", href));
  const url = new URL(href);
  for (const [name, value] of new URLSearchParams(query)) url.searchParams.set(name, value);
  // The address has to be set before mounting, because the first read is expected to carry its
  // filters. The state object is a marker: it shows whether later rewrites of the address pass the
  // existing history state on.
  history.replaceState({ kept: true }, "", url);
  return mountScreen("integrity", login);
}

/**
 * Acts on the first card and returns its id, since the card may leave the list afterwards. It
 * resolves once the form is submitted, not when the server has answered, so callers poll for the
 * effect.
 */
async function decide(button: string, reason: string): Promise<string> {
  const card = find("[data-integrity-issue]");
  const id = card.dataset.integrityIssue ?? "";
  // The toggle is clicked only while the button is absent; a click on an open card could fold it
  // again.
  if (!card.querySelector(`[data-integrity-${button}]`))
    card.querySelector<HTMLElement>("[data-integrity-toggle]")?.click();
  find(`[data-integrity-${button}]`).click();
  await expect.poll(() => document.querySelector("dialog[open] textarea")).toBeTruthy();
  find<HTMLTextAreaElement>("dialog[open] textarea").value = reason;
  // Setting a value from code fires no input event, so one is sent by hand, bubbling so that a
  // listener on an ancestor hears it too.
  find("dialog[open] textarea").dispatchEvent(new Event("input", { bubbles: true }));
  find("dialog[open] [type=submit]").click();
  return id;
}

test("the address carries the filters both ways, beside what else it holds", () => {
  const filters: Filters = { ...ALL, queue: "review", city: "aksai", search: "Анна", from: "2026-07-01" };
  const address = addressWith(filters, "https://crm.test/?x=1&integritySort=city#integrity");
  // addressWith returns path, query and fragment without an origin, so a base is needed to parse
  // it.
  const query = new URL(address, "https://crm.test").search;
  // The old sort disappears because "newest" is the usual order, while the date basis is written
  // even at its usual value: only the change type and the sort are left out that way. The empty
  // end date is absent, and the foreign x stays.
  expect(Object.fromEntries(new URLSearchParams(query))).toEqual({
    x: "1",
    integrityCity: "aksai",
    integrityQ: "Анна",
    integrityFrom: "2026-07-01",
    integrityDateBasis: "event",
    integrityFilter: "review",
  });
  // With no cities loaded yet, a city code is accepted unchecked; otherwise an early read would
  // drop the person's choice. The omitted fields come back from the usual values.
  expect(filtersInAddress(query, [])).toEqual(filters);
  // Four wrong values: an unknown city, a day February lacks, and a queue and an order outside
  // their tables. The queue has no usual value, so it is left out of the result.
  const strange = "?integrityCity=mars&integrityFrom=2026-02-30&integrityFilter=all&integritySort=sum";
  expect(filtersInAddress(strange, [{ code: "aksai", title: "Аксай" }])).toEqual(NO_FILTERS);
  expect([historyHref(ALL), historyHref({ ...filters, search: "a b" })]).toEqual([
    "#history",
    "#history?city=aksai&from=2026-07-01&q=a+b",
  ]);
});

test("a period typed by hand is known by its name", () => {
  // Months count from zero, so this is noon on 1 July 2026 by the device's clock.
  const now = new Date(2026, 6, 1, 12);
  // Today is one of the seven days: 1 July less six is 25 June.
  expect(periodDates("week", now)).toEqual({ from: "2026-06-25", to: "2026-07-01" });
  // On the first of a month both names give the same dates, and periodNameOf would then answer
  // "today", which stands earlier in the table.
  expect(periodDates("month", now)).toEqual(periodDates("today", now));
  expect(periodNameOf({ from: "2026-06-25", to: "2026-07-01" }, now)).toBe("week");
  expect(periodNameOf({ from: "", to: "2026-07-01" }, now)).toBeUndefined();
});

test("a case is read from whatever shape it comes in", () => {
  // A string has no fields to read, so these values are fallbacks. The second argument is the
  // row's index, as map passes it in parseCentre, and keeps ids of nameless rows apart.
  expect(parseIssue("nonsense", 3)).toMatchObject({
    id: "issue-3",
    status: "open",
    severity: "review",
    title: "Расхождение без названия",
    duplicateCount: 1,
  });
  // Awkward spellings in one record: an actor given as the word "null" yields to the next key, the
  // zero-width space goes from the reason, a numeric id becomes text, and a file address with a
  // script scheme comes out empty. The difference is 20 000 − 30 000 = −10 000.
  const sale = parseIssue({
    state: "RECORDED",
    originalSeverity: "critical",
    action: "addon_sale.correct",
    detail: { before_total_minor: 30_000, after_total_minor: 20_000, reason: "ошибка\u200b в товаре" },
    evidence: { actorName: "null", actor_name: "Анна", city: "aksai" },
    resolution: { comment: "сверено", resolved_by: "Виктор", file_url: "javascript:alert(1)" },
    target: { city: "AKSAI", saleId: 7 },
  });
  expect(sale).toMatchObject({
    status: "resolved",
    severity: "critical",
    city: "aksai",
    deltaMinor: -10_000,
    actor: { name: "Анна" },
    reason: "ошибка в товаре",
    review: { reason: "сверено", actor: { name: "Виктор" }, fileUrl: "" },
    target: { route: "today", saleId: "7" },
  });
  // The case is in this queue by its status and in the critical one by its severity, so queue
  // counts may add up to more than the total.
  expect(isInQueue({ status: "submitted", severity: "critical" }, "review")).toBe(true);
});

test("a card's first change is the sum, in the money of the case's city", () => {
  const aksai = { code: "aksai", title: "Аксай", currency_code: "KZT", timezone: "Asia/Almaty" };
  // The sum is the last key here, yet its row must come first: sideOf moves keys that look like
  // sums to the front and leaves the others in their order.
  const before = { employee_name: "Елена", camera: "A", start_time: "12:30", revenueMinor: 4_290_050 };
  const issue = parseIssue({
    action: "work_day.shift_delete",
    city: "aksai",
    before,
    occurredAt: "2026-07-15 20:05:00",
  });
  expect(issueRows(issue, [aksai])[0]).toMatchObject({ label: "Сбор", after: "удалено" });
  // 4 290 050 hundredths are 42 900,50. The sign is a true minus, not a hyphen.
  expect(minorMoney(-4_290_050, issue, [aksai]).replace(/\s/g, " ")).toBe("−42 900,50 ₸");
  // The stamp names no zone and is read as UTC: 20:05 on the 15th is 01:05 on the 16th in the
  // city, five hours ahead. The date is therefore dropped for business date 16 and shown for 15.
  expect(changedText({ ...issue, businessDate: "2026-07-16" }, [aksai])).toBe("Изменено в 01:05");
  expect(changedText({ ...issue, businessDate: "2026-07-15" }, [aksai])).toBe("Изменено 16.07.2026, 01:05");
});

test("a source that did not answer leaves nothing to decide on; a reply without a list is no empty list", () => {
  // One source that is not "available" clears both complete and actionable. A false canEdit
  // outweighs the explicit canResolve, because accessOf requires both.
  const { state, access } = parseCentre(
    { issues: [], capabilities: [{ code: "checks", status: "down" }], access: { canEdit: false, canResolve: true } },
    "critical",
  );
  expect([state.complete, state.actionable, access.canResolve]).toEqual([false, false, false]);
  expect(() => parseCentre({ ok: true }, "critical")).toThrow("без списка");
});

test("it first opens on the critical queue, with the address's other filters, and follows a later link", async () => {
  const { server, open } = await mountCentre("owner", "integrityFilter=resolved&integrityCity=severogorsk");
  const queryOf = () => server.switches.requests(LIST).at(-1)?.query;
  // The resolved queue in the address is set aside on first opening, but its city is kept. The
  // pattern cuts the path away, leaving the query to compare.
  expect(queryOf()).toBe(centreAddress({ ...ALL, city: "severogorsk" }).replace(/^[^?]*/, ""));
  expect(history.state).toEqual({ kept: true });
  find("[data-integrity-filter=review]").click();
  await open("home");
  await open("integrity");
  expect(queryOf()).toContain("status=review");
});

test("unreadable replies are errors, and later ones leave the list without its decisions", async () => {
  const { server, reload } = await mountCentre();
  const shown = cards().length;
  const sick = server.switches.garble(LIST);
  expect(await reload()).toBe(false);
  expect(textOf("#integrityState")).toContain("Показаны сохранённые данные");
  find("[data-integrity-toggle]").click();
  expect([cards().length, textOf(".integrity-none")]).toEqual([shown, "Обновите данные для действий"]);
  // Another period is another list with nothing loaded for it, so the error takes the place of the
  // content instead of standing beside old cards.
  find("[data-integrity-preset=yesterday]").click();
  await expect.poll(() => textOf("#integrityContent")).toContain("Не удалось загрузить расхождения");
  sick.off();
  find("[data-error-retry]").click();
  await expect.poll(() => textOf("#integrityContent")).not.toContain("Не удалось");
});

test("pages that were asked for stay through a quiet reload, and a probe reads one row", async () => {
  const { server, reload } = await mountCentre();
  // Ids run on from the offset, so joinPages finds no duplicates and 20 + 5 rows make 25 cards.
  const page = (offset: number, length: number) => ({
    ok: true,
    issues: Array.from({ length }, (_, index) => ({
      id: `case-${offset + index}`,
      severity: "critical",
      title: "Случай",
    })),
    summary: { total: 25, critical: 25, review: 0, resolved: 0, auto_hidden: 0 },
    pagination: { offset, total: 25, hasMore: offset === 0 },
  });
  // With status 200 this is simply a prepared answer. The patterns tell the pages apart by offset.
  server.switches.refuse({ path: /integrity-center.*offset=0/ }, 200, page(0, 20));
  server.switches.refuse({ path: /integrity-center.*offset=20/ }, 200, page(20, 5));
  await reload();
  find("[data-integrity-more]").click();
  await expect.poll(() => cards().length).toBe(25);
  expect(await reload()).toBe(true);
  expect(cards().length).toBe(25);

  const reads = server.switches.requests(LIST).length;
  // False means nothing new. The signature takes the first row and the counts, not the number of
  // rows, so a short read can match the longer list held.
  expect(await reload({ probe: true })).toBe(false);
  expect(
    server.switches
      .requests(LIST)
      .slice(reads)
      .map(({ query }) => /limit=\d+/.exec(query)?.[0]),
  ).toEqual(["limit=1"]);
});

test("an empty queue speaks of no discrepancies only while none waits in another one", async () => {
  const { server, reload } = await mountCentre();
  const none = { critical: 0, review: 0, resolved: 0, auto_hidden: 0 };
  // The summary carries no total, so parseCentre falls back on the empty list and gets zero.
  const shown = async (summary: Partial<typeof none>) => {
    const reply = { ok: true, issues: [], summary: { ...none, ...summary } };
    const empty = server.switches.refuse(LIST, 200, reply);
    await reload();
    empty.off();
    return textOf("#integrityContent strong");
  };
  expect(await shown({ review: 3 })).toBe("По фильтру ничего нет");
  // Resolved and hidden cases wait for nobody, so they do not hold back the plain message.
  expect(await shown({ resolved: 3, auto_hidden: 1 })).toBe("Расхождений нет");
});

test("without a network the saved list keeps its decisions", async () => {
  const { open, setOnline, toasts } = await mountCentre();
  const shown = cards().length;
  // The list must be saved before the network goes, or there would be nothing to show offline.
  await expect.poll(() => globalThis.TarkelOfflineOperations?.whenReadSaved(centreAddress(ALL))).toBe(true);
  setOnline(false);
  await open("home");
  await open("integrity");
  expect([cards().length, textOf("#integrityState")]).toEqual([
    shown,
    expect.stringContaining("Показаны сохранённые данные"),
  ]);
  const id = await decide("quick", "Сверено с кассой");
  await expect.poll(() => textOf(`[data-integrity-issue="${id}"]`)).toContain("Ожидает проверки сервером");
  expect(toasts).toContain("Предложение сохранено на устройстве · ждёт подтверждения сервера");
  setOnline(true);
  await expect.poll(() => countOf("resolved")).toBe(1);
});

test("a decision waits for the server's proof, then moves the case; the same one can be made again later", async () => {
  const { server, toasts } = await mountCentre();
  const [critical, resolved] = [countOf("critical"), countOf("resolved")];
  const slow = server.switches.hold(DECISION);
  const id = await decide("resolve", "Сверено с кассой");
  await expect.poll(() => textOf(`[data-integrity-issue="${id}"]`)).toContain("Ожидает проверки сервером");
  // While the answer is held back, the counts must not move: afterReview describes a confirmed
  // decision.
  expect(countOf("critical")).toBe(critical);
  slow.off();
  await expect.poll(() => [countOf("critical"), countOf("resolved")]).toEqual([critical - 1, resolved + 1]);
  expect(cards().map((card) => card.dataset.integrityIssue)).not.toContain(id);
  // It has waited for nothing but the server's answer.
  expect(toasts).toEqual(["Расхождение закрыто и осталось в истории"]);

  find("[data-integrity-filter=resolved]").click();
  await expect.poll(() => cards().map((card) => card.dataset.integrityIssue)).toEqual([id]);
  await decide("reopen", "Касса другая");
  expect(document.querySelector("#dangerActionDialog input[type=file]")).toBeNull();
  await expect.poll(() => countOf("resolved")).toBe(resolved);
  // Resolving and reopening the same case are separate decisions, so no key may occur twice.
  const keys = server.switches.requests(DECISION).map(({ body }) => body.clientKey);
  expect(new Set(keys).size).toBe(keys.length);
});

test("a refused decision leaves the dialog with its words, and is repeated under its key", async () => {
  const { server, toasts } = await mountCentre();
  // Refused once only; the second submission reaches the ordinary answer.
  server.switches.refuse({ ...DECISION, times: 1 }, 409, { ok: false, error: "Случай уже разобран" });
  await decide("resolve", "Сверено с кассой");
  await expect.poll(() => toasts).toEqual(["Случай уже разобран"]);
  expect(find<HTMLTextAreaElement>("dialog[open] textarea").value).toBe("Сверено с кассой");
  const critical = countOf("critical");
  // The button is busy until the refusal has been dealt with, so the repeat waits for it to be
  // released.
  await expect.poll(() => find("dialog[open] [type=submit]").ariaBusy).toBeNull();
  find("dialog[open] [type=submit]").click();
  await expect.poll(() => countOf("critical")).toBe(critical - 1);
  // An unchanged retry keeps its key, which marks both requests as the same decision.
  const [first, second] = server.switches.requests(DECISION).map(({ body }) => body.clientKey);
  expect(second).toBe(first);
});

test("a regional manager sends a review, and an observer only looks", async () => {
  await mountCentre("regional");
  const id = await decide("submit", "Фотограф ошибся");
  await expect.poll(() => textOf(`[data-integrity-issue="${id}"]`)).toContain("Отправлено Леранту и Зорвике");
  // A submitted case stays in the list, but its status is no longer open or reopened, so mayReview
  // denies a second submission.
  await expect.poll(() => document.querySelector(".integrity-none")?.textContent?.trim()).toBe("Ожидает решения");
  await mountScreen("integrity", "observer");
  find("[data-integrity-toggle]").click();
  expect(textOf(".integrity-none")).toBe("Только просмотр");
});

test("a case names whose record it is and which one, but nothing twice", () => {
  // Parts the title already contains are left out; what remains is joined with a middle dot.
  const nameOf = (issue: object) => recordNameOf(parseIssue({ title: "Расход после отправки денег", ...issue }));
  expect(nameOf({ entity: "Расход" })).toBe("");
  expect(nameOf({ entity: "Расход", target: { recordLabel: "Такси" } })).toBe("Такси");
  expect(nameOf({ subject: "Олег Тихонов", target: { recordLabel: "Yongnuo" } })).toBe("Олег Тихонов · Yongnuo");
  expect(nameOf({ title: "Не вернул: Олег Тихонов", subject: "Олег Тихонов", target: { recordLabel: "A58" } })).toBe(
    "A58",
  );
});

test("what is known of a missing record leaves with the city, the day or the screen that it speaks of", async () => {
  const { host } = await mountScreen("today", "owner");
  const panel = () => document.querySelector("#integrityTargetSnapshot");
  const issue = parseIssue({ title: "Удалён выход со сбором", city: "severogorsk" });
  // Each departure starts from a panel shown afresh. Leaving the screen comes last, because the
  // other two take place on the day's screen.
  const departures = {
    day: () => globals.openBusinessDate(addDaysIso(host.state.date, -1)),
    city: () => host.city.select("primorsk"),
    screen: () => host.navigate("history"),
  };
  for (const [name, leave] of Object.entries(departures)) {
    showSnapshot(host, issue, true);
    expect(panel(), name).not.toBeNull();
    await leave();
    await expect.poll(panel, { message: name }).toBeNull();
  }
});
