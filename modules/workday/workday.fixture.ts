// Whole workday engines on the in-process server: every person with a device, a line and a page of their own.
import { expect, onTestFinished, vi } from "vitest";
import { createHost } from "../../app/door/host";
import type { DangerDecision } from "../../contracts/dialogs";
import type { EmployeeRosterEntry } from "../../contracts/directory";
import type { Host } from "../../contracts/host";
import type { SignedInProfile } from "../../contracts/profile";
import type { WorkDayReply } from "../../contracts/workday-api";
import { readJsonSafe } from "../../lib/net/api";
import { DEFAULT_CITY } from "../../lib/settings";
import { startInProcess, TEST_DATE } from "../../server/in-process";
import { liveRefresh } from "../../shell/live/live-refresh";
import { state as startingState } from "../../shell/state";
import { createTestClock } from "./clock.fixture";
import { createEngine } from "./controller/engine";
import { operationsOf } from "./controller/operations";
import type { Device } from "./device";
import { createLine } from "./line.fixture";
import { createLiveReplyReader } from "./repeated-replies";
// Comes late in the page. Here it has to be there already: the test clock does not wait for a script.
import "./row-commands/cancel-shift";
import type { DayView } from "./view/day-view";

// People of the seeded day: two with a shift, two without.
export const ANNA = "Анна Ветрова";
export const VERA = "Вера Зимина";
export const KIRILL = "Кирилл Беляев";
export const DARYA = "Дарья Соколова";

export const REASON: DangerDecision = { reason: "ошибся в сумме", proof: null };

/** Local storage of one device, which a test can make refuse. */
export function createDevice() {
  // A `Map` keeps the order of insertion, which gives `key(index)` its positions.
  const items = new Map<string, string>();
  // Looked up at every write, so a test may replace the function halfway and the next write meets
  // the new answer.
  const device = { items, refuses: (): boolean => false };
  const storage: Storage = {
    get length() {
      return items.size;
    },
    key: (index) => [...items.keys()][index] ?? null,
    getItem: (key) => items.get(key) ?? null,
    removeItem: (key) => items.delete(key),
    clear: () => items.clear(),
    setItem(key, text) {
      // Thrown before the write, so the value stored earlier under this key stays readable.
      if (device.refuses()) throw new DOMException("full", "QuotaExceededError");
      items.set(key, text);
    },
  };
  // Parsed anew from the stored text at each call, so the rows are copies: changing one changes
  // nothing on the device.
  const recoveryCopies = () =>
    [...items].filter(([key]) => key.includes(":conflict:")).map(([, text]) => JSON.parse(text).row);
  return Object.assign(device, { storage, recoveryCopies });
}

interface PageOptions {
  login?: string;
  date?: string;
  /**
   * Give two pages the same device and they share its storage, like two tabs. Left out, the page
   * gets an empty one of its own.
   */
  device?: ReturnType<typeof createDevice>;
  /** Leaves `loadWorkDay` to the test. */
  unloaded?: boolean;
}

/** What the engine asks of the rest of the page. All of a test's people have the same colleagues. */
function stubOtherAreas(employees: readonly EmployeeRosterEntry[]): void {
  // Only the names listed here are replaced. The stubs are global, so the page opened last decides
  // whose roster they search.
  const names: Partial<Globals> = {
    ensureDirectory: async () => true,
    findEmployeeById: (id) => employees.find((employee) => employee.id === id) ?? null,
    findEmployeeByIdentity: (name) => employees.find((employee) => employee.full_name === name) ?? null,
    rememberCamera: () => undefined,
    presenceTouch: () => undefined,
    celebrateWorkdayGame: () => undefined,
    screenOfRead: () => "",
    liveRefresh,
  };
  for (const [name, value] of Object.entries(names)) vi.stubGlobal(name, value);
}

export type Evening = ReturnType<typeof startEvening>;
export type Page = Awaited<ReturnType<Evening["open"]>>;

/**
 * One server, one clock and one watch on the warnings serve all pages opened from the same
 * evening. It has to be called inside a running test, because `onTestFinished` needs one.
 */
