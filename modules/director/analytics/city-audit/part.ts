// The audit has a read of its own. It lasts only while «Аналитика» shows a month, and follows every month read.
import type { CityManagementAudit } from "../../../../contracts/city-audit";
import type { Html } from "../../../../contracts/html";
import type { Reply } from "../../../../contracts/reply";
import { findElements } from "../../../../lib/dom/elements";
import { html } from "../../../../lib/dom/html";
import { patch } from "../../../../lib/dom/patch";
import { isRecord } from "../../../../lib/parse";
import { bindActions } from "../../../../lib/screen/actions";
import { createRead } from "../../../../lib/screen/read";
import type { Director, Part } from "../../context";
import { type AuditChoice, auditAbsentHtml, auditFailedHtml, cityAuditHtml } from "./markup";
import "./city-audit.css";

/**
 * Doubles as a marker: contentHtml compares a failure's message with this text to tell a general
 * failure from one that has an explanation.
 */
const UNAVAILABLE = "Сервер временно недоступен";
/** Its first read goes over two months of every city's shifts. */
const READ_LIMIT_MS = 30_000;

/**
 * Checks only the outer shape. An absent list or summary passes, since the drawing has defaults
 * for both, but a null list fails: defaults replace undefined alone. Fields inside a city are not
 * checked here.
 */
function isAudit(reply: Reply): reply is Reply & CityManagementAudit {
  const { cities = [], summary = {} } = reply;
  return Array.isArray(cities) && cities.every(isRecord) && isRecord(summary);
}

function parseAudit(reply: Reply): CityManagementAudit {
  if (!isAudit(reply)) throw new Error(UNAVAILABLE);
  return reply;
}

export function createCityAudit(director: Director): Part {
  const { host, reads } = director;
  const { dirCityAudit: section } = findElements({ dirCityAudit: "element" });
  // Made once and changed in place, so clearing or repeating the read does not lose the filter,
  // the search or the open cards.
  const choice: AuditChoice = { filter: "all", search: "", openCities: new Set() };
  // Asked anew at each use, as both the view and the summary can change between calls. It decides
  // the address, the content and whether a paint clears the read.
  const isWanted = () => director.shows("analytics") && director.summary() !== null;
  const read = createRead(host, {
    url: () => (isWanted() ? "/api/dir/city-audit" : undefined),
    parse: parseAudit,
    paint: renderDirCityAudit,
    onStatus: renderDirCityAudit,
    failure: UNAVAILABLE,
    limitMs: READ_LIMIT_MS,
  });

  function contentHtml(): Html {
    // The order of the checks matters: a failure is shown even if data are held, and the "not
    // loaded" notice is left for when there is neither.
    const { failure, loading } = read.status;
    if (!isWanted()) return html``;
    if (failure) {
      // The general text tells less than the status, so with 503 the person reads "Ошибка 503". A
      // status below 400 keeps the message, as it names no HTTP error.
      const isUnexplained = failure.message === UNAVAILABLE && failure.status >= 400;
      return auditFailedHtml(isUnexplained ? `Ошибка ${failure.status}` : failure.message);
    }
    // Over an audit already on display only a "load" disables the button; with no data, any kind
    // of loading shows the waiting notice.
    return read.data ? cityAuditHtml(read.data, choice, loading === "load") : auditAbsentHtml(loading !== undefined);
  }

  function renderDirCityAudit(): void {
    patch(section, contentHtml());
  }

  function choose(change: Partial<AuditChoice>): void {
    Object.assign(choice, change);
    renderDirCityAudit();
  }

  // Set.delete returns true if the city was there, so one call both closes an open card and tells
  // whether it has to be opened instead.
  function toggleCity(city: string): void {
    if (!choice.openCities.delete(city)) choice.openCities.add(city);
    renderDirCityAudit();
  }

  // A read that is under way is left to finish: on a busy evening a slow one would be overtaken for ever.
  reads.on("month", () => read.status.loading || read.refresh());
  bindActions(host, section, {
    click: {
      "city-audit-retry": () => read.reload(),
      "city-audit-filter": (filter) => choose({ filter }),
      "city-audit-toggle": toggleCity,
    },
    input: { "city-audit-search": (_, { value }) => choose({ search: value }) },
  });

  return {
    views: ["analytics"],
    paint({ revalidate }) {
      // An unwanted section drops its read. Otherwise a load starts only on revalidation with no
      // data, no failure and nothing under way; without the failure check, each revalidating paint
      // would repeat a failed request. The remaining cases just redraw.
      const { hasData, failure, loading } = read.status;
      if (!isWanted()) read.clear();
      else if (revalidate && !hasData && !failure && !loading) void read.load();
      else renderDirCityAudit();
    },
    leave: read.clear,
  };
}
