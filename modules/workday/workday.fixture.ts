// Whole workday engines on the in-process server: every person with a device, a line and a page of their own.
import { onTestFinished, vi } from "vitest";
import { readJsonSafe } from "../../app/network/requests";
import { state as startingState } from "../../app/state";
import type { DangerDecision } from "../../contracts/dialogs";
import type { EmployeeRosterEntry } from "../../contracts/directory";
import type { SignedInProfile } from "../../contracts/profile";
import type { WorkDayReply } from "../../contracts/workday-api";
import { DEFAULT_CITY } from "../../lib/settings";
import { startInProcess, TEST_DATE } from "../../server/in-process";
import { createTestClock } from "./clock.fixture";
import type { WorkdayBridge } from "./context";
import { createEngine } from "./controller/engine";
import { operationsOf } from "./controller/operations";
import { createLine } from "./line.fixture";
import { createLiveReplyReader } from "./repeated-replies";
// Comes late in the page. Here it has to be there already: the test clock does not wait for a script.
import "./row-commands/cancel-shift";

// People of the seeded day: two with a shift, two without.
export const ANNA = "Анна Ветрова";
export const VERA = "Вера Зимина";
export const KIRILL = "Кирилл Беляев";
export const DARYA = "Дарья Соколова";

export const REASON: DangerDecision = { reason: "ошибся в сумме", proof: null };

/** Local storage of one device, which a test can make refuse. */
export function createDevice() {
  const items = new Map<string, string>();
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
      if (device.refuses()) throw new DOMException("full", "QuotaExceededError");
      items.set(key, text);
    },
  };
  const recoveryCopies = () =>
    [...items].filter(([key]) => key.includes(":conflict:")).map(([, text]) => JSON.parse(text).row);
  return Object.assign(device, { storage, recoveryCopies });
}

interface PageOptions {
  login?: string;
  date?: string;
  device?: ReturnType<typeof createDevice>;
  /** Leaves `loadWorkDay` to the test. */
  unloaded?: boolean;
}

export type Evening = ReturnType<typeof startEvening>;
export type Page = Awaited<ReturnType<Evening["open"]>>;

