// The month of one regional manager: read for the view on display, and admitted only while nothing else was chosen.
import type { CityRecord } from "../../../contracts/city";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Host } from "../../../contracts/host";
import type { RegionalRecord, RegionalSection, RegionalSummary } from "../../../contracts/regional";
import type { Reply } from "../../../contracts/reply";
import { receiptActor } from "../../../lib/domain/receipts";
import { globals } from "../../../lib/globals";
import { decodeReply, USUAL_LIMIT_MS, withQuery } from "../../../lib/net/api";
import { withoutObservation } from "../../../lib/net/live-signature";
import { confirmedReadBoundary, displayReadBoundary, isSavedRead, savedReadAt } from "../../../lib/net/read-boundary";
import { takeText } from "../../../lib/net/reply-text";
import { withinLimit } from "../../../lib/net/request";
import { errorMessage, isRecord } from "../../../lib/parse";
import type { ReadOptions } from "../context";
import { firstSelection, type Selection } from "../selection";
import { mergeMonth, scopeOf } from "./merge";
import { readRegion } from "./records";

export interface MonthStatus {
  /** "stale": what is on screen is older than the last try. "degraded": some section failed. */
  state: "idle" | "ready" | "degraded" | "stale" | "error";
  message: string;
  /** When the figures were last known to be true. */
  at: number;
}

export interface Painting {
  /** The answer to a quiet read: what it leaves unchanged is left alone. */
  isQuiet: boolean;
  /** The same cities as before, so the figures that have changed may be pointed out. */
  isSameScope: boolean;
}

interface MonthReadOptions {
  /** Whether the drawer of the working date is open, which needs that day's shifts and marks. */
  isDayOpen(): boolean;
  /** Something that was typed into the working date is not saved yet. */
  isTyped(): boolean;
  /** Another manager, or other cities of the same one. */
  scopeChanged(): void;
  personChanged(): void;
  /** The right to read was withdrawn: nothing of what was shown may stay. */
  denied(): void;
  repaint(painting: Painting): void;
}

const MONEY: readonly RegionalSection[] = ["base", "summary", "finance"];
const DAY: readonly RegionalSection[] = ["transfers", "salaryTransfers", "workday"];

/** `states` have to be "ready", and `loaded` also listed, before a reply counts as complete. */
const DETAILS = {
  summary: { states: MONEY, loaded: [] },
  "summary-day": { states: [...MONEY, ...DAY], loaded: DAY },
  workday: { states: [...MONEY, ...DAY], loaded: DAY },
  transfers: { states: [...MONEY, "salaryTransfers"], loaded: ["salaryTransfers"] },
  "team-only": { states: ["base", "team"], loaded: ["team"] },
} satisfies Record<string, { states: readonly RegionalSection[]; loaded: readonly RegionalSection[] }>;

type Detail = keyof typeof DETAILS;

function detailOf({ view }: Selection, isDayOpen: boolean): Detail {
  if (view === "workday" || view === "transfers") return view;
  if (view === "team") return "team-only";
  return isDayOpen ? "summary-day" : "summary";
}

function isComplete({ sectionState, loadedSections }: RegionalSummary, detail: Detail): boolean {
  const { states, loaded }: { states: readonly RegionalSection[]; loaded: readonly RegionalSection[] } =
    DETAILS[detail];
  return (
    states.every((section) => sectionState[section]?.state === "ready") &&
    loaded.every((section) => loadedSections.includes(section))
  );
}

function isMonth(reply: unknown): reply is RegionalSummary {
  if (!isRecord(reply) || !isRecord(reply.regional) || !isRecord(reply.sectionState)) return false;
  return Array.isArray(reply.loadedSections) && Array.isArray(reply.regional.cities) && Boolean(reply.month);
}

/** `again` is the last reply's region, where this one says the same. */
function readable(reply: Reply, known: readonly CityRecord[], again?: RegionalRecord): RegionalSummary {
  if (!isMonth(reply) || !displayReadBoundary(reply)) {
    throw new Error("Финансовые данные требуют повторной загрузки");
  }
  const { regional, regionalOptions = [] } = reply;
  return { ...reply, regional: again ?? readRegion({ ...regional }, known), regionalOptions };
}

