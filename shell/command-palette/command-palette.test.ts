/*
 * Runs the command palette on its real markup, with `fetch`, the dialogs, the toasts and the city
 * switch replaced. The palette is bound once and shared by the tests, so each of them starts from
 * a reset `state` and address and closes the palette at its end. Keys go to whatever has the
 * focus, as on a real page, and the outcome is read mostly from the address, the rows and the
 * calls. The clock is fake, so the pause before a search passes only through `pass`.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { SearchResult } from "../../contracts/search";
import { find, showPartials } from "../../page/page.fixture.ts";
import { setCurrentCity } from "../city-shell/city-change";
import { isReadOnly } from "../observer-mode";
import { visits } from "../routing/visits";
import { state } from "../state";
import { showToast } from "../toast/toast";
import { openSearch, setupCommandPalette } from "./index";
import { navigateRoute, openSearchResult, searchList } from "./navigation";
import { closeSearch } from "./overlays";
import { bindCommandPalette, openHotkeysHelp } from "./palette";

vi.mock("../city-shell/city-change");
vi.mock("../observer-mode");
vi.mock("../toast/toast");

const ANNA: SearchResult = { type: "employee", label: "Анна <b>", city: "primorsk", target: { kind: "employee" } };

/** The body is handed over as it is, so that nothing here waits for a real stream while the clock is fake. */
const reply = (body: object, status = 200) => ({ ok: status === 200, status, json: async () => body }) as Response;
/**
 * Besides the results, the reply reports 12 more tasks, which show up as a closing row only where
 * tasks were found.
 */
const found = (...results: SearchResult[]) => reply({ ok: true, results, more: { task: 12 } });
const request = vi.fn<typeof fetch>();
const dialogs = { openExpenseDialog: vi.fn(), openEmployeeDialog: vi.fn() };

const texts = (selector: string) => [...document.querySelectorAll(selector)].map((node) => node.textContent.trim());
/**
 * Covers both kinds of selected row, a result with its label and the retry row, whose text sits in
 * a button.
 */
const selected = () => texts('.cmdk-item[aria-selected="true"] :is(.cmdk-label, button)');
const route = () => location.hash.slice(1);
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/**
 * Dispatched at the focused element and left to bubble, so a test that moves the focus also
 * decides whether a key counts as typing.
 */
function press(key: string, init: KeyboardEventInit = {}): void {
  document.activeElement?.dispatchEvent(
    new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...init }),
  );
}

/**
 * Replaces the whole text and fires a single input event, so "щук" is one change and not three.
 */
async function type(text: string): Promise<void> {
  await openSearch();
  find<HTMLInputElement>("#cmdkInput").value = text;
  find("#cmdkInput").dispatchEvent(new Event("input"));
}

// The extra field and dialog stand for the rest of the page: something to give the focus back to,
// and something modal that lies over the shortcuts.
beforeAll(async () => {
  await showPartials("command-palette");
  document.body.insertAdjacentHTML("beforeend", '<input id="teamSearch"><dialog></dialog>');
  setupCommandPalette();
  bindCommandPalette();
});

beforeEach(() => {
  vi.useFakeTimers();
  const cities = [
    { code: "severogorsk", title: "Северогорск" },
    { code: "primorsk", title: "Приморск" },
  ];
  Object.assign(state, {
    profile: { id: 3, role: "manager" },
    cities,
    route: "today",
    portalMode: false,
  });
  // `replaceState` fires no hashchange, so clearing the address does not close anything by itself.
  history.replaceState(null, "", "#");
  // The reset takes away the answer of `request` too, so the default answer has to follow it.
  vi.resetAllMocks();
  request.mockImplementation(async () => found(ANNA));
  for (const [name, value] of Object.entries({ ...dialogs, fetch: request })) vi.stubGlobal(name, value);
});

// Leftover timers run while the clock is still fake, so none of them reaches into the next test.
afterEach(async () => {
  closeSearch();
  find("#teamSearch").blur();
  vi.runAllTimers();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  // The new address is told of only now, and would close the next test's
  await new Promise((resolve) => setTimeout(resolve));
});