export function startEvening() {
  const server = startInProcess();
  server.switches.usePlainPlan();
  const clock = createTestClock();
  const owner = server.api("owner");
  const faults: unknown[] = [];
  onTestFinished(() => {
    if (faults.length > 0) throw faults[0];
  });

  async function serverDay(date = TEST_DATE, city: string = DEFAULT_CITY.code): Promise<WorkDayReply> {
    return (await owner.get<WorkDayReply>(`/api/work-day?city=${city}&date=${date}`)).body;
  }

  async function shiftsOf(name: string, date?: string) {
    return (await serverDay(date)).shifts.filter((shift) => shift.employee_name === name);
  }

  async function open({ login = "manager", date = TEST_DATE, device = createDevice(), unloaded }: PageOptions = {}) {
    const api = server.api(login);
    const profile = (await api.get<{ user: SignedInProfile }>("/api/me")).body.user;
    const roster = await owner.get<{ employees: EmployeeRosterEntry[] }>(`/api/employees?city=${DEFAULT_CITY.code}`);
    const { employees } = roster.body;
    const state = {
      ...structuredClone(startingState),
      profile,
      route: "today",
      date,
      summaryCity: String(DEFAULT_CITY.code),
    };
    const line = createLine(server.connect(login), clock);
    const page = document.implementation.createHTMLDocument();
    page.body.innerHTML = '<div id="betaList"></div>';
    const seen = { badge: "", toasts: [] as string[], errors: [] as string[] };
    const askConfirm = vi.fn<WorkdayBridge["askConfirm"]>(async () => true);
    const askDangerAction = vi.fn<WorkdayBridge["askDangerAction"]>(async () => REASON);
    const nothing = () => undefined;
    const readLiveReply = createLiveReplyReader(readJsonSafe);

    const bridge: WorkdayBridge = {
      signal: new AbortController().signal,
      getState: () => state,
      getElements: () => ({}),
      getDocument: () => page,
      storage: () => device.storage,
      draftsRestoring: nothing,
      draftsKept: async () => undefined,
      isDayNear: () => false,
      typingPause: nothing,
      nextPaint: async () => undefined,
      fetch: line.fetch,
      isOnline: () => line.isOnline,
      readJsonSafe: (response) => clock.atOnce(readJsonSafe(response)),
      readLiveReply: (response) => clock.atOnce(readLiveReply(response)),
      createId: () => crypto.randomUUID(),
      currentCity: () => state.summaryCity,
      currentCityTitle: () => state.summaryCity,
      cityCurrencySymbol: () => "₽",
      cityOperationalDateIso: () => TEST_DATE,
      formatMoney: (amount) => `${amount} ₽`,
      canWriteWorkday: () => !state.profile.read_only_admin,
      captureWorkdayChecksReadContext: () => ({ key: "", current: () => true }),
      askConfirm,
      askDangerAction,
      showToast: (message) => seen.toasts.push(message),
      setWorkdaySaveState: (status) => (seen.badge = status),
      reportWorkdaySaveError(message) {
        seen.badge = "error";
        seen.errors.push(message);
      },
      reportWorkdayReadError: (area, error) => area.startsWith("workday") && faults.push(error),
      ensureDirectory: async () => true,
      findEmployeeById: (id) => employees.find((employee) => employee.id === id) ?? null,
      findEmployeeByIdentity: (name) => employees.find((employee) => employee.full_name === name) ?? null,
      normalizeCamera: (value) => String(value).trim(),
      withPreservedFocus: (repaint) => repaint(),
      renderChecksBoard: async () => true,
      workdayCheckEditing: () => false,
      loadWorkdayReceipts: async () => undefined,
      rememberCamera: nothing,
      focusLastWorkdayRow: nothing,
      clearWorkdayChecks: nothing,
      renderBetaView: nothing,
      refreshRevenueChecksBadges: nothing,
      renderCheckDeliveryAttention: nothing,
      renderChecksMismatch: nothing,
      updateFinanceMetrics: nothing,
      updateDayStatusBadge: nothing,
      presenceTouch: nothing,
      renderWorkdayMetrics: nothing,
      updateWorkdayLabels: nothing,
      updateWorkdayHistoryButtons: nothing,
      renderWorkdayComputedCells: nothing,
      updateWorkdayMobileCardLabels: nothing,
      paintRevenueTiles: nothing,
      setRouteTitle: nothing,
      notifyWorkdayClosed: nothing,
      celebrateWorkdayGame: nothing,
    };
    const context = createEngine(bridge, clock);
    const screen = operationsOf(context);

    function row(nameOrId: string) {
      const found = state.rows.find(({ employee, id }) => employee === nameOrId || id === nameOrId);
      if (!found) throw new Error(`no row of ${nameOrId}`);
      return found;
    }

    /** Through the real editor: the keystrokes, then leaving the field unless told otherwise. */
    async function type(nameOrId: string, field: string, text: string, events = ["input", "change"]): Promise<void> {
      const card = document.createElement("div");
      const input = card.appendChild(document.createElement("input"));
      card.dataset.rowId = row(nameOrId).id;
      input.dataset.field = field;
      input.value = text;
      for (const name of events) {
        await new Promise((resolve) => {
          card.addEventListener(name, (event) => resolve(screen.handleTableInput(event)), { once: true });
          input.dispatchEvent(new Event(name, { bubbles: true }));
        });
      }
    }

    async function addShift(name: string, takings?: string): Promise<void> {
      screen.addRow();
      await type(state.rows.at(-1)?.id ?? "", "employee", name);
      if (takings) await type(name, "revenue", takings);
    }

    function typePlan(text: string): void {
      state.plan = text;
      screen.schedulePlanSave();
    }

    /** What the live refresh does every three seconds. */
    function startTicking(): void {
      const tick = () => void screen.mergeServerShifts().then(() => clock.setTimer(tick, 3000));
      clock.setTimer(tick, 3000);
    }

    /** The page is gone without a last word: nothing of it reaches the device or the server any more. */
    function close(): void {
      state.bootHalted = true;
      line.isOnline = false;
    }

    if (!unloaded) await clock.until(screen.loadWorkDay());
    const merge = () => clock.until(screen.mergeServerShifts(true));
    const flush = () => clock.until(screen.flushWorkdayPending());
    const actions = { row, type, addShift, typePlan, startTicking, close, merge, flush };
    return { ...actions, state, screen, context, line, device, seen, askConfirm, askDangerAction };
  }

  return { server, clock, open, serverDay, shiftsOf };
}
