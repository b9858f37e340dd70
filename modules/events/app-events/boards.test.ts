/*
 * Sends clicks, keys, input and pointer events to painted screen fragments and checks which
 * controller functions they reach and what the shared `state` holds afterwards. Each test paints
 * with `show`, sets replies by function name in `answers` before the event that needs them, then
 * compares `calls` (names with arguments) or `called()` (names alone). Where whole lists are
 * compared, an extra call or another order fails.
 */
import { describe, expect, it } from "vitest";
import { rememberedViews } from "../../../lib/screen/remembered-views";
import { startInProcess } from "../../../server/in-process";
import { answers, called, calls, click, enter, find, press, settled, show, state } from "./events.fixture";

describe("summary", () => {
  const DAY = `<div class="sumb-trow" data-date="2026-07-03"><b class="sc-sel"></b><button></button></div>`;

  it("a step over the turn of the year aborts the read in flight and forgets the old month before it loads", async () => {
    const read = new AbortController();
    Object.assign(state, { summaryMonth: "2026-01", _summaryAbortController: read, summaryLoading: true });
    state.summaryMarksByCity = { primorsk: { "2026-01-05": true } };
    let seenByLoad: unknown;
    // Takes its snapshot at the moment of the call, since a look afterwards could not show that
    // the abort and the reset came before the load.
    answers.set("loadSummary", () => {
      seenByLoad = [state.summaryMonth, state.summaryMarksByCity, state.summaryLoading, read.signal.aborted];
    });
    show("summaryPage", "<button data-sumb-prev></button>");
    await click("[data-sumb-prev]");
    expect([calls, seenByLoad]).toEqual([[["loadSummary", true]], ["2025-12", {}, false, true]]);
  });

  it("steps from the current month while none is chosen, and ignores the month already shown", async () => {
    show("summaryPage", `<button data-sumb-next></button><select id="summaryMonthSelect"><option>2026-08</select>`);
    // With no `summaryMonth` set, the step starts from July 2026 and gives 2026-08. Choosing that
    // month again changes nothing, hence a single `loadSummary`.
    await click("[data-sumb-next]");
    await enter("#summaryMonthSelect", "2026-08");
    expect([state.summaryMonth, called()]).toEqual(["2026-08", ["loadSummary"]]);
  });

  // `isMark` is the answer of `handleShipmentClick`: `true` means that it took the click, so the
  // day does not toggle. In the last row it declines, and a button still leaves the day alone.
  it.each([
    ["a money cell with Shift", ".sc-sel", { shiftKey: true }, false, "sumbToggleCell"],
    ["a plain click on it", ".sc-sel", {}, false, "sumbToggleDay"],
    ["a shipment mark in the row", ".sc-sel", {}, true, "handleShipmentClick"],
    ["another button of the row", "main button", {}, false, "handleShipmentClick"],
  ])("%s", async (_case, target, keys, isMark, last) => {
    answers.set("handleShipmentClick", () => isMark);
    show("summaryPage", DAY);
    await click(target, keys);
    expect(called().at(-1)).toBe(last);
  });

  it("keeps at most one table cell selected", async () => {
    show(
      "summaryPage",
      `<table><tbody id="summaryBody"><tr><td id="a"><td id="b"><td><input class="comment-edit"></table>`,
    );
    const selected = [];
    // `#a` selects a, `#b` moves the selection, the comment field leaves b selected, and the
    // second click on `#b` clears it.
    for (const target of ["#a", "#b", ".comment-edit", "#b"]) {
      await click(target);
      selected.push([...document.querySelectorAll(".is-selected")].map(({ id }) => id));
    }
    expect(selected).toEqual([["a"], ["b"], ["b"], []]);
  });
});

