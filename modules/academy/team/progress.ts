// The pane «Прогресс команды»: the photographers of the current city, each as their own academy tells it.
import type { AcademyOverview, AcademyTeamReport } from "../../../contracts/academy";
import type { Host, HostCity } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { Reply } from "../../../contracts/reply";
import { isRendered } from "../../../lib/dom/dom";
import { html, typed } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { addDaysIso } from "../../../lib/domain/dates";
import { accepted, exchange, withQuery } from "../../../lib/net/api";
import { asRecords, asText } from "../../../lib/parse";
import { boardHtml, boardRowHtml } from "../../../lib/screen/look/board";
import { chipHtml } from "../../../lib/screen/look/controls";
import { meterHtml, stripHtml } from "../../../lib/screen/look/figures";
import { emptyHtml, noticeHtml } from "../../../lib/screen/look/panels";
import type { Tone } from "../../../lib/screen/look/tone";
import { createRead } from "../../../lib/screen/read";
import type { PaneFactory } from "../admin/pane";
import { TEAM } from "./everyone";
import "./team.css";

const MOST_PEOPLE = 80;
/**
 * The number of overview reads under way at the same time, so a full list of 80 is worked through
 * by four workers.
 */
const AT_ONCE = 4;
/** Whoever has studied since is on the way, however much is left. */
const STUCK_AFTER_DAYS = 7;
/** One read for each photographer. */
const LIMIT_MS = 60_000;

interface ProgressRow {
  id: string;
  name: string;
  rankTitle: string;
  points: number;
  testsTotal: number;
  testsPassed: number;
  pct: number;
  certs: number;
  /** The last day of study; unknown where the server tells it of nobody by that id or name. */
  lastActivity?: string;
}

interface Progress {
  rows: ProgressRow[];
  /** Some photographers could not be read. */
  isPartial: boolean;
  /**
   * Tells a city without photographers from one where every read failed: `rows` is empty in both,
   * but the message differs.
   */
  hasPeople: boolean;
}

function progressOf(
  { id, name, lastActivity }: Pick<ProgressRow, "id" | "name" | "lastActivity">,
  { profile, modules, certificates }: AcademyOverview,
): ProgressRow {
  // Adds up one figure over all the modules; an empty list gives 0.
  const sum = (count: (module: (typeof modules)[number]) => number) =>
    modules.reduce((total, module) => total + count(module), 0);
  // The share is worked out from these sums, not as an average of modules: 3 passed of 5 gives 60.
  // With no tests at all it is set to 0, which avoids dividing by zero.
  const testsTotal = sum(({ tests }) => tests);
  const testsPassed = sum((module) => module.testsPassed);
  return {
    id,
    name: name || "Фотограф",
    rankTitle: profile?.rankTitle ?? "",
    points: profile?.points ?? 0,
    testsTotal,
    testsPassed,
    pct: testsTotal ? Math.round((testsPassed / testsTotal) * 100) : 0,
    certs: certificates?.length ?? 0,
    lastActivity,
  };
}

type Standing = readonly [label: string, tone: Tone];

export function standingOf(
  { testsPassed, pct, lastActivity = "" }: Pick<ProgressRow, "testsPassed" | "pct" | "lastActivity">,
  today: string,
): Standing {
  // The order of the checks matters. Without a passed test the label is this one, even for
  // somebody who read a lesson today.
  if (!testsPassed) return ["не начал", "muted"];
  if (pct >= 100) return ["готов", "good"];
  // ISO dates compare correctly as text. For today = 2026-07-16 the limit is 2026-07-09: the 8th
  // is stuck, the 9th is not yet. An unknown last day is "", which sorts before every date, so
  // below 60% it counts as stuck; at exactly 60% nobody does.
  const isStuck = pct < 60 && lastActivity < addDaysIso(today, -STUCK_AFTER_DAYS);
  return isStuck ? ["застрял", "warn"] : ["в процессе", "info"];
}

/** Equal ones stay in the order of the city's list. */
export function ranked(rows: readonly ProgressRow[]): ProgressRow[] {
  // A difference of 0 in percent falls through to points. toSorted is stable and returns a copy,
  // so the caller's list keeps its order.
  return rows.toSorted((one, other) => other.pct - one.pct || other.points - one.points);
}