interface Answer {
  response: Response;
  text: string;
}

export function createMonthRead(host: Host, selection: Selection, options: MonthReadOptions) {
  const { repaint } = options;
  let held: RegionalSummary | undefined;
  /** The last reply. Most say the same again, under a newer boundary. */
  let last: { said: string; cities: readonly CityRecord[]; regional: RegionalRecord } | undefined;
  let status: MonthStatus = { state: "idle", message: "", at: 0 };
  let actor = "";
  let scope: string | undefined;
  let newest = 0;
  /** Whose region the server shows to whoever names nobody. Only that one is kept on the device. */
  let unaskedUid = "";
  let sharedRequest: { key: string; isCurrent: StillCurrent; answer: Promise<Answer> } | undefined;
  /** True while what was chosen when the month was admitted is still chosen. */
  let isAdmittedFor: StillCurrent = () => false;
  let visitSignal: AbortSignal | undefined;
  /** The running day has turned while somebody works on the one that ended, or has left text in it: it stays on display. */
  let turned: { from: string; to: string } | undefined;

  /** Only ever of the chosen manager and month. */
  function data(): RegionalSummary | undefined {
    const { month, uid } = selection;
    return held?.month === month && (!uid || String(held.regional.uid) === uid) ? held : undefined;
  }

  const turnedTo = () => (selection.isRunningDay && selection.date === turned?.from ? turned.to : "");

  function capture(): StillCurrent {
    const chosen = () => JSON.stringify([receiptActor(host.state), selection]);
    const [isSameVisit, before] = [host.capture(), chosen()];
    return () => isSameVisit() && chosen() === before;
  }

  function isConfirmed(): boolean {
    const isFresh = status.state === "ready" || status.state === "degraded";
    return isFresh && confirmedReadBoundary(data()) !== undefined && isAdmittedFor();
  }

  function forget(): void {
    newest += 1;
    held = undefined;
    last = undefined;
    sharedRequest = undefined;
    status = { state: "idle", message: "", at: 0 };
  }

  /** Nothing of one person may show to the next. */
  function followPerson(): void {
    const now = receiptActor(host.state);
    if (actor && actor !== now) {
      forget();
      unaskedUid = "";
      Object.assign(selection, firstSelection(), { view: selection.view });
      options.personChanged();
    }
    actor = now;
  }

  const askedUid = () => (selection.uid === unaskedUid ? "" : selection.uid);

  function ask(detail: Detail, isSame: StillCurrent, isShared: boolean): Promise<Answer> {
    const { month, date, isRunningDay } = selection;
    const uid = askedUid();
    const query = { month, detail, ...((!isRunningDay || turnedTo()) && { date }), ...(uid && { view_uid: uid }) };
    const key = JSON.stringify(query);
    if (isShared && sharedRequest?.key === key && sharedRequest.isCurrent()) return sharedRequest.answer;
    const url = withQuery("/api/reg-summary", query);
    const answer = withinLimit(USUAL_LIMIT_MS, visitSignal, async (signal) => {
      const response = await host.transport.request(url, { cache: "no-store", signal });
      // A body that breaks off is as unknown as one that makes no sense.
      return { response, text: await takeText(response).catch(() => "") };
    });
    const request = { key, isCurrent: isSame, answer };
    const settle = () => {
      if (sharedRequest === request) sharedRequest = undefined;
    };
    request.answer.then(settle, settle);
    sharedRequest = request;
    return request.answer;
  }

  function monthOf({ response, text }: Answer): RegionalSummary {
    const reply = decodeReply(text, response.status);
    if (!response.ok || reply.ok !== true) throw new Error(reply.error || "Не удалось загрузить регион");
    const [said, { cities }] = [withoutObservation(text), host.state];
    const isRepeated = last?.said === said && last.cities === cities;
    const month = readable(reply, cities, isRepeated ? last?.regional : undefined);
    last = { said, cities, regional: month.regional };
    return month;
  }

  function admit(reply: RegionalSummary): { isSameScope: boolean } {
    const replyScope = scopeOf(reply.regional);
    const isSameScope = scope === undefined || scope === replyScope;
    scope = replyScope;
    if (!isSameScope) options.scopeChanged();
    held = mergeMonth(held, reply);
    const { month, regional, sectionState } = held;
    const isSaved = isSavedRead(held);
    const hasFailures = Object.values(sectionState).some(({ state }) => state === "error");
    const savedAt = savedReadAt(held) ?? 0;
    status = isSaved
      ? { state: "stale", message: "Сохранённые данные на устройстве", at: savedAt }
      : { state: hasFailures ? "degraded" : "ready", message: "", at: Date.now() };
    Object.assign(selection, { month, uid: String(regional.uid), date: regional.selectedDate || selection.date });
    isAdmittedFor = capture();
    return { isSameScope };
  }

  async function read(how: LoadOptions = {}): Promise<boolean> {
    const { quiet = false, canContinue = () => true, visit, isForced } = how;
    if (!canContinue()) return false;
    const staysOnDay = options.isTyped() || (!visit && globals.isAtWorkSince(status.at));
    if (!staysOnDay) turned = undefined;
    visitSignal = visit?.signal ?? visitSignal;
    followPerson();
    selection.month ||= host.city.businessDate().slice(0, 7);
    if (!selection.isRunningDay && !selection.date.startsWith(selection.month))
      selection.date = `${selection.month}-01`;

    newest += 1;
    const [turn, isSame] = [newest, capture()];
    const isCurrent = () => turn === newest && !visitSignal?.aborted && isSame() && canContinue();
    const detail = detailOf(selection, options.isDayOpen());
    if (!data()) {
      status = { state: "idle", message: "", at: 0 };
      repaint({ isQuiet: false, isSameScope: false });
    }
    const isUnasked = !askedUid();
    try {
      const answer = await ask(detail, isSame, !isForced);
      if (!isCurrent()) return false;
      if (answer.response.status === 401 || answer.response.status === 403) {
        held = undefined;
        last = undefined;
        options.denied();
      }
      const month = monthOf(answer);
      const uid = String(month.regional.uid);
      if (isUnasked || !month.canSelectRegional) unaskedUid = uid;
      // The server has come to show another region meanwhile: whoever looks at one stays there.
      if (isUnasked && selection.uid && selection.uid !== uid) return read(how);
      const [{ date, isRunningDay }, { selectedDate }] = [selection, month.regional];
      if (staysOnDay && !turnedTo() && isRunningDay && date && selectedDate > date) {
        turned = { from: date, to: selectedDate };
        return read(how);
      }
      const { isSameScope } = admit(month);
      repaint({ isQuiet: quiet, isSameScope });
      return confirmedReadBoundary(month) !== undefined && canContinue() && isComplete(month, detail);
    } catch (error) {
      if (!isCurrent()) return false;
      const message = errorMessage(error, "Не удалось загрузить регион");
      status = { ...status, state: data() ? "stale" : "error", message };
      repaint({ isQuiet: quiet, isSameScope: false });
      return false;
    }
  }

  let latest: Promise<boolean> | undefined;

  return {
    load(how?: LoadOptions): Promise<boolean> {
      latest = read(how);
      return latest;
    },
    /** Resolves once no read is under way: a newer one may have taken the place of the one that was awaited. */
    async settled(): Promise<void> {
      for (let awaited: typeof latest; awaited !== latest; ) {
        awaited = latest;
        await awaited;
      }
    },
    capture,
    isConfirmed,
    forget,
    /** Replies that are on their way are older than what was just done, and can no longer be shown. */
    supersede(): void {
      newest += 1;
      sharedRequest = undefined;
    },
    /** What was just chosen lies within what is held, so the figures stay confirmed without a read. */
    keepFor(change: () => void): boolean {
      const wasConfirmed = isConfirmed();
      change();
      if (wasConfirmed) isAdmittedFor = capture();
      return wasConfirmed;
    },
    data,
    status: () => status,
    /** The day that runs, while the one on display has ended under somebody's hands. Empty otherwise. */
    turnedTo,
  };
}

interface LoadOptions extends ReadOptions {
  /** Shares no request that is under way. */
  isForced?: boolean;
}