describe("the way to a city's day", () => {
  // A refused city leaves the date unopened and the hash at `#start`. The last two rows do not
  // call `selectCity`, so their `false` has no effect.
  it.each([
    [
      "homePage",
      'data-homeb-today-city="aksai" data-homeb-date="2026-07-10"',
      true,
      ["selectCity", "openBusinessDate"],
      "#today",
    ],
    ["homePage", 'data-homeb-today-city="aksai" data-homeb-date="2026-07-10"', false, ["selectCity"], "#start"],
    ["dirPage", 'data-dirb-go-day="primorsk" data-dirb-go-date="2026-07-10"', false, ["openBusinessDate"], "#today"],
    ["summaryPage", 'data-sumb-goto="2026-07-10"', false, ["handleShipmentClick", "openBusinessDate"], "#today"],
  ])("%s, %s, city accepted: %s", async (screen, marks, isAccepted, expected, fragment) => {
    answers.set("selectCity", async () => isAccepted);
    // Checked inside the stub to pin the order: the date is opened first, and the hash changes
    // only after that.
    answers.set("openBusinessDate", (date) => expect([date, location.hash]).toEqual(["2026-07-10", "#start"]));
    show(screen, `<button ${marks}></button>`);
    await click("main button");
    expect([called(), location.hash]).toEqual([expected, fragment]);
  });
});

it("home: the click that closes the limit menu still reaches its city", async () => {
  state.myDay = { team: { onShift: 4 } };
  show(
    "homePage",
    `<div class="homeb-limit-wrap"><button data-homeb-best-menu></button><p></p></div><b data-homeb-city="aksai"></b>`,
  );
  // The first click opens the menu, the paragraph lies inside its wrap, and the click on the city
  // closes it and opens the drill. Three clicks leave only two repaints.
  for (const target of ["[data-homeb-best-menu]", "main p", "[data-homeb-city]"]) await click(target);
  const repaint = ["renderHomebOnShift", { onShift: 4 }];
  expect([state._homebBestLimitOpen, calls]).toEqual([false, [repaint, repaint, ["openHomebCityDrill", "aksai"]]]);
});

describe("director", () => {
  it("unfolds the active days and today, and folds the hidden ones too", async () => {
    // Days 01, 03 and 04 count as active, the last by a negative `transfer`; 02 has only a zero.
    // The entry of 2026-07-16 has no figures and is unfolded as today.
    const days = [
      { date: "01", oborot: 5 },
      { date: "02", oborot: 0 },
      { date: "03", openCities: ["aksai"] },
      { date: "04", transfer: -1 },
    ];
    state.dirSummary = { days: [...days, { date: "2026-07-16" }] };
    // Day 02 starts unfolded though it is not active: the first click keeps it, the second empties
    // the whole set, and the third does not bring it back.
    state._dirbOpen = new Set(["02"]);
    show("dirPage", "<button data-dirb-expand-all></button>");
    await click("main button");
    expect(state._dirbOpen).toEqual(new Set(["01", "02", "03", "04", "2026-07-16"]));
    await click("main button");
    expect(state._dirbOpen).toEqual(new Set());
    await click("main button");
    expect(state._dirbOpen?.has("02")).toBe(false);
  });

  // The two given shares make 66.6, so 33.3 gives 99.9, 33,4 with a decimal comma gives 100, and
  // 33.41 gives 100.01, already marked bad. An empty field counts as zero.
  it.each([
    ["33.3", "Σ 99,9% — не 100%", true],
    ["33,4", "Σ 100%", false],
    ["33.41", "Σ 100,01% — не 100%", true],
    ["", "Σ 66,6% — не 100%", true],
  ])("a third owner's share of %j beside two of 33.3 reads %s", async (typed, line, isBad) => {
    answers.set("dirPartners", () => [
      { key: "a", pct: 0.333 },
      { key: "b", label: "Борис", pct: 0.333 },
    ]);
    show(
      "dirPage",
      `<div id="dirbPartners"><button data-dirb-pedit-toggle></button><button data-dirb-pedit-add></button>
      <button data-dirb-pedit-del="7"></button><input data-dirb-pedit-pct="2"><p class="dirb-pedit-sum"></p></div>`,
    );
    // The draft starts with the two partners, `add` appends an unnamed third at index 2, and `del`
    // with the absent index 7 must remove nothing.
    for (const action of ["toggle", "add", "del"]) await click(`[data-dirb-pedit-${action}]`);
    await enter("main input", typed, "input");
    expect([find("main p").textContent, find("main p").matches(".is-bad")]).toEqual([line, isBad]);
    expect(state._dirbPartnersDraft?.map(({ label }) => label)).toEqual(["a", "Борис", ""]);
  });

  it("deletes an expense only after the question", async () => {
    show(
      "dirPage",
      `<button data-dir-expense-delete="9" data-dir-expense-amount="500" data-dir-expense-comment="такси"></button>`,
    );
    // Refused first, then confirmed: the question comes both times, the deletion once.
    for (const agrees of [false, true]) {
      answers.set("askConfirm", async () => agrees);
      await click("main button");
    }
    const question = ["askConfirm", "Удалить дир-расход (500 ₽ · такси)? Это изменит дележ владельцев."];
    expect(calls).toEqual([question, question, ["deleteDirExpense", "9"]]);
  });

  it("draws the comparison again even when the previous month cannot be read", async () => {
    // The first `renderDir` precedes this read and the second follows it, despite the rejection.
    answers.set("ensureDirPrev", () => Promise.reject(new Error("offline")));
    show("dirPage", `<input type="checkbox" id="dirCompare">`);
    await click("#dirCompare");
    expect([called(), rememberedViews().dirCompare]).toEqual([["renderDir", "ensureDirPrev", "renderDir"], true]);
  });
});

