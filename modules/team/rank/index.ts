// The board's mode «Рейтинг». The ratings are read once per visit, city and month, not with every refresh of the roster.
import type { Visit } from "../../../contracts/screen";
import type { RosterEmployee } from "../../../contracts/team";
import { html } from "../../../lib/dom/html";
import { globals } from "../../../lib/globals";
import { withQuery } from "../../../lib/net/api";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import { readStored, writeStored } from "../../../lib/storage";
import type { Narrowing, RankView, Team } from "../context";
import { metricNamed, parseCityRatings } from "./ranking";
import { headerHtml, nobodyHtml, rankingHtml } from "./view";

/**
 * The chosen metric is kept under this key between visits.
 */
const METRIC_KEY = "tq:tmb:rankmetric";
const SKELETON_LINES = 8;

export function createRankView(team: Team): RankView {
  const { host } = team;
  // Cuts the day off the business date: "2026-07-15" gives "2026-07".
  const currentMonth = () => host.city.businessDate().slice(0, 7);
  // A null `analysisMonth` means the current month, so the choice moves on with the calendar.
  const month = () => host.state.analysisMonth || currentMonth();
  const url = () => withQuery("/api/ratings/employees", { city: host.city.code(), month: month() });
  const repaint = () => team.repaint();
  // Data and status changes both end in a repaint of the whole board; `bodyHtml` then decides
  // which of them to show.
  const ratings = createRead(host, {
    url,
    parse: parseCityRatings,
    paint: repaint,
    onStatus: repaint,
    failure: "Не удалось загрузить рейтинг",
  });
  // A stored name that is missing or no longer a metric falls back to the total score.
  let metric = metricNamed(readStored(METRIC_KEY));
  // What the last read was asked for. It is compared at every paint to tell whether another is
  // due.
  let asked: { visit: Visit | undefined; about: string } | undefined;

  /** Also when a card has come or gone: a merge changes the main card's rating. */
  function readWhenDue(): void {
    // The key joins city, month and the number of people. A merge that takes the roster from 12 to
    // 11 changes it, while a refresh that keeps the number does not.
    const [visit, about] = [team.visit(), `${url()} ${team.employees().length}`];
    if (asked?.about === about && asked.visit === visit) return;
    // Noted before the read starts, because the read repaints and the repaint comes back here.
    // With the old key still in place, it would ask again without end.
    asked = { visit, about };
    // Not inside the paint that asks: a read repaints as it starts.
    queueMicrotask(() => void ratings.reload(visit));
  }

  // Failure is looked at first, so that a ranking read earlier is not shown under a month that
  // failed to load. Then comes the skeleton while there is no data, and only then the question of
  // whether anybody is visible.
  function bodyHtml(visible: readonly RosterEmployee[], narrowing: Narrowing) {
    const { data, status } = ratings;
    if (status.failure) {
      const action = buttonHtml({ label: "Повторить", marks: { "data-tmb-rating-retry": true } });
      return emptyHtml({ icon: "cloud-off", title: status.failure.message, action });
    }
    if (!data) return skeletonHtml(SKELETON_LINES);
    return visible.length > 0 ? rankingHtml(team, visible, data, metric) : nobodyHtml(narrowing);
  }

  // Changing the metric only repaints, as the ratings already hold every component. Changing the
  // month also just repaints, but the new address makes `readWhenDue` ask for new ratings.
  // Activating a formula rereads directly, since neither city, month nor headcount has changed.
  bindActions(host, team.page, {
    click: {
      "tmb-rankmetric"(name) {
        metric = metricNamed(name);
        writeStored(METRIC_KEY, metric);
        repaint();
      },
      "tmb-rating-retry": () => ratings.reload(),
      "rating-quality-open": () => globals.openRatingQuality(host.city.code(), month()),
      "rating-rules-open": () =>
        globals.openRatingFormula({ city: host.city.code(), month: month(), onActivated: ratings.reload }),
      "rank-person": (id) =>
        globals.openEmployeeAnalytics(
          team.employees().find((employee) => employee.id === id),
          { month: month() },
        ),
    },
    change: {
      "analysis-month"(_mark, { value }) {
        // Picking the current month stores null instead of its name, so the board does not stay on
        // it once the month is over.
        host.state.analysisMonth = value === currentMonth() ? null : value;
        repaint();
      },
    },
  });

  return {
    // Drawing is also what starts the reading: the request is queued, and this paint goes on with
    // whatever is at hand.
    html(visible, narrowing) {
      readWhenDue();
      return html`${headerHtml(metric, month(), currentMonth())}${bodyHtml(visible, narrowing)}`;
    },
    selection: () => [metric, month()],
  };
}
