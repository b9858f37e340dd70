// A tap takes a day round: available, busy, unmarked. What is sent is the mark on which the taps stop, and one that still
// waits on this device is dashed.

import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { PortalTab } from "../../../contracts/portal";
import type { Reply } from "../../../contracts/reply";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { patch } from "../../../lib/dom/patch";
import { dayAndMonth, mondayOf, WEEKDAYS_SHORT } from "../../../lib/domain/calendar";
import { addDaysIso } from "../../../lib/domain/dates";
import { datesOfWeek } from "../../../lib/domain/shift-board";
import { isLeased } from "../../../lib/domain/shift-replies";
import { globals } from "../../../lib/globals";
import { asRecord, asRecords, asText, errorMessage } from "../../../lib/parse";

import { bindActions } from "../../../lib/screen/actions";
import { AVAIL_LABEL } from "../../../lib/screen/availability-mark";
import { createCommand, type Write } from "../../../lib/screen/command";
import { tellEnding } from "../../../lib/screen/ending";
import { type FollowedWrite, followWrites } from "../../../lib/screen/follow";
import { chipHtml } from "../../../lib/screen/look/controls";
import { isFailed } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import { myUrl, refusesInPreview } from "../cabinet";
import { receiptsIn, withLaterReceipts } from "../writes/receipts";
import { weekStepperHtml } from "./week";

const PATH = "/api/my/availability";
const UNMARKED = "";
/** Longer than between two taps that go on to the next mark. */
const TAPS_END_MS = 700;
const AVAIL_CYCLE: Readonly<Record<string, string | undefined>> = { available: "unavailable", unavailable: UNMARKED };

function parseAvailability(reply: Reply) {
  const days = [...asRecords(reply.days), ...receiptsIn(reply).map(({ body }) => body)];
  return {
    city: asText(reply.city),
    marks: new Map(days.map(({ day, status }) => [asText(day), asText(status)])),
    isLeased: isLeased(reply),
    employeeId: asText(asRecord(asRecord(reply.offlineOperations).actor).employeeId),
    baselines: asRecord(reply.offlineCurrent),
  };
}

type Availability = ReturnType<typeof parseAvailability>;

