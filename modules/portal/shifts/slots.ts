/*
 * Builds the tab with the open places of a week, the person's own entries and the card of requests
 * kept on the device. One read fills the lists, and the followed writes fill the card; a write
 * that ends while online starts a new read, so the lists catch up with it. The chosen week lives
 * in `state.portalWeek`. The address, the stepper and the kept copy all go by it, so it has to be
 * set before painting or loading. The same tab can also open in a separate workspace, from a week
 * kept on the device.
 */
import type { Host } from "../../../contracts/host";
import type { PortalTab } from "../../../contracts/portal";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { mondayOf } from "../../../lib/domain/calendar";
import { addDaysIso } from "../../../lib/domain/dates";
import { bindActions } from "../../../lib/screen/actions";
import { borrowPart, openColdWorkspace } from "../../../lib/screen/cold/workspace";
import { type FollowedWrite, followWrites } from "../../../lib/screen/follow";
import { segmentsHtml } from "../../../lib/screen/look/controls";
import { createRead } from "../../../lib/screen/read";
import { myUrl } from "../cabinet";
import { type KeptWeek, prepareShifts } from "./cold";
import { deviceActionsHtml, isShiftCommand, placeOf } from "./device-actions";
import { createRequests, isOfWeek, isOwnCabinet, mayQueue, withDay } from "./requests";
import { mineHtml, type OwnWeek, openSlotsHtml, parseOwnWeek, WEEK_FAILURE, weekStepperHtml } from "./week";

export function createSlots(host: Host) {
  const { state, transport } = host;
  const elements = findElements({
    portalSlotsView: "element",
    portalWeekBar: "element",
    portalShiftActions: "element",
    portalSlotsNotice: "element",
    portalMine: "element",
    portalSlots: "element",
  });
  // Counted anew on each call, so a tab left open moves on with the calendar. On Sunday,
  // 2026-07-19, 0 gives 2026-07-13 and 1 gives 2026-07-20.
  const weekFromNow = (weeks: number) => addDaysIso(mondayOf(host.city.today()), weeks * 7);
  const monday = () => state.portalWeek || weekFromNow(0);
  /** Followed per visit, so a confirmation stays in sight after the read that follows it has cleared its record. */
  let writes: FollowedWrite[] = [];
  // Set by `openShiftsOffline` before it opens the tab; otherwise undefined, and nothing is read
  // ahead.
  let kept: KeptWeek | undefined;

  // In one's own cabinet the week is read through the outbox when there is one. Any other cabinet
  // goes straight to the transport.
  function request(url: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    const outbox = isOwnCabinet(host) ? globalThis.TarkelPWA : undefined;
    return outbox ? outbox.readShiftWeek(String(url), init) : transport.request(url, init);
  }

  const read = createRead<OwnWeek>(
    { ...host, transport: { ...transport, request } },
    {
      url: () => myUrl("/api/my/open-slots", { week: monday() }),
      parse: parseOwnWeek,
      // The kept reply counts only while its own week is shown. Otherwise its places would stand
      // under the label of another week.
      readAhead: () => (kept?.monday === monday() ? parseOwnWeek(kept.reply) : undefined),
      paint,
      onStatus: paintActions,
      notice: () => elements.portalSlotsNotice,
      failure: WEEK_FAILURE,
    },
  );
  const { enrollSlot, withdrawEnroll } = createRequests(host, read);

  // Without a week the lists are emptied but the bar is still drawn, so one can step on while a
  // read is running or after it has failed.
  function paint(week: OwnWeek | undefined): void {
    // For a week that is neither this one nor the next, `find` gives undefined and the text
    // "undefined" matches no choice, so neither segment is marked.
    const quick = segmentsHtml({
      label: "Неделя",
      mark: "data-week-quick",
      chosen: String([0, 1].find((weeks) => weekFromNow(weeks) === monday())),
      choices: [
        { value: "0", label: "Эта неделя" },
        { value: "1", label: "Следующая" },
      ],
    });
    patch(elements.portalWeekBar, html`${weekStepperHtml(monday(), "portalWeek")}${quick}`);
    patch(elements.portalMine, week ? mineHtml(week, host.city.today()) : html``);
    patch(elements.portalSlots, week ? openSlotsHtml(week) : html``);
  }

  function paintActions(): void {
    const week = read.data;
    const isShown = mayQueue(host, week) && !globalThis.TarkelPWA?.OFFLINE.paused;
    // False hides the card, while an empty list still shows it, with the word that the queue is
    // empty.
    const own = isShown && writes.filter(({ body }) => isOfWeek(body, week));
    elements.portalShiftActions.hidden = !own;
    patch(elements.portalShiftActions, own ? deviceActionsHtml(own, read.status.savedAt !== undefined) : html``);
  }

  function hear(heard: FollowedWrite[]): void {
    writes = heard;
    paintActions();
    // Writes that ended earlier come along in the list too. Without `isNews` they would be
    // announced again and start another read each time.
    const ended = heard.filter((write) => write.isNews && write.state !== "waiting");
    for (const write of ended) {
      const { date, time } = placeOf(write.body);
      // Its card stands below the list, out of sight.
      if (write.state === "refused") host.toast(withDay(write.message, date, time), "error");
    }
    // One read is enough for any number of ended writes. Offline it is left out.
    if (ended.length && navigator.onLine) void read.reload();
  }

  // Stores the week first, because painting and the read both take it from the state. The paint
  // before the load moves the label at once, without waiting for the reply.
  function loadMySlots(week: string, visit?: { signal: AbortSignal }): Promise<boolean> {
    state.portalWeek = week;
    paint(read.data);
    return read.load(visit);
  }

  // Removes a refused write and nothing else: a key that is unknown by now, or a write that still
  // waits, is left alone.
  async function discard(key: string): Promise<void> {
    const write = writes.find((each) => each.key === key);
    if (write?.state === "refused") await globalThis.TarkelPWA?.discardRejected(write.entry);
  }

  addEventListener("tarkel:offline-access-paused", paintActions, { signal: host.signal });
  bindActions(host, elements.portalSlotsView, {
    click: {
      "week-jump": (weeks) => loadMySlots(addDaysIso(monday(), Number(weeks) * 7)),
      "week-quick": (weeks) => loadMySlots(weekFromNow(Number(weeks))),
      "enroll-date": (date, button) => enrollSlot(date, button.dataset.enrollTime ?? "", button),
      "withdraw-id": withdrawEnroll,
      "shift-discard": discard,
    },
  });

  const tab: PortalTab = {
    open(visit) {
      // Clears what the last visit followed. `refresh` does not come through here, so
      // confirmations outlive the reads within a visit.
      writes = [];
      followWrites(host, { where: isShiftCommand }, hear, visit.signal);
      return loadMySlots(monday(), visit);
    },
    refresh: read.refresh,
  };

  // Answers false, with the state untouched, when there is nothing to open or no workspace. The
  // kept week has to be in place before `tab.open`, which takes both the week and the read-ahead
  // from it. Without a kept week the tab opens all the same and says what is missing.
  async function openShiftsOffline(): Promise<boolean> {
    const opening = await prepareShifts([0, 1].map(weekFromNow));
    const workspace = opening && openColdWorkspace(opening);
    if (!workspace) return false;
    kept = opening.kept;
    if (kept) state.portalWeek = kept.monday;
    else workspace.say("Нет сохранённых смен. Сначала откройте расписание с интернетом");
    borrowPart(workspace, elements.portalSlotsView);
    // Not awaited: true means that the workspace is open, not that a read has succeeded.
    void tab.open(workspace);
    return true;
  }

  return { tab, openShiftsOffline };
}