// The number of stored keys is also the expected number of calls: one for a choice that takes
// effect at the first click, none for `{}`. `localStorage` is compared whole, so a stray key fails
// too.
it.each([
  ["dirPage", 'data-dir-density="compact"', { "tq:dir:density": "compact" }],
  ["dirPage", 'data-dirb-metric="net"', { "tq:dirb:drillmetric": "net" }],
  ["teamPage", 'data-tmb-mode="rank"', { "tq:tmb:mode": "rank" }],
  ["teamPage", 'data-tmb-mode="dir"', {}],
  ["teamPage", 'data-tmb-rankmetric="growth"', { "tq:tmb:rankmetric": "growth" }],
  ["teamPage", 'data-tmb-rankmetric="height"', {}],
])("%s: %s chosen twice is stored and drawn only if it changes something", async (screen, mark, stored) => {
  show(screen, `<button ${mark}></button>`);
  await click("main button");
  await click("main button");
  expect([{ ...localStorage }, calls.length]).toEqual([stored, Object.keys(stored).length]);
});

describe("team", () => {
  it("a card opens by key for those who may analyse, but never from its own buttons", () => {
    const employee = { id: "7", full_name: "", phone: "", telegram: "", status: "", level_code: "", avatar_version: 0 };
    state.employees = [employee];
    show("teamPage", `<div class="team-card analyzable" data-emp-id="7"><i data-team-action></i></div>`);
    answers.set("canSeeAnalytics", () => false);
    press(".team-card", "Enter");
    answers.set("canSeeAnalytics", () => true);
    expect([press("[data-team-action]", " "), press(".team-card", " ")]).toEqual([false, true]);
    // A single entry proves that neither Enter without the right nor the space on the inner button
    // opened anything.
    expect(calls).toEqual([["openEmployeeAnalytics", employee]]);
  });

  const REPORT = "Фото из Telegram: +2 загружено · без фото/приват 3 · не в боте 0";
  // The hint to repeat appears at a `batch` of 60, not at 59. The replies carry no third count, so
  // the report ends in 0. A refusal shows the server's error text instead of the counts.
  it.each([
    [200, { ok: true, batch: 59 }, [REPORT]],
    [200, { ok: true, batch: 60 }, [`${REPORT} · повтори для следующей партии`]],
    [403, { ok: false, error: "Нет доступа" }, ["Нет доступа", "error"]],
  ])("the photo sync answered %i %j gives its button back", async (status, reply, toast) => {
    show("teamPage", `<button id="syncTgAvatarsButton"><span>Фото</span></button>`);
    const button = find<HTMLButtonElement>("main button");
    const looks = () => [button.disabled, button.textContent];
    answers.set("fetchScoped", async () => new Response(null, { status }));
    answers.set("readJsonSafe", async () => ({ updated: 2, no_photo: 3, ...reply }));
    // The busy look is read in the same turn, before the stubbed replies can resolve; the old look
    // returns later, hence the poll.
    button.click();
    expect(looks()).toEqual([true, "Загрузка…"]);
    await expect.poll(looks).toEqual([false, "Фото"]);
    expect(calls).toContainEqual(["showToast", ...toast]);
    expect(called().includes("loadTeam")).toBe(reply.ok);
  });

  it("the photo sync asks the server for the current city and reports its counts", async () => {
    const request = startInProcess().connect("manager");
    show("teamPage", `<button id="syncTgAvatarsButton"><span>Фото</span></button>`);
    answers.set("currentCity", () => "severogorsk");
    answers.set("fetchScoped", (path, init) => request(String(path), Object(init)));
    answers.set("readJsonSafe", (response) => response instanceof Response && response.json());
    await click("main button");
    // `loadTeam` comes last, right after the toast, so once it is seen the toast is the last entry
    // but one.
    await expect.poll(called).toContain("loadTeam");
    expect(calls.at(-2)?.[1]).toMatch(/^Фото из Telegram: \+0 загружено · без фото\/приват [1-9]\d* · не в боте \d+$/);
  });
});