export function startEvening() {
  const server = startInProcess();
  server.switches.usePlainPlan();
  const clock = createTestClock();
  const owner = server.api("owner");
  const warned = vi.spyOn(console, "warn");
  onTestFinished(() => {
    // An error that was caught and only logged would go unnoticed. The first warning that begins
    // with "[workday" therefore fails the test by throwing the warning's second argument; other
    // warnings are let through.
    const fault = warned.mock.calls.find(([area]) => String(area).startsWith("[workday"));
    if (fault) throw fault[1];
  });

  // Read as the owner and past any page's line, so it answers also while the page under test is
  // offline or closed.
  async function serverDay(date = TEST_DATE, city: string = DEFAULT_CITY.code): Promise<WorkDayReply> {
    return (await owner.get<WorkDayReply>(`/api/work-day?city=${city}&date=${date}`)).body;
  }

  // A list, so a shift that was saved twice shows up as two entries. Without a date the default of
  // `serverDay` applies.
  async function shiftsOf(name: string, date?: string) {
    return (await serverDay(date)).shifts.filter((shift) => shift.employee_name === name);
  }

  async function open({ login = "manager", date = TEST_DATE, device = createDevice(), unloaded }: PageOptions = {}) {
    const api = server.api(login);
    const profile = (await api.get<{ user: SignedInProfile }>("/api/me")).body.user;
    // The owner asks, so the roster does not depend on what the page's own login may see.
    const roster = await owner.get<{ employees: EmployeeRosterEntry[] }>(`/api/employees?city=${DEFAULT_CITY.code}`);
    stubOtherAreas(roster.body.employees);
    // A deep copy for each page. With a shared one, the rows of one person would appear in the
    // page of another.
    const state = {
      ...structuredClone(startingState),
      empDir: roster.body.employees,
      profile,
      route: "today",
      date,
      summaryCity: String(DEFAULT_CITY.code),
    };
    const line = createLine(server.connect(login), clock);
    // `badge` holds only the latest status, while `toasts` and `errors` keep everything in order.
    const seen = { badge: "", toasts: [] as string[], errors: [] as string[] };
    const askConfirm = vi.fn<Host["confirm"]>(async () => true);
    /** Whoever meets a refusal gives up. */
    const explain: Host["danger"] = async ({ send = async () => true } = {}) => {
      // When `send` answers true, the decision is returned. When it rejects, its message becomes a
      // toast and `void` turns the result into undefined, so the caller gets null, as it does for
      // any other answer. Without a `send` the default agrees at once.
      const isThrough = await send(REASON).catch(({ message }) => void seen.toasts.push(message));
      return isThrough === true ? REASON : null;
    };
    const askDangerAction = vi.fn(explain);
    // Throws when called, so a test fails at the very call that leaves the expected part of the
    // host.
    const unused = () => expect.unreachable("The engine asks only its own screen's part of the host");
    const host = createHost({
      state,
      toast: (message) => seen.toasts.push(message),
      confirm: askConfirm,
      danger: askDangerAction,
      signal: new AbortController().signal,
      transport: { request: unused, readJsonSafe: unused },
      selectCity: unused,
      prompt: unused,
      capture: unused,
      navigate: unused,
      reveal: unused,
      load: unused,
    });
    const nothing = () => undefined;
    const readLiveReply = createLiveReplyReader(readJsonSafe);
    const thisPhone: Device = {
      ...clock,
      server: {
        request: line.fetch,
        readJsonSafe: (response) => clock.atOnce(readJsonSafe(response)),
      },
      // A function, not a copied value: the engine sees a line that goes down in the middle of a
      // test.
      isOnline: () => line.isOnline,
      readLiveReply: (response) => clock.atOnce(readLiveReply(response)),
      storage: () => device.storage,
      draftsRestoring: nothing,
      draftsKept: async () => undefined,
      isDayNear: () => false,
      // There are no frames to wait for, so whoever awaits the paint goes on in a microtask.
      nextPaint: async () => undefined,
    };
    const view: DayView = {
      paintDay: nothing,
      refreshSummary: nothing,
      paintCardsSoon: nothing,
      paintBoard: nothing,
      hasBeenSeen: () => true,
      focusLastWorkdayRow: nothing,
      setWorkdaySaveState(status) {
        seen.badge = status;
      },
      noteStored: nothing,
      // A later status replaces the "error" of the badge, so the message is also kept in
      // `seen.errors`.
      reportSaveError(_host, message) {
        seen.badge = "error";
        seen.errors.push(message);
      },
      notifyDayClosedOnce: nothing,
      updateDayStatusBadge: nothing,
      updateFinanceMetrics: nothing,
      loadWorkdayReceipts: async () => undefined,
      renderChecksBoard: nothing,
      clearWorkdayChecks: nothing,
      isCheckBeingEdited: () => false,
      renderChecksMismatch: nothing,
      renderCheckDeliveryAttention: nothing,
    };
    const elements = { betaList: document.createElement("div") };
    const context = createEngine(host, elements, view, thisPhone);
    const screen = operationsOf(context);

    // Searched anew at each call. When two rows bear one name the first is found, so the second
    // has to be named by its id. A missing row throws here instead of failing later as undefined.
    function row(nameOrId: string) {
      const found = state.rows.find(({ employee, id }) => employee === nameOrId || id === nameOrId);
      if (!found) throw new Error(`no row of ${nameOrId}`);
      return found;
    }

    /** Through the real editor: the keystrokes, then leaving the field unless told otherwise. */
    async function type(nameOrId: string, field: string, text: string, events = ["input", "change"]): Promise<void> {
      // As much of a card as is built here: a field with its name inside an element with the row's
      // id. It is never put into the document; the event only has to bubble from the input to the
      // card.
      const card = document.createElement("div");
      const input = card.appendChild(document.createElement("input"));
      card.dataset.rowId = row(nameOrId).id;
      input.dataset.field = field;
      // The text is set whole, so there is one `input` event for all of it and not one for each
      // letter.
      input.value = text;
      for (const name of events) {
        // The listener is there before the event is sent and leaves after it. Resolving with the
        // handler's result also waits for a promise that it returns, so "input" has been dealt
        // with before "change" is sent.
        await new Promise((resolve) => {
          card.addEventListener(name, (event) => resolve(screen.handleTableInput(event)), { once: true });
          input.dispatchEvent(new Event(name, { bubbles: true }));
        });
      }
    }

    async function addShift(name: string, takings?: string): Promise<void> {
      screen.addRow();
      // The new row has no name to be found by yet, so the last row's id is used; this relies on
      // `addRow` putting it at the end. From then on the name is enough, provided that nobody
      // earlier in the list bears it.
      await type(state.rows.at(-1)?.id ?? "", "employee", name);
      if (takings) await type(name, "revenue", takings);
    }

    function typePlan(text: string): void {
      // No field is involved: the text goes straight into the state, and has to be there before
      // the save is scheduled.
      state.plan = text;
      screen.schedulePlanSave();
    }

    /** What the live refresh does every three seconds. */
    function startTicking(): void {
      // The next timer is set only after the merge has resolved, so two ticks never overlap. A
      // merge that begins at 3000 ms and takes 500 is followed by one at 6500, not at 6000.
      const tick = () => void screen.mergeServerShifts().then(() => clock.setTimer(tick, 3000));
      clock.setTimer(tick, 3000);
    }

    /** The page is gone without a last word: nothing of it reaches the device or the server any more. */
    function close(): void {
      state.bootHalted = true;
      line.isOnline = false;
    }

    // With `unloaded` the engine is built but has not loaded its day, so a test can prepare the
    // device or the line first.
    if (!unloaded) await clock.until(screen.loadWorkDay());
    const merge = () => clock.until(screen.mergeServerShifts(true));
    const flush = () => clock.until(screen.flushWorkdayPending());
    const actions = { row, type, addShift, typePlan, startTicking, close, merge, flush };
    return { ...actions, state, screen, context, line, device, seen, explain, askConfirm, askDangerAction };
  }

  return { server, clock, open, serverDay, shiftsOf };
}
