// «Сводные»: the month's figures, and a row per day that unfolds into its cities.
import type { RegionalShift } from "../../../contracts/regional";
import { html } from "../../../lib/dom/html";
import { bindActions } from "../../../lib/screen/actions";
import { showRow } from "../../../lib/screen/look/ledger";
import type { Part, Region } from "../context";
import { createMonthView } from "../month/view";
import { createTeams } from "../workday/teams";
import { activeDays, citiesOfDay, workdayOf } from "./days";
import { heroHtml } from "./hero";
import { ledgerViewHtml } from "./view";

export function createSummary(region: Region): Part {
  const { host, root, openDays } = region;

  /** Only the working date's shifts are read; the other days offer to show theirs. */
  function toggleAll(): void {
    const days = activeDays(region.month()?.regional.summary).map(({ date }) => date);
    const areAllOpen = days.length > 0 && days.every((date) => openDays.has(date));
    openDays.clear();
    if (!areAllOpen) for (const date of days) openDays.add(date);
    const { date } = region.selected();
    if (!openDays.has(date) || region.holdsWorkdaysOf(date)) region.repaint();
    else void region.choose({});
  }

  bindActions(host, root, { click: { "reg-expand-days": toggleAll } });
  const teams = createTeams<RegionalShift>(region, "summary", ({ employee_name }) => employee_name);
  const view = createMonthView({
    view: "summary",
    html(regional, month) {
      const { date } = region.selected();
      const cities = openDays.has(date) && region.holdsWorkdaysOf(date) ? citiesOfDay(regional, date) : [];
      const drawn = teams.begin(new Map(cities.map(({ city }) => [city, workdayOf(regional, city)?.shifts ?? []])));
      return html`${heroHtml(regional)}${ledgerViewHtml(region, regional, month, drawn)}`;
    },
  });
  /** Once a visit, for later it would move what the person looks at. */
  let owesToday = true;
  return {
    view: "summary",
    enter() {
      owesToday = true;
    },
    paint(place, month) {
      view.paint(place, month);
      teams.follow();
      if (!month || !owesToday) return;
      owesToday = false;
      showRow(place.querySelector(".is-today"));
    },
  };
}