export function createAvailability(host: Host): PortalTab {
  const { state } = host;
  const elements = findElements({
    portalAvailView: "element",
    portalAvailBar: "element",
    portalAvailQueue: "element",
    portalAvailNotice: "element",
    portalAvail: "element",
  });
  const command = createCommand(host, { failure: "Не удалось сохранить", keyField: false });
  const monday = () => state.portalAvailWeek || mondayOf(host.city.today());
  const url = () => myUrl(PATH, { from: monday(), to: addDaysIso(monday(), 6) });
  const read = createRead(host, {
    url,
    complete: (reply) => withLaterReceipts(PATH, reply),
    parse: parseAvailability,
    paint,
    notice: () => elements.portalAvailNotice,
    failure: "Не удалось загрузить",
  });
  let writes: FollowedWrite[] = [];
  /** By day, the last mark set here that is not among `writes` yet, with its key once it has one. */
  const pressed = new Map<string, { status: string; key?: string }>();
  /** Confirmed marks that no read has brought yet, by their keys. */
  const unread = new Set<string>();
  /** By day. Setting a mark and taking it off are two kinds of request, and would not wait for each other. */
  const lastSent = new Map<string, Promise<unknown>>();
  /** By day, the mark that is being sent and is not among `writes` yet: a slow phone takes its time to store it. */
  const leaving = new Map<string, { status: string; key?: string }>();
  /** By day, what sends its mark once the taps have stopped. */
  const tapped = new Map<string, { timer: number; send(): void }>();

  /** The newest mark that no read has brought yet. */
  const ownOn = (day: string) =>
    writes.findLast((write) => write.body.day === day && (write.state === "waiting" || unread.has(write.key)));

  /** The next tap goes on from the person's own mark: a second one would else only repeat the first. */
  function markOn({ marks }: Availability, day: string) {
    const own = ownOn(day);
    const sent = leaving.get(day)?.status ?? (own && asText(own.body.status)) ?? marks.get(day) ?? UNMARKED;
    const isWaiting = pressed.has(day) || leaving.has(day) || own?.state === "waiting";
    return { status: pressed.get(day)?.status ?? sent, sent, isWaiting };
  }

  function dayHtml(week: Availability, day: string, weekday: number): Html {
    const { status, isWaiting } = markOn(week, day);
    const title = isWaiting && "Изменение ждёт подтверждения сервера";
    return html`<button class="${classes("my-day", day === host.city.today() && "is-today", isWaiting && "is-waiting")}" type="button"
      data-key="${day}" data-avail-day="${day}"${marksHtml({ title })}>
      <b>${WEEKDAYS_SHORT[weekday]}</b><span>${dayAndMonth(day)}</span>${status === UNMARKED ? chipHtml("Не отмечено") : AVAIL_LABEL[status]}
    </button>`;
  }

  function paint(week: Availability | undefined): void {
    patch(elements.portalAvailBar, weekStepperHtml(monday(), "portalAvail"));
    patch(
      elements.portalAvail,
      html`${week && datesOfWeek(monday()).map((day, weekday) => dayHtml(week, day, weekday))}`,
    );
    // A waiting mark shows on its day; only a refused one needs a card.
    elements.portalAvailQueue.hidden = !writes.some((write) => write.state === "refused");
    if (!elements.portalAvailQueue.hidden) void globals.renderWaitingActions(elements.portalAvailQueue);
  }

  function hear(heard: FollowedWrite[]): void {
    writes = heard;
    for (const { isNews, state: standing, key } of heard) if (isNews && standing === "confirmed") unread.add(key);
    for (const marks of [pressed, leaving])
      for (const [day, { key }] of marks) if (heard.some((write) => write.key === key)) marks.delete(day);
    paint(read.data);
    const ended = heard.filter((write) => write.isNews && write.state !== "waiting");
    for (const write of ended) if (write.state === "refused") host.toast(write.message, "error");
    if (ended.length && navigator.onLine) void showing(read.reload);
  }

  /** A read that left before a confirmation cannot show that mark. */
  async function showing(readAgain: () => Promise<boolean>): Promise<boolean> {
    const shown = [...unread];
    const isFresh = await readAgain();
    if (isFresh && shown.length) {
      for (const key of shown) unread.delete(key);
      paint(read.data);
    }
    return isFresh;
  }

  function offlineRoad(week: Availability, day: string, status: string): Write["offline"] {
    if (!week.isLeased || state.portalAs) {
      if (!navigator.onLine) throw new Error("Сначала загрузите доступность при подключении.");
      return undefined;
    }
    if (!globalThis.TarkelOfflineOperations) throw new Error("Офлайн-сохранение ещё не готово.");
    const own = ownOn(day);
    return {
      domain: "shifts",
      operation: status ? "shift.availability.set" : "shift.availability.delete",
      city: week.city,
      // What a read brings may have left between two marks.
      current: own?.state === "confirmed" ? own.baseline : week.baselines[day],
      entityKey: `availability:${week.employeeId}:${day}`,
      readPath: url(),
      title: "Доступность",
    };
  }

  async function sendMark(week: Availability, day: string, mark: { status: string; key?: string }): Promise<void> {
    const { status } = mark;
    const write: Write = status
      ? { path: PATH, body: { day, status } }
      : { path: `${PATH}/${encodeURIComponent(day)}`, method: "DELETE", body: { day } };
    const offline = offlineRoad(week, day, status);
    leaving.set(day, mark);
    const sending = Promise.resolve(lastSent.get(day)).then(() => command.send({ ...write, about: day, offline }));
    lastSent.set(day, sending);
    const outcome = await sending;
    if (isFailed(outcome)) host.toast(outcome.message, "error");
    else if (outcome.kind === "queued") {
      mark.key = outcome.key;
      const waits = "Доступность сохранена на устройстве — ждёт отправки";
      void tellEnding(host, outcome.key, { done: "Доступность сохранена", waits });
    } else if (outcome.kind === "accepted") await read.reload();
    const isSettled = outcome.kind !== "queued" || writes.some(({ key }) => key === outcome.key);
    for (const marks of [pressed, leaving]) if (isSettled && marks.get(day) === mark) marks.delete(day);
    paint(read.data);
  }

  function cycleAvailability(day: string): void {
    const week = read.data;
    if (!week || refusesInPreview(host)) return;
    const status = AVAIL_CYCLE[markOn(week, day).status] ?? "available";
    // Throws where nothing could be sent.
    offlineRoad(week, day, status);
    const mark = { status };
    pressed.set(day, mark);
    paint(read.data);
    const send = () => {
      clearTimeout(timer);
      tapped.delete(day);
      const present = read.data ?? week;
      if (markOn(present, day).sent !== status) return void sendMark(present, day, mark).catch(giveUp);
      pressed.delete(day);
      paint(read.data);
    };
    const giveUp = (error: unknown) => {
      pressed.delete(day);
      paint(read.data);
      host.toast(errorMessage(error), "error");
    };
    clearTimeout(tapped.get(day)?.timer);
    const timer = window.setTimeout(send, TAPS_END_MS);
    tapped.set(day, { timer, send });
  }

  /** Whoever leaves right after a tap has meant it. */
  function sendTapped(): void {
    for (const { send } of tapped.values()) send();
  }

  function loadMyAvailability(week: string, visit?: { signal: AbortSignal }): Promise<boolean> {
    sendTapped();
    state.portalAvailWeek = week;
    paint(read.data);
    return read.load(visit);
  }

  bindActions(host, elements.portalAvailView, {
    click: {
      "week-jump": (weeks) => loadMyAvailability(addDaysIso(monday(), Number(weeks) * 7)),
      "avail-day": cycleAvailability,
    },
  });

  const { signal } = host;
  addEventListener("pagehide", sendTapped, { signal });
  document.addEventListener("visibilitychange", () => document.hidden && sendTapped(), { signal });

  return {
    open(visit) {
      visit.signal.addEventListener("abort", sendTapped);
      followWrites(host, { operation: "shift.availability" }, hear, visit.signal);
      return loadMyAvailability(monday(), visit);
    },
    refresh: (context) => showing(() => read.refresh(context)),
  };
}
