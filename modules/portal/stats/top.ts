// One reply holds both scopes under both metrics, so only another period is read anew.

import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { PortalTab } from "../../../contracts/portal";
import type { Reply } from "../../../contracts/reply";
import { warnOnFailure } from "../../../lib/async";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { parseGamifConfig } from "../../../lib/domain/gamif-config";
import { ptopRange } from "../../../lib/domain/top-periods";
import { globals } from "../../../lib/globals";
import { isRecord } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { segmentsHtml } from "../../../lib/screen/look/controls";
import { bindLook } from "../../../lib/screen/look/keyboard";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { leaderboardMemes } from "../../../lib/screen/memes/memes";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import { myUrl } from "../cabinet";
import { type Metric, parseBoards, topBoardHtml } from "./top-board";

/**
 * The timeout text in createTop names this limit in seconds, so the two have to change together.
 */
const LIMIT_MS = 15_000;

/**
 * The values go into the request as they stand and also into ptopRange, so they are more than
 * labels for the buttons.
 */
const PERIODS = [
  { value: "day", label: "День" },
  { value: "week", label: "Неделя" },
  { value: "decade", label: "Декада" },
  { value: "month", label: "Месяц" },
  { value: "all", label: "Всё время" },
];
const SCOPES = [
  { value: "city", label: "Город" },
  { value: "network", label: "Вся сеть" },
];
const METRICS = [
  { value: "revenue", label: "Выручка" },
  { value: "quality", label: "Качество" },
];
/**
 * The keys must match the values of SCOPES, because scope() is used as an index here and in the
 * parsed reply.
 */
const PANELS = {
  city: {
    icon: "map-pin",
    title: "Топ твоего города",
    text: "Рейтинг среди фотографов твоего города",
    place: "Твоё место в городе",
  },
  network: {
    icon: "globe",
    title: "Вся сеть Tarkel",
    text: "Рейтинг среди фотографов всех городов",
    place: "Твоё место в сети",
  },
};

/**
 * A reply without a city record is itself read as the city block. The network has no such
 * fallback.
 */
function parseTop(reply: Reply) {
  return {
    city: parseBoards(isRecord(reply.city) ? reply.city : reply),
    network: parseBoards(reply.network),
    slots: parseGamifConfig(reply).leaderboardMemes,
  };
}

/**
 * Period and scope are kept in the host's state, while the metric lives in this closure and starts
 * from revenue whenever the tab is created. Painting reads all three afresh, so a handler changes
 * its value first and renders afterwards.
 */
export function createTop(host: Host): PortalTab {
  const { state } = host;
  const { portalTopBar, portalTop } = findElements({ portalTopBar: "element", portalTop: "element" });
  const period = () => state.ptopPeriod || "month";
  // Any value but "network" becomes "city", so the lookups in PANELS and in the data can't miss.
  const scope = () => (state.ptopScope === "network" ? "network" : "city");
  let metric: Metric = "revenue";

  // The address is a function because period and business date may change between reads. New data
  // and a new status lead to the same full render, which works out from top what to show.
  const top = createRead(host, {
    url: () => myUrl("/api/my/leaderboard", { ...ptopRange(period(), host.city.businessDate()), period: period() }),
    parse: parseTop,
    paint: renderMyTop,
    onStatus: renderMyTop,
    failure: "Не удалось загрузить рейтинг",
    limitMs: LIMIT_MS,
    timeoutText: "Рейтинг не ответил за 15 секунд",
  });

  // Picks one of three bodies: a failure, a skeleton or the board. The order matters, since a
  // failed first read also has no data and would otherwise look as if it were still loading.
  function boardHtml(): Html {
    const { data, status } = top;
    // A quiet failure leaves an already loaded board on screen. Without data even a quiet one is
    // shown.
    if (status.failure && (!data || status.failure.mode !== "quiet")) {
      return emptyHtml({
        icon: "crown",
        title: status.failure.message,
        text: "Переключи период или открой вкладку ещё раз.",
      });
    }
    if (!data) return skeletonHtml();
    return topBoardHtml(data[scope()][metric], PANELS[scope()].place, { period: period(), slots: data.slots });
  }

  // Redraws the switches together with the panel, so the chosen marks follow the current period,
  // scope and metric.
  function renderMyTop(): void {
    const panel = PANELS[scope()];
    patch(
      portalTopBar,
      html`${segmentsHtml({ label: "Период", mark: "data-ptop-period", chosen: period(), choices: PERIODS })}
        ${segmentsHtml({ label: "Охват", mark: "data-ptop-scope", chosen: scope(), choices: SCOPES })}
        ${segmentsHtml({ label: "Показатель", mark: "data-ptop-metric", chosen: metric, choices: METRICS })}`,
    );
    const hasChanged = patch(
      portalTop,
      html`<section class="panel top-panel" data-ptop-panel="${scope()}">
        <header class="portal-entry">${icon(panel.icon)}<span><b>${panel.title}</b><span>${panel.text}</span></span></header>
        ${boardHtml()}
      </section>`,
    );
    // The memes are hydrated only after the patch reports a change, and it has to come second
    // because it works on the markup just placed.
    if (hasChanged) leaderboardMemes.hydrate(portalTop);
  }

  // The loader is optional, and a failure in it is only warned about, so the board doesn't depend
  // on it.
  function askTower(): void {
    warnOnFailure("[top] the duel tower failed", () => globals.loadMyDuelTower?.({ scope: scope(), quiet: true }));
  }

  // Choosing the current period again does nothing. The new one is stored before the load, because
  // the address is built from the state.
  function applyTopPeriod(value: string): void {
    if (value === period()) return;
    state.ptopPeriod = value;
    void top.load();
  }

  // The board is redrawn from data already held, but the tower is asked again because its request
  // carries the scope.
  function applyTopScope(value: string): void {
    state.ptopScope = value;
    renderMyTop();
    askTower();
  }

  // The value comes from markup as plain text, so it is narrowed to one of the two metrics before
  // it is used as a key.
  function applyTopMetric(value: string): void {
    metric = value === "quality" ? "quality" : "revenue";
    renderMyTop();
  }

  bindLook(portalTopBar, host.signal);
  bindActions(host, portalTopBar, {
    click: { "ptop-period": applyTopPeriod, "ptop-scope": applyTopScope, "ptop-metric": applyTopMetric },
  });

  return {
    open(visit) {
      askTower();
      return top.load(visit);
    },
    // The tower is asked on a refresh too, as it isn't part of this read; only the board's result
    // is returned.
    refresh(context) {
      askTower();
      return top.refresh(context);
    },
  };
}
