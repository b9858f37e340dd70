// The home board's read. It alternates between two addresses and lays one reply over the other, so it is its own.
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Host } from "../../../contracts/host";
import type { PortalTab, PortalVisit } from "../../../contracts/portal";
import { isPauseOver, waitAtMost } from "../../../lib/async";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { type Answer, acceptedRead, exchange, isSavedCopy } from "../../../lib/net/api";
import { copyPatienceMs, deviceOnlySignal } from "../../../lib/net/silent-line";
import { asNumber, errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { captureReadScope, myUrl, onShiftMoneyChanged } from "../cabinet";
import { listenForReceipts } from "../today/receipt-sounds";
import { boardHtml, type Shown, waitingHtml } from "./markup";
import { parseHome } from "./model";

type Mode = "full" | "live";

const FULL_EVERY_MS = 60_000;
const LIVE_EVERY_MS = 15_000;
/** The frame's ticks are 15 s apart too; one that comes a moment early must not cost a whole turn. */
const TICK_SLACK_MS = 500;

export function createBoard(host: Host, root: HTMLElement): PortalTab {
  let shown: Shown | undefined;
  let failure = "";
  let visit: PortalVisit | undefined;
  let running: AbortController | undefined;
  let lastFullAt = 0;
  let lastLiveAt = 0;
  let hadGoods = false;

  const isActive = () => visit !== undefined && !visit.signal.aborted;
  const hasPassed = (since: number, interval: number) => isPauseOver(since + interval - TICK_SLACK_MS, interval);
  const render = () => patch(root, shown ? boardHtml(shown) : waitingHtml(failure));

  /** A sale without a network needs the stock and its dialog on the device, so both come as soon as goods are issued. */
  function fetchGoods(hasGoods: boolean): void {
    if (hasGoods && !hadGoods) void globals.loadMyAddonSales();
    hadGoods = hasGoods;
  }

  /** Answers whether the reply is the server's own, and not the device's copy. */
  function take(answer: Answer, mode: Mode, startedAt: number): boolean {
    const reply = acceptedRead(answer, `Ошибка ${answer.response.status}`);
    const isSaved = isSavedCopy(answer);
    const at = isSaved ? asNumber(reply.offlineSavedAt) : Date.now();
    // A copy that is older than the screen must not take back what the server has confirmed since.
    if (isSaved && shown && shown.at > at) {
      shown.isSaved = true;
      return false;
    }
    const kept = mode === "live" && shown && { week: shown.home.week, galleries: shown.home.galleries };
    const [before, home] = [shown?.home, parseHome(reply)];
    shown = { home: { ...home, ...kept }, at, isSaved };
    if (isSaved) return false;
    fetchGoods(shown.home.addon.canSell);
    lastLiveAt = startedAt;
    if (mode === "full") lastFullAt = startedAt;
    // The month has moved with the day, so the next turn reads it too.
    else if (home.earned !== before?.earned || home.shift.revenue !== before?.shift.revenue) lastFullAt = 0;
    return true;
  }

  function fail(error: unknown, status: number | undefined): void {
    failure = errorMessage(error, "Не удалось загрузить");
    if (status === 401 || status === 403) shown = undefined;
    // Without any answer, a copy of the device is marked well enough.
    if (shown && (status || !shown.isSaved)) shown.home.hasFailedSections = true;
  }

  /** The line is silent. The answer replaces the copy whenever it comes. */
  async function showCopy(url: string, isWanted: StillCurrent): Promise<void> {
    const copy = await exchange(host.transport, url, { signal: deviceOnlySignal() }).catch(() => undefined);
    if (!copy || !isWanted()) return;
    try {
      take(copy, "full", 0);
    } catch {
      return;
    }
    render();
  }

  /** A forced read overtakes a running one: a request that left before a check cannot show it. */
  async function refresh({ force = false } = {}): Promise<void> {
    if (!isActive() || (!force && (running || document.hidden))) return;
    const mode = !shown || hasPassed(lastFullAt, FULL_EVERY_MS) ? "full" : "live";
    const isLiveDue = shown?.home.shift.state === "active" && hasPassed(lastLiveAt, LIVE_EVERY_MS);
    if (!force && mode === "live" && !isLiveDue) return;
    running?.abort();
    const turn = new AbortController();
    running = turn;
    const [isCurrent, startedAt] = [captureReadScope(), Date.now()];
    const receipts = listenForReceipts({ isLive: !force && shown !== undefined });
    const url = myUrl("/api/my/home", { mode });
    const asked = Promise.allSettled([exchange(host.transport, url, { cache: "no-store", signal: turn.signal })]);
    if (!shown && !(await waitAtMost(asked, copyPatienceMs())))
      await showCopy(url, () => !turn.signal.aborted && isCurrent());
    const [fetched] = await asked;
    if (turn.signal.aborted) return;
    running = undefined;
    // The profile was renewed meanwhile, or midnight came. Nobody else would end the placeholder.
    if (!isCurrent()) return !shown && captureReadScope()() ? refresh({ force }) : undefined;
    const answer = fetched.status === "fulfilled" ? fetched.value : undefined;
    try {
      if (fetched.status === "rejected") throw fetched.reason;
      receipts.heard(take(fetched.value, mode, startedAt) ? fetched.value.reply.earnings : undefined);
    } catch (error) {
      receipts.heard(undefined);
      fail(error, answer?.response.status);
    }
    render();
  }

  function deactivate(): void {
    running?.abort();
    running = undefined;
    document.body.classList.remove("portal-beta-active");
  }

  function activate(next: PortalVisit): Promise<void> {
    visit = next;
    failure = "";
    next.signal.addEventListener("abort", deactivate);
    addEventListener("online", () => refresh({ force: true }), { signal: next.signal });
    addEventListener("offline", render, { signal: next.signal });
    document.body.classList.add("portal-beta-active");
    render();
    return refresh({ force: true });
  }

  onShiftMoneyChanged(host, () => {
    // The month has moved too, also while another tab is open.
    lastFullAt = 0;
    return refresh({ force: true });
  });
  bindActions(host, root, { click: { "tasks-open": (task) => globals.openMyTasksDialog(task) } });

  return { open: activate, refresh: () => refresh() };
}
