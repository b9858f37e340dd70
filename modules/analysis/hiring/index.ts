// «Найм»: where candidates come from, and who brings them to their shifts.
import { isRendered } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { isReadOnlyProfile } from "../../../lib/domain/offline-actor";
import { withQuery } from "../../../lib/net/api";
import { asRecord, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { report as tell } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import type { Analysis, Tab } from "../context";
import { boardHtml } from "./board";
import { controlsHtml, periodNamed } from "./controls";
import { type CityChoice, concernsReport, datesOf, type HiringPeriod, parseReport } from "./report";
import "./hiring.css";

const LIMIT_MS = 15_000;
/** A burst of changes causes one read. */
const SETTLE_MS = 150;
const ALL_CITIES = "all";

interface Choice {
  city: string;
  period: HiringPeriod;
}

function placeOf(className = ""): HTMLElement {
  return Object.assign(document.createElement("div"), { className });
}

export function createHiring(analysis: Analysis): Tab {
  const { host, page, repaint } = analysis;
  const { state, signal } = host;
  const [controls, notice, board] = [placeOf(), placeOf(), placeOf("stack")];
  /** The day of the last read: a range that ends today must not empty the screen at midnight. */
  let today = host.city.today();
  /** Of the last report, whichever it was: the choice has to stay while another one loads or fails. */
  let cities: readonly CityChoice[] = [];
  const chosen: Choice = { city: ALL_CITIES, period: "month" };
  let settling = 0;

  const report = createRead(host, {
    url() {
      const { city, period } = chosen;
      return withQuery("/api/hiring/attribution", { ...datesOf(period, analysis.month(), today), city });
    },
    parse: parseReport,
    paint(data) {
      cities = data?.cities ?? cities;
      repaint();
    },
    onStatus: repaint,
    notice: () => notice,
    limitMs: LIMIT_MS,
    failure: "Аналитика найма не обновлена",
  });
  const linking = createCommand(host, { failure: "Не удалось связать записи", keyField: false });

  function statusText(): string {
    const { loading, failure, hasData } = report.status;
    const label = loading ? "Обновляем" : failure ? "Не обновлено" : settling ? "Данные требуют обновления" : "";
    return label && hasData ? `${label} · показаны предыдущие данные` : label;
  }

  function choose(change: Partial<Choice>): Promise<boolean> {
    Object.assign(chosen, change);
    today = host.city.today();
    return report.load();
  }

  async function link(interviewId: string, control: HTMLElement): Promise<void> {
    const row = report.data?.needsReview.find((each) => each.interviewId === interviewId);
    if (!row?.suggestedEmployee) return;
    const { city, suggestedEmployee } = row;
    const body = { city, interviewId, employeeId: suggestedEmployee.employeeId };
    const outcome = await linking.send({ path: "/api/hiring/link", body, about: interviewId, control });
    if (outcome.kind === "accepted") {
      host.toast(`Связано: ${asText(outcome.reply.employeeName) || "сотрудник"}`, "success");
      report.amend((data) => ({ ...data, needsReview: data.needsReview.filter((each) => each !== row) }));
      // Hiring's own lists must not offer the hire again. The report hears it too, and is read anew.
      const resources = ["interviews", "candidates", "employees"];
      globalThis.TarkelHiringSync?.publish({ source: "analysis", action: "employee-linked", city, resources });
    } else {
      tell(host, outcome);
      if (outcome.kind === "conflict") await report.reload();
    }
  }

  function heard(event: Event): void {
    const change = asRecord(event instanceof CustomEvent && event.detail);
    if (settling || !isRendered(controls) || !concernsReport(change, chosen.city)) return;
    settling = window.setTimeout(() => {
      settling = 0;
      // Never joins a read that left before the change.
      if (isRendered(controls)) void report.reload();
    }, SETTLE_MS);
    repaint();
  }

  addEventListener("tarkel:hiring-data-changed", heard, { signal });
  signal.addEventListener("abort", () => clearTimeout(settling));
  bindActions(host, page, {
    click: { "hiring-period": (period) => choose({ period: periodNamed(period) }), "hiring-link": link },
    change: {
      "hiring-city"(_, select) {
        // The live refresh waits for whoever is in a field, and would wait for ever.
        select.blur();
        return choose({ city: select.value || ALL_CITIES });
      },
    },
  });

  return {
    id: "hiring",
    label: "Найм",
    hasMore: true,
    liveCity: () => (chosen.city === ALL_CITIES ? "" : chosen.city),
    paint(place) {
      if (!controls.isConnected) place.append(controls, notice, board);
      patch(
        controls,
        controlsHtml({ ...chosen, cities, status: statusText(), isStale: Boolean(report.status.failure) }),
      );
      const mayLink = state.profile !== null && !isReadOnlyProfile(state.profile);
      patch(board, report.data ? boardHtml(report.data, mayLink) : html``);
      board.hidden = !report.data;
    },
    read: {
      /** Anything else is told beside the filters. */
      get status() {
        return statusText() ? undefined : report.status;
      },
      load(visit) {
        today = host.city.today();
        return report.load(visit);
      },
      refresh(context) {
        today = host.city.today();
        return report.refresh(context);
      },
    },
  };
}