// Enter runs the best match for "сбор", which has to open "today" without calling the expense
// dialog.
test("new takings are led to the workday, where they are entered, and into no expense", async () => {
  await type("сбор");
  press("Enter");
  expect([route(), dialogs.openExpenseDialog.mock.calls]).toEqual(["today", []]);
});

test("an observer is offered nothing to create", async () => {
  await type("нов");
  const labels = texts(".cmdk-label");
  // The palette is closed and opened again, so that the second list is built for the observer. The
  // first list shows that "нов" does find "Новый расход" for others.
  closeSearch();
  vi.mocked(isReadOnly).mockReturnValue(true);
  await type("нов");
  const observers = texts(".cmdk-label");
  expect([labels.includes("Новый расход"), observers.filter((label) => label.startsWith("Нов"))]).toEqual([true, []]);
});

test("it offers the screens that the person may see, the cities and the actions", async () => {
  await openSearch();
  expect(texts(".cmdk-group-title")).toEqual(["Переход", "Город", "Действие"]);
  const labels = texts(".cmdk-label");
  // Row 11 is the last screen, 12 and 13 are the two cities, and 14 is the first action, so the
  // slice spans both borders between the groups.
  expect(labels.slice(11, 15)).toEqual(["История β", "Северогорск", "Приморск", "Новый лид"]);
  expect(labels.at(-1)).toBe("Показать горячие клавиши");
  // A manager may not open "dir": the call answers false, and the address holds only "tasks".
  expect([navigateRoute("dir"), navigateRoute("tasks"), route()]).toEqual([false, true, "tasks"]);
});

test("the keys walk round the matches, Enter runs one, and the focus goes back", async () => {
  find("#teamSearch").focus();
  await type("сот");
  expect(texts(".cmdk-label")).toEqual(["Сотрудники", "Новый сотрудник", "Найти сотрудника"]);
  // From the first of three rows ArrowUp wraps to the third and Tab wraps back to the first. End
  // and Home jump to the ends, and ArrowDown stops at the second, which Enter then runs.
  const walk = ["ArrowUp", "Tab", "End", "Home", "ArrowDown"].flatMap((key) => {
    press(key);
    return selected();
  });
  expect(walk).toEqual(["Найти сотрудника", "Сотрудники", "Найти сотрудника", "Сотрудники", "Новый сотрудник"]);
  press("Enter");
  expect([route(), dialogs.openEmployeeDialog.mock.calls, document.activeElement?.id]).toEqual([
    "team",
    [[]],
    "teamSearch",
  ]);
});

test("a row that was chosen stays so when the records come, and a new query begins at the first", async () => {
  await type("сот");
  press("ArrowDown");
  // After the pause of 150 ms Anna joins the three commands. The second row stays selected,
  // although the list was drawn again.
  await pass(150);
  expect([texts(".cmdk-label").length, selected()]).toEqual([4, ["Новый сотрудник"]]);
  await type("сотр");
  expect(selected()).toEqual(["Сотрудники"]);
});

test("a person comes before commands that hardly match, and an early Enter waits for them", async () => {
  const reveal = vi.fn(() => find("#teamSearch").focus());
  vi.spyOn(visits, "openScreen").mockReturnValue({ open() {}, reveal });
  vi.mocked(setCurrentCity).mockResolvedValue(true);
  await type("анна");
  await pass(150);
  expect(texts(".cmdk-label").slice(0, 2)).toEqual([ANNA.label, "Новая позиция инвентаря"]);
  closeSearch();

  await type("анна");
  // Enter comes before the reply. The palette stays open and the address empty until the records
  // arrive, and then the person is opened, not the weak match among the commands.
  press("Enter");
  expect([route(), find("#cmdkOverlay").hidden]).toEqual(["", false]);
  await pass(150);
  expect([route(), find("#cmdkOverlay").hidden]).toEqual(["team", true]);
  await vi.waitFor(() => expect(reveal).toHaveBeenCalled());

  request.mockImplementation(async () => found());
  await type("анна");
  press("Enter");
  await pass(150);
  // Nothing was found this time, so the waiting Enter runs no command. The address still reads
  // "team" from the step before.
  expect([route(), selected()]).toEqual(["team", ["Новая позиция инвентаря"]]);
});

