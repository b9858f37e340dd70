/** «Города»: the race and the matrix, of the cities that count in the network's currency. */
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { isInNetworkCurrency } from "../../../lib/domain/director";
import { bindActions } from "../../../lib/screen/actions";
import { showRow } from "../../../lib/screen/look/ledger";
import { emptyHtml } from "../../../lib/screen/look/panels";
import type { Director, Part } from "../context";
import { cityMatrixHtml } from "./matrix";
import { BY_TURNOVER, RACE_MODES, raceHtml } from "./race";
import "./cities.css";

export function createCities(director: Director): Part {
  const { host } = director;
  const { dirbRace, dirbCitySum } = findElements({ dirbRace: "element", dirbCitySum: "element" });
  let mode = BY_TURNOVER;
  let isTodayOwed = true;

  function paint(): void {
    const summary = director.summary();
    const cities = summary?.byCity.filter(isInNetworkCurrency) ?? [];
    const matrix = summary && cityMatrixHtml(summary, cities, host.city.businessDate());
    const nothing = html`<div class="panel">${emptyHtml({ icon: "calendar", title: "Нет данных за месяц" })}</div>`;
    patch(dirbRace, raceHtml(cities, mode));
    patch(dirbCitySum, matrix?.markup ? matrix : nothing);
    if (isTodayOwed && summary && director.shows("cities")) showRow(dirbCitySum.querySelector(".is-today"));
    isTodayOwed = !summary;
  }

  async function openCitySummary(city: string): Promise<void> {
    // It is listed for what it brought, and has no screen of its own any more.
    if (!host.state.cities.some(({ code }) => code === city))
      return host.toast("Город в архиве: его сводная больше не открывается", "info");
    if (city === host.city.code() || (await host.city.select(city))) await host.navigate("summary-beta");
  }

  // On the whole board: a city's name leads to its summary from «Переводы» too.
  bindActions(host, director.board, {
    click: {
      "dirb-race-city": openCitySummary,
      "dirb-race-mode"(chosen) {
        mode = RACE_MODES.find(({ value }) => value === chosen) ?? BY_TURNOVER;
        paint();
      },
    },
  });

  return {
    views: ["cities"],
    paint,
    leave() {
      isTodayOwed = true;
    },
  };
}