function rowHtml(row: ProgressRow, today: string): Html {
  const { id, name, rankTitle, testsPassed, testsTotal, pct, certs } = row;
  // The chip and the meter share this tone, except that "muted" becomes "info" on the meter.
  const [label, tone] = standingOf(row, today);
  return boardRowHtml({
    key: id,
    title: typed(name),
    note: html`<span>${rankTitle}</span> · <span>${testsPassed}/${testsTotal} тестов</span>${certs > 0 && ` · 🏅${certs}`}`,
    cells: [
      html`<span class="acad-team-bar">${meterHtml({ value: pct, of: 100, tone: tone === "muted" ? "info" : tone })}</span>`,
      html`<b class="amount">${pct}%</b>`,
      chipHtml(label, tone),
    ],
  });
}

function progressHtml({ rows, isPartial, hasPeople }: Progress, city: HostCity): Html {
  // Taken once for the whole paint, so the counts in the strip and the labels in the rows are
  // judged by the same day.
  const today = city.today();
  if (!hasPeople) return emptyHtml({ icon: "users", title: "В городе нет фотографов." });
  if (!rows.length) return emptyHtml({ icon: "users", title: "Нет данных о прогрессе." });
  // Matches on the label's text, so the words passed in below must equal those that standingOf
  // returns. A label reworded in one place alone would count 0.
  const count = (label: string) => rows.filter((row) => standingOf(row, today)[0] === label).length;
  return html`<h3 class="title" data-i18n-skip>${city.title()}</h3>
    ${isPartial && noticeHtml({ text: "Показаны не все: часть данных не пришла", icon: "cloud-off", tone: "warn" })}
    ${stripHtml([
      { caption: "фотографов", icon: "users", figure: rows.length },
      { caption: "прошли всё", icon: "circle-check", tone: "good", figure: count("готов") },
      { caption: "застряли", icon: "hourglass", tone: "warn", figure: count("застрял") },
      { caption: "не начали", icon: "circle-dashed", figure: count("не начал") },
    ])}
    ${boardHtml({ label: "Прогресс команды", columns: "minmax(6rem, 14rem) 3rem 6.5rem", rows: ranked(rows).map((row) => rowHtml(row, today)) })}`;
}

/** Of each in the order of the list, a few at a time. Nothing for one that did not come. */
async function readEach<Item, Result>(items: readonly Item[], readOne: (item: Item) => Promise<Result>) {
  const results: (Result | undefined)[] = [];
  // All workers draw from this one iterator, so no item is taken twice. With ten items the first
  // four workers take 0 to 3, and whichever finishes first takes 4. Giving each worker its own
  // iterator would read everybody four times.
  const waiting = items.entries();
  async function work(): Promise<void> {
    // The failure is caught for each item, so one lost read leaves undefined at its index and the
    // worker goes on. Writing by index keeps the list's order whatever the order of arrival.
    for (const [index, item] of waiting) results[index] = await readOne(item).catch(() => undefined);
  }
  await Promise.all(Array.from({ length: AT_ONCE }, work));
  return items.map((_item, index) => results[index]);
}

