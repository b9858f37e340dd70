// «Регион»: the month of the cities that a manager holds. The same money as on the regional screen.

import type { RegionAnalysis } from "../../../contracts/analysis";
import type { CityRecord } from "../../../contracts/city";
import type { Html } from "../../../contracts/html";
import type { Reply } from "../../../contracts/reply";
import { html, typed } from "../../../lib/dom/html";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { citiesText } from "../../../lib/domain/counts";
import { withQuery } from "../../../lib/net/api";
import { asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { createRead } from "../../../lib/screen/read";
import { checkWarningHtml } from "../checks/warning";
import type { Analysis, Tab } from "../context";
import { moneyText } from "../days/words";
import { createOwnPlace } from "../own-place";
import { controlHtml } from "./attention";
import { citiesHtml } from "./cities";
import { moneyHtml } from "./money";
import { paceHtml } from "./pace";
import { readRegion } from "./record";

/**
 * Used both for a reply that cannot be read and as the failure text of the read.
 */
const FAILED = "Региональная аналитика недоступна";

/**
 * Throws when no region can be read from the reply, so what it returns always has one. The known
 * cities are passed on to readRegion.
 */
function parse(reply: Reply, known: readonly CityRecord[]): Pick<RegionAnalysis, "regional" | "month"> {
  const regional = readRegion(reply, known);
  if (!regional) throw new Error(FAILED);
  return { regional, month: asText(reply.month) };
}

function contentHtml({ regional, month }: Pick<RegionAnalysis, "regional" | "month">): Html {
  const { displayName, cities, monthly, currencyBuckets } = regional;
  // Takes the currency of the first bucket, and none when there are no buckets. It serves the
  // warning about the checks of the whole month; the other parts choose their currencies
  // themselves.
  const money = (amount: number) => moneyText(amount, currencyBuckets[0]?.currencyCode);
  return html`<header class="analysis-region">
      <div><h3 class="title">${displayName ? typed(displayName) : "Мой регион"}</h3>
        <span class="note">${citiesText(cities.length)} · ${monthLabelRu(month)}</span></div>
      ${buttonHtml({ label: "Обновить", icon: "refresh-cw", kind: "quiet", isSmall: true, marks: { "data-region-reload": true } })}
    </header>
    ${moneyHtml(regional)}${checkWarningHtml(monthly.checkConsistency, money)}${paceHtml(regional)}
    <h3 class="analysis-heading">Темп и экономика <span class="note">оборот · план · прогноз · эффективность</span></h3>
    ${citiesHtml(regional)}${controlHtml(regional)}`;
}

/**
 * Sets up the tab once: the read fetches and holds the data, and paint draws whatever it holds at
 * that moment. The place is shared by both, as it shows the content and also receives the notices
 * of the read.
 */
export function createRegion(analysis: Analysis): Tab {
  const { host, page } = analysis;
  const place = createOwnPlace();
  const region = createRead(host, {
    // The first of the month names it: without a date the server would tell of the running day's.
    url: () => {
      // The month and the right are looked at whenever the address is asked for, so a later change
      // of either counts. Without the right there is no address, hence nothing to request.
      const month = analysis.month();
      return isAllowed()
        ? withQuery("/api/reg-summary", { month, date: `${month}-01`, detail: "analysis" })
        : undefined;
    },
    // The cities are taken from the state when a reply is parsed, not when the tab is created.
    parse: (reply) => parse(reply, host.state.cities),
    onNews: analysis.repaint,
    notice: place.notice,
    skeletonLines: 8,
    failure: FAILED,
  });

  /** Asked without the right, the server would refuse, and the device would lose what it has saved. */
  function isAllowed(): boolean {
    const { profile } = host.state;
    // An employee is turned away even if the flag for the regional view is set.
    if (!profile || profile.role === "employee" || !profile.can_view_regional) return false;
    // The flag alone is not enough: the person must also manage users, be an owner or hold at
    // least one city. An empty list has length 0 and so gives no access.
    return Boolean(profile.can_manage_users || profile.is_owner || profile.regional_cities?.length);
  }

  // Bound once to the page, while the button marked data-region-reload is written anew with the
  // content.
  bindActions(host, page, { click: { "region-reload": () => analysis.openTab("regional") } });

  return {
    id: "regional",
    label: "Регион",
    isAllowed,
    liveCity: () => "",
    read: region,
    // Before the first data arrives the place is given empty content.
    paint: (element) => place.show(element, region.data ? contentHtml(region.data) : html``),
  };
}
