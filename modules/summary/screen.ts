/*
 * Builds the monthly summary once per mount and runs each visit to it. The parts share one
 * `summary` object, whose getters answer from the current read, month and visit, and `paint` draws
 * them all from it. Opening, another city or another month goes through `show`, which resets the
 * parts and calls `load`; quiet reloads go through `refresh` and `readAgain`. In both paths the
 * month is read first, then the parts that depend on it, and after that other cities may be read
 * ahead.
 */
import type { LiveReloadContext } from "../../contracts/live";
import type { Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { isMonthIso } from "../../lib/domain/calendar";
import { bindActions } from "../../lib/screen/actions";
import { bindLook } from "../../lib/screen/look/keyboard";
import { hasCards } from "../../lib/screen/look/ledger";
import { createPresentation } from "../../lib/screen/look/presentation";
import { mergePaints } from "../../lib/screen/merged-paint";
import { createRunningMonth } from "../../lib/screen/running-month";
import { createCards } from "./cards";
import { followConnection } from "./connection";
import type { Part, Summary } from "./context";
import { downloadBackup, downloadSummaryCsv, downloadSummaryXlsx, whileBusy } from "./downloads";
import { createFrame } from "./frame";
import { createMarks } from "./marks";
import { createCityMonths } from "./month/cities";
import type { Month } from "./month/model";
import { createObzvonRead } from "./month/obzvon";
import { createMonthRead } from "./month/read";
import { createNotes } from "./notes";
import { createRail } from "./rail";
import { createTable } from "./table";
import { createTargets } from "./targets";

export default defineScreen({
  routes: ["summary"],
  firstReads: [
    "/api/summary?city={city}&month={month}",
    "/api/targets?city={city}&month={month}",
    "/api/decade-targets?city={city}&month={month}",
  ],
  // Several closures here name constants that are declared further down, such as `marks`, `obzvon`
  // and `parts`. That works as long as none of them is called before the mount has reached those
  // lines.
  mount(host) {
    const { summaryPage: page } = findElements({ summaryPage: "element" });
    const labels = { classic: "Таблица", board: "Карточки" };
    const presentation = createPresentation({ screen: "summary", labels, byDefault: hasCards() ? "board" : "classic" });
    // `ownReads` is a function so that it gives the refresh running at the time of the question,
    // not the undefined of the mount.
    const cities = createCityMonths(host, { isRacing: presentation.isBoard, ownReads: () => refreshing });
    const running = createRunningMonth(host);
    // An empty `chosenMonth` means nobody has chosen yet, and the running month is used.
    const month = () => chosenMonth || running.now();
    let chosenMonth = "";
    // Undefined while the screen is closed. Paints, loads and refreshes check it first and then do
    // nothing.
    let stay: Visit | undefined;
    // Each load takes the next number. After an await, a load whose number is no longer the newest
    // stops without touching the screen.
    let newestLoad = 0;
    /** Every cell of a paint asks for it. */
    let isSavedInPaint: boolean | undefined;
    let reading: Promise<unknown> | undefined;
    let refreshing: Promise<boolean> | undefined;

    const painter = mergePaints(paint);

    // The month's read reports back through these callbacks: its data goes to the city store, its
    // news to a merged repaint.
    const read = createMonthRead(host, {
      month,
      onAsk: cities.willKeep,
      pair: (request) => marks.pair(request),
      readAhead: () => cities.get(host.city.code(), month()),
      onData: keep,
      onNews: painter.soon,
    });
    const summary: Summary = {
      host,
      page,
      isOpen: () => stay !== undefined,
      isCards: presentation.isBoard,
      month,
      isCurrentMonth: () => month() === running.now(),
      data: () => read.data,
      dataOf: (city) => cities.get(city, month()),
      forget,
      obzvon: () => obzvon.data,
      status: () => read.status,
      whenRead: async () => reading,
      // Inside a paint the answer was taken once at the start, so all cells agree. Outside a paint
      // it is worked out from the status on each call.
      isSaved: () => isSavedInPaint ?? read.status.savedAt !== undefined,
      repaint: painter.now,
      repaintSoon: painter.soon,
      refresh,
    };
    const obzvon = createObzvonRead(summary);
    const notes = createNotes(summary);
    const marks = createMarks(summary);
    const targets = createTargets(summary);
    // Painting, resetting and loading go through this list in its order. `obzvon` is not in it: it
    // has data but draws nothing itself.
    const parts: Part[] = [
      createFrame(summary, presentation),
      marks,
      targets,
      createTable(summary, { notes, marks, targets }),
      createRail(summary, { targets }),
      createCards(summary, { notes, marks, targets }),
      notes,
    ];

    function paint(): void {
      if (!stay) return;
      isSavedInPaint = read.status.savedAt !== undefined;
      try {
        for (const part of parts) part.paint?.();
      } finally {
        // Cleared even when a part throws, or later callers outside a paint would go on getting
        // this paint's answer.
        isSavedInPaint = undefined;
      }
    }

    // The flag passed along tells the store whether these figures come from a saved copy or fresh
    // from the server.
    function keep(data: Month | undefined): void {
      if (data) cities.keep(data, read.status.savedAt !== undefined);
    }

    // Other cities are read ahead for the running month alone, and a repaint follows just when
    // that brought news.
    function warmOtherCities(): void {
      if (summary.isCurrentMonth()) void cities.warm(month()).then((isNews) => isNews && painter.soon());
    }

    // The city is dropped even when the screen is closed, so that older figures do not wait for
    // the next visit. An open screen also starts the reading ahead anew, since it was stopped
    // here.
    function forget(city: string): void {
      cities.stop();
      cities.drop(city);
      if (!stay) return;
      warmOtherCities();
      painter.now();
    }

    /** A person asks for the chosen month. */
    async function load(): Promise<void> {
      if (!stay) return;
      const visit = stay;
      const own = ++newestLoad;
      // Not awaited: the month does not wait for this read.
      void obzvon.load(visit);
      reading = read.load(visit);
      // These reads start next to the month's own and do not wait for its answer. The promises are
      // collected now and awaited further down.
      const beside = parts.map((part) => part.loadBeside?.(visit));
      // Not later: no figure and no switch of another city or month may stay. Not earlier: the reads leave first.
      painter.now();
      await reading;
      // Another load may have begun or the visit ended during the wait, and then this answer
      // belongs to a month or city that was left.
      if (own !== newestLoad || visit.signal.aborted) return;
      if (!read.status.hasData) return painter.settle();
      // `load` of a part starts after the month has its data; what began beside the month is
      // awaited together with it.
      await Promise.all([...beside, ...parts.map((part) => part.load?.(visit))]);
      painter.settle();
      if (own === newestLoad && !visit.signal.aborted) warmOtherCities();
    }

    function refresh(context?: LiveReloadContext): Promise<boolean> {
      // The promise is stored before anyone awaits it, so that `ownReads` can hand it to the city
      // store while the refresh still runs.
      refreshing = readAgain(context);
      return refreshing;
    }

    async function readAgain(context?: LiveReloadContext): Promise<boolean> {
      if (!stay) return false;
      const visit = stay;
      // Must be taken before the read. If this refresh brings the first data after a failure, the
      // parts have loaded nothing yet and need their full loads instead of a refresh.
      const hadData = read.status.hasData;
      void obzvon.refresh(context);
      reading = read.refresh(context);
      if (!(await reading)) {
        painter.settle();
        return false;
      }
      const loads = (part: Part) => [part.loadBeside?.(visit), part.load?.(visit)];
      // `flatMap` flattens the pair that `loads` returns, so Promise.all sees single promises in
      // either case.
      await Promise.all(parts.flatMap((part) => (hadData ? part.refresh?.(context) : loads(part))));
      painter.settle();
      if (stay === visit && presentation.isBoard() && cities.mayWarmAgain()) warmOtherCities();
      return true;
    }

    function showForm(): void {
      // Those that the cards compare are of these minutes, and come as fast as they can. A past month's are never read again.
      cities.stop();
      if (summary.isCurrentMonth()) cities.dropOutdated();
      painter.now();
      warmOtherCities();
    }

    // The visit and the month are set before the parts are reset, as a part may ask the summary
    // for them.
    function show(visit: Visit, chosen: string): Promise<void> {
      stay = visit;
      chosenMonth = chosen;
      cities.stop();
      for (const part of parts) part.reset?.(visit);
      return load();
    }

    function chooseMonth(chosen: string): unknown {
      if (!stay || !isMonthIso(chosen) || chosen === month()) return;
      // Cities are not cleared on a change of city: there a month that was read ahead can be shown
      // at once.
      cities.clear();
      return show(stay, chosen);
    }

    followConnection(summary);
    bindLook(page, host.signal);
    presentation.bind(page, showForm, host.signal);
    bindActions(host, page, {
      click: {
        month: chooseMonth,
        "error-retry": load,
        "sumb-csv": (_, button) => whileBusy(button, downloadSummaryCsv(summary, notes.settle())),
        "sumb-xlsx": (_, button) => whileBusy(button, downloadSummaryXlsx(summary, notes.settle())),
        "summary-backup": () => downloadBackup(summary),
      },
      change: { "month-select": (_, select) => chooseMonth(select.value) },
    });

    return {
      open(visit) {
        presentation.enter();
        cities.beginVisit();
        return show(visit, running.follow("", false));
      },
      cityChanged: (visit) => show(visit, month()),
      // When the running month has moved on, the screen goes over to the new one in place of
      // rereading the old.
      async reload(context) {
        const next = running.follow(month());
        if (next !== month()) return chooseMonth(next);
        // The move of the cursor may have been a colleague's mark: it is not shown until the marks are read too.
        return (await refresh(context)) && !marks.hasReadFailed() && !read.data?.lacksPayouts;
      },
      reloadsEveryMs: 60_000,
      liveCity: host.city.code,
      selection: month,
      edits: "#summaryPage :is(input, textarea)",
      isEditing: () => parts.some((part) => part.isEditing?.()),
      mayLeave: notes.settle,
      close() {
        // From here on, answers still under way find no visit and paint nothing.
        stay = undefined;
        cities.stop();
      },
    };
  },
});