test("a shift that was found is shown on its day", async () => {
  const reveal = vi.spyOn(visits, "reveal").mockResolvedValue(true);
  // The result leads to the workday of its own date: `state.date` becomes 2026-07-16, and the
  // screen is asked to reveal shift 7.
  await openSearchResult({ type: "shift", target: { kind: "work-day", date: "2026-07-16", id: 7 } });
  await pass(0);
  await vi.waitFor(() => expect(reveal).toHaveBeenCalledWith({ kind: "shift", id: 7 }));
  expect([route(), state.date]).toEqual(["today", "2026-07-16"]);
});

test("neither the palette nor the list of hotkeys stays open over another screen", async () => {
  const shown = () => ["#cmdkOverlay", "#hotkeysOverlay"].map((overlay) => !find(overlay).hidden);
  await openSearch();
  const before = shown();
  // The event alone has to close the overlays; the address need not really change.
  dispatchEvent(new HashChangeEvent("hashchange"));
  const after = shown();
  openHotkeysHelp();
  dispatchEvent(new HashChangeEvent("hashchange"));
  expect([before, after, shown()]).toEqual([
    [true, false],
    [false, false],
    [false, false],
  ]);
});

test("a command that fails says so", async () => {
  vi.mocked(setCurrentCity).mockRejectedValue(new Error("broken"));
  // The city is found by its code, though its title is written "Приморск".
  await type("primorsk");
  press("Enter");
  await pass(0);
  expect(showToast).toHaveBeenCalledWith("Не удалось выполнить действие", "error");
});

test("one request leaves per pause, and the reply to an older query is dropped", async () => {
  const replies: ((response: Response) => void)[] = [];
  request.mockImplementation(() => new Promise((resolve) => replies.push(resolve)));
  // One letter asks for nothing even after 500 ms, and "щу" is replaced after 100 ms, before its
  // pause is over. Only "щук" and "щука" rest for 150 ms, and the later request aborts the
  // earlier.
  for (const [text, ms] of [
    ["щ", 500],
    ["щу", 100],
    ["щук", 150],
    ["щука", 150],
  ] as const) {
    await type(text);
    await pass(ms);
  }
  expect(request.mock.calls.map(([url, init]) => [decodeURI(String(url)), init?.signal?.aborted])).toEqual([
    ["/api/search?q=щук&city=severogorsk", true],
    ["/api/search?q=щука&city=severogorsk", false],
  ]);
  expect(texts(".cmdk-loading")).toEqual(["Поиск по данным…"]);

  // The newer reply comes first and the older one after it, which must not replace the rows.
  replies[1]?.(found(ANNA, { type: "task", label: "Щука" }, ANNA));
  replies[0]?.(found({ label: "устарело" }));
  await pass(0);
  // Rows keep the order of the reply, and a heading is repeated when the kind changes back. The 12
  // further tasks are mentioned right after the task that was found.
  expect(texts(".cmdk-group-title, .cmdk-label, .cmdk-rest").join()).toBe(
    "Сотрудники,Анна <b>,Прочее,Щука,Ещё 12: добавь слово или город,Сотрудники,Анна <b>",
  );
});

// The third row is a reply with status 200 whose body says `ok: false`, so the status alone does
// not decide.
test.each([
  [reply({}, 401), "Сессия истекла."],
  [reply({}, 403), "Нет доступа к поиску."],
  [reply({ ok: false }), "Сервер не выполнил поиск."],
  [new DOMException("", "AbortError"), "Поиск отменён."],
  [new TypeError("Нет сети"), "Не удалось загрузить результаты."],
])("the failure %o reads «%s», and its retry row searches again", async (failure, words) => {
  // Fails only once; the retry gets the default reply with Anna.
  request.mockImplementationOnce(async () => {
    if (failure instanceof Error) throw failure;
    return failure;
  });
  await type("щука");
  await pass(150);
  expect([texts(".cmdk-empty"), selected()]).toEqual([[expect.stringContaining(words)], ["Повторить поиск"]]);
  press("Enter");
  await pass(150);
  expect(selected()).toEqual([ANNA.label]);
});