describe("analysis", () => {
  // An open lab keeps the click from both handlers. Otherwise `aj2HandleClick` is asked first, and
  // `pbGotoPoint` on the outer element follows only if that answers `false`.
  it.each([
    [true, false, []],
    [false, true, ["aj2HandleClick"]],
    [false, false, ["aj2HandleClick", "pbGotoPoint"]],
  ])("lab open: %s, taken by the board: %s", async (isLab, isTaken, expected) => {
    answers.set("analysisBetaLabRouteActive", () => isLab).set("aj2HandleClick", () => isTaken);
    show("overviewContent", `<div data-pb-goto="Мост"><button data-abl-scroll="x"></button></div>`);
    await click("main button");
    expect(called()).toEqual(expected);
  });

  it("the caret survives a board that draws a new search field", async () => {
    // Every draw puts a new input in place of the old one, so focus and caret are lost unless the
    // handler carries them over.
    const draw = () => show("overviewContent", `<input id="pbSearch" value="${state.pointsBetaSearch}">`);
    answers.set("renderPointsBeta", draw);
    state.pointsBetaSearch = "мост";
    draw();
    find<HTMLInputElement>("#pbSearch").setSelectionRange(2, 2);
    find("#pbSearch").dispatchEvent(new Event("input", { bubbles: true }));
    expect([document.activeElement?.id, find<HTMLInputElement>("#pbSearch").selectionStart]).toEqual(["pbSearch", 2]);
  });

  it("holds the current month as none", async () => {
    state.route = "points";
    show("overviewContent", "<select data-analysis-month><option>2026-07<option>2026-06</select>");
    await enter("main select", "2026-06");
    expect(state.analysisMonth).toBe("2026-06");
    await enter("main select", "2026-07");
    expect([state.analysisMonth, called()]).toEqual([null, ["loadPoints", "loadPoints"]]);
  });

  // Six pixels are not yet a scrub, seven are. A cancelled scrub is stamped but opens no day.
  it.each([
    [6, "pointerup", undefined, false],
    [7, "pointerup", "2026-07-02", true],
    [7, "pointercancel", undefined, true],
  ])("a scrub of %i px ended by %s opens %s", async (distance, end, day, isStamped) => {
    answers.set("analysisBetaAnyRouteActive", () => true);
    const column = (date: string) => `<i class="aj2-p-col" style="flex:1" data-aj-day="${date}"></i>`;
    show(
      "overviewContent",
      `<div class="aj2-p-strip" style="display:flex;width:200px">${column("2026-07-01")}${column("2026-07-02")}</div>`,
    );
    const strip = find(".aj2-p-strip");
    // Starts at 97 of 200 pixels, in the first column, which ends at 100. Moves of 6 and 7 reach
    // 103 and 104, both in the second, so only the distance decides.
    const from = strip.getBoundingClientRect().left + 97;
    for (const [type, clientX] of [
      ["pointerdown", from],
      ["pointermove", from + distance],
      [end, from + distance],
      ["pointermove", 0],
    ] as const) {
      strip.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX }));
    }
    await settled();
    const leftOver = strip.querySelector(".is-scrub, .aj2-p-scrublbl");
    expect([state._ajbZarorDay, Boolean(state._zarorScrubTs), leftOver]).toEqual([day, isStamped, null]);
  });
});