export const createTeamProgress: PaneFactory = (host: Host, box) => {
  const [notice, list] = [0, 1].map(() =>
    box.appendChild(Object.assign(document.createElement("div"), { className: "stack" })),
  );
  /** Complete, and of this reply about the city. While that stays the same, nobody is read again. */
  let known: { signature: string; progress: Progress } | undefined;
  // Set by open() and refresh() just before they start a read, and consulted by readProgress. True
  // means that a background refresh is running over data already on screen.
  let isQuiet = false;

  // "no-store" keeps the browser's HTTP cache out of it, so a read that is made at all goes to the
  // server.
  async function get(url: string, signal: AbortSignal, failure: string): Promise<Reply> {
    return accepted(await exchange(host.transport, url, { cache: "no-store", signal }), failure);
  }

  async function readProgress(reply: Reply, signal: AbortSignal): Promise<Progress> {
    if (!Array.isArray(reply.team)) throw new Error("Не удалось обновить прогресс команды");
    // Held for the whole read: the filter, the signature and the employees request then speak of
    // one city, even if the host moves to another during the awaits.
    const city = host.city.code();
    const { team, totals } = reply as unknown as AcademyTeamReport;
    const own = team.filter(({ cityCode }) => cityCode.toLowerCase() === city.toLowerCase());
    // Covers whatever the server reported about this city's people, plus the totals, so a lesson
    // read by one of them or a new test in the course changes it. Other cities' changes do not.
    const signature = JSON.stringify([city, totals, own]);
    // The shortcut that keeps a refresh down to the single team request. Opening the pane skips it
    // and reads everybody anew.
    if (isQuiet && known?.signature === signature) return known.progress;

    const failure = "Не удалось обновить состав команды";
    const { employees } = await get(withQuery("/api/employees", { city }), signal, failure);
    if (!Array.isArray(employees)) throw new Error(failure);
    // An entry without an id is dropped, since the overview is asked for by id.
    const listed = asRecords(employees).filter(({ id }) => asText(id));
    // As a number this is 0 for those who stay and 1 for those who left. The stable sort puts the
    // former first in list order, before the cut to 80.
    const hasLeft = ({ status }: Record<string, unknown>) => status === "fired";
    // After some years more have left than there is room for.
    const people = listed.toSorted((one, other) => Number(hasLeft(one)) - Number(hasLeft(other))).slice(0, MOST_PEOPLE);
    const rows = await readEach(people, async ({ id, full_name }) => {
      // readEach catches this as well, so after an abort the people still waiting are passed over
      // without a request.
      signal.throwIfAborted();
      const overview = await get(withQuery("/api/academy/overview", { as: asText(id) }), signal, "Ошибка");
      const person = { id: asText(id), name: asText(full_name) };
      // A report entry that has an employeeId is matched by it alone; the name decides only for
      // entries without one. No match leaves the last day unknown.
      const known = own.find(({ employeeId, name }) => (employeeId ? employeeId === person.id : name === person.name));
      return progressOf({ ...person, lastActivity: known?.lastActivity }, overview as unknown as AcademyOverview);
    });
    // hasPeople looks at who was asked for, not at who answered, so failed reads do not pass for
    // an empty city.
    const progress = { rows: rows.filter((row) => row !== undefined), hasPeople: people.length > 0, isPartial: false };
    progress.isPartial = progress.rows.length < people.length;
    // What is on screen is older, but whole.
    if (progress.isPartial && isQuiet) throw new Error("Не удалось обновить прогресс команды");
    // A partial result is forgotten, so the next refresh reads everybody again even if the
    // signature is unchanged. The throw above leaves the earlier complete result in place.
    known = progress.isPartial ? undefined : { signature, progress };
    return progress;
  }

  // Control runs from the team report through `complete`, which makes the further requests and
  // wraps their outcome, to `parse`, which merely unwraps it for painting. The time limit
  // therefore has to cover all the overview reads.
  const read = createRead<Progress>(host, {
    url: () => TEAM,
    complete: async (reply, signal) => ({ ok: true, progress: await readProgress(reply, signal) }),
    parse: ({ progress }) => progress as Progress,
    paint: (data) => patch(list, data ? progressHtml(data, host.city) : html``),
    notice: () => notice,
    failure: "Не удалось обновить прогресс команды",
    skeletonLines: 4,
    limitMs: LIMIT_MS,
  });

  function open(): Promise<boolean> {
    // Has to come before reload(), because readProgress looks at it. An opened pane would rather
    // show part of the team with a notice than fail.
    isQuiet = false;
    return read.reload();
  }

  function enterCity(): void {
    // Clearing comes first, so the former city's people are gone before the new read starts. A
    // pane that is not on screen then waits until it is opened.
    read.clear();
    if (isRendered(box)) void open();
  }

  addEventListener("tarkel:city-changed", enterCity, { signal: host.signal });
  return {
    open,
    refresh(context) {
      // Quiet only when there is something on screen to protect. With nothing read yet, a refresh
      // accepts a partial result as opening does.
      isQuiet = Boolean(read.data);
      return read.refresh(context);
    },
  };
};