test("what was found under other rights is neither opened nor shown", async () => {
  await type("щука");
  await pass(150);
  // The same person with one more right is enough to make the results outdated, so Enter leaves
  // the address empty.
  state.profile = { id: 3, role: "manager", can_approve: true };
  press("Enter");
  state.profile = { id: 4, role: "manager" };
  await pass(150);
  expect([route(), texts(".cmdk-label, .cmdk-empty")]).toEqual([
    "",
    ["Аккаунт или права изменились. Повторите поиск."],
  ]);

  // Without an id nobody can be confirmed as the owner of the results, so no request leaves: the
  // count stays at the one from the beginning.
  state.profile = { role: "manager" };
  press("Enter");
  await pass(150);
  expect(texts(".cmdk-empty")).toEqual(["Не удалось подтвердить аккаунт. Обновите профиль и повторите поиск."]);
  expect(request).toHaveBeenCalledOnce();
});

// In the last row the switch would answer false, yet the person is opened, since "aksai" is not
// among the cities to switch to. The refusal in the second row does stop it.
test.each([
  ["a city that is switched to", "primorsk", true, "team", [{ kind: "search", text: "Анна <b>" }]],
  ["a city whose switch is refused", "primorsk", false, "", []],
  ["a city outside the person's list", "aksai", false, "team", [{ kind: "search", text: "Анна <b>" }]],
])("a person of %s", async (_name, city, switched, opened, shown) => {
  const reveal = vi.fn(() => find("#teamSearch").focus());
  vi.spyOn(visits, "openScreen").mockReturnValue({ open() {}, reveal });
  vi.mocked(setCurrentCity).mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    return switched;
  });
  // Not awaited, because the switch takes 500 ms of the fake clock, which only the next line lets
  // pass.
  openSearchResult({ ...ANNA, city });
  await pass(1000);
  if (opened) await vi.waitFor(() => expect(reveal).toHaveBeenCalled());
  expect([route(), reveal.mock.calls.flat()]).toEqual([opened, shown]);
});

test("a search waits for the router to hear of the new address, however late that is", async () => {
  const reveal = vi.fn(() => find("#teamSearch").focus());
  const screen = { open() {} };
  // The screen learns to reveal only when the hashchange event arrives. A search that asked the
  // screen straight after setting the address would find no `reveal`.
  addEventListener("hashchange", () => Object.assign(screen, { reveal }), { once: true });
  vi.spyOn(visits, "openScreen").mockReturnValue(screen);
  searchList("leads");
  await vi.waitFor(() => expect(reveal).toHaveBeenCalledWith({ kind: "search" }));
});

// A step is a key, a key with its physical code after a colon, or a pause in milliseconds.
// "п:KeyG" is the G key on the Russian layout, and 1200 is a wait that outlasts the chord.
test.each<[string, (string | number)[], string]>([
  ["opens its screen", ["g", "d"], "today"],
  ["works on the Russian layout", ["п:KeyG", "в:KeyD"], "today"],
  ["ends with a letter that names nothing", ["g", "x", "d"], ""],
  ["ends with Shift", ["g", "Shift", "D:KeyD"], ""],
  ["runs out", ["g", 1200, "d"], ""],
])("the chord %s", async (_name, steps, opened) => {
  for (const step of steps) {
    const [key = "", code] = String(step).split(":");
    if (typeof step === "number") await pass(step);
    else press(key, { code });
  }
  expect(route()).toBe(opened);
});

test("a field keeps its letters but not Ctrl+K; a dialog and the cabinet keep everything", () => {
  function outcome() {
    for (const key of ["g", "d", "?"]) press(key);
    press("л", { code: "KeyK", ctrlKey: true });
    // `closeSearch` answers whether the palette was open, and closes it for the next round. The
    // array therefore reads: address, hotkeys hidden, palette had opened.
    return [route(), find("#hotkeysOverlay").hidden, closeSearch()];
  }
  find("#teamSearch").focus();
  // In a field "g", "d" and "?" stay text, but Ctrl+K opens the palette, recognised by its code
  // although the key types "л".
  expect(outcome()).toEqual(["", true, true]);
  find<HTMLDialogElement>("dialog").showModal();
  expect(outcome()).toEqual(["", true, false]);
  find<HTMLDialogElement>("dialog").close();
  find("#teamSearch").blur();
  state.portalMode = true;
  expect(outcome()).toEqual(["", true, false]);
});
