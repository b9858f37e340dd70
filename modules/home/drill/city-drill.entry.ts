// The card of a city's day, for other screens. It needs nothing of Home's screen, and reads anew at every opening.
import type { MyDayTeam, MyDayTeamRow } from "../../../contracts/home";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { cityFacts } from "../../../lib/domain/city";
import { addDaysIso, cityOperationalDateIso } from "../../../lib/domain/dates";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { enterCity } from "../../../lib/screen/enter-city";
import { createModal } from "../../../lib/screen/modal";
import { createRead, type ReadOptions } from "../../../lib/screen/read";
import { savedHtml } from "../../../lib/screen/read-notice";
import { dayLabel, moneyOf } from "../format";
import { dashboardUrl, liveBoardUrl, myDayUrl, parseDashboard, parseLiveBoard, parseMyDay } from "../replies";
import { cardHtml } from "./card";

/**
 * The ranked list wins when it has anyone in it; otherwise the top people come first and the
 * lagging ones after them.
 */
function peopleOf({ ranked, top, lagging }: MyDayTeam): MyDayTeamRow[] {
  return ranked.length ? ranked : [...top, ...lagging];
}

export default defineEntry({
  offers: ["openHomebCityDrill"],
  mount(host) {
    const { state } = host;
    const elements = findElements({
      homebCityDrill: "dialog",
      homebDrillTitle: "element",
      homebDrillEyebrow: "element",
      homebDrillBody: "element",
    });
    // The city and date of the current opening. The addresses, the parsers and the painting all
    // read these two when they run, so both must be set before any read is loaded.
    let code = "";
    let date = "";
    // Only the toggle changes this, so an unfolded analysis stays unfolded at the next opening.
    let analysisOpen = false;

    // Computed at each call from the city's time zone, so a card left open across the end of the
    // operational day stops counting as running at its next paint.
    const runningDate = () => cityOperationalDateIso(cityFacts(state.cities, code).timezone);
    const dayBefore = () => addDaysIso(date, -1);

    /** A failure is told to nobody: its section stays away. */
    function cardRead<Data>(options: Pick<ReadOptions<Data>, "url" | "parse">) {
      // All four reads report to the same function, so the card is repainted from whatever is held
      // whenever one of them changes status.
      return createRead(host, { ...options, bare: true, onStatus: renderHomebCityDrill, failure: "Ошибка" });
    }

    const day = cardRead({
      // Appended with `&`, which relies on `dashboardUrl` already containing a query. The read of
      // the day before goes without it, as only its revenue is used.
      url: () => `${dashboardUrl(date)}&fin=1`,
      parse: (reply) => parseDashboard(reply, date, state.cities),
    });
    const myDay = cardRead({ url: () => myDayUrl(date), parse: (reply) => parseMyDay(reply, date, state.cities) });
    const yesterday = cardRead({
      url: () => dashboardUrl(dayBefore()),
      parse: (reply) => parseDashboard(reply, dayBefore(), state.cities),
    });
    const live = cardRead({
      // The live board is asked for only when the card shows the day now running; for another date
      // the address is undefined.
      url: () => (date === runningDate() ? liveBoardUrl(state) : undefined),
      parse: parseLiveBoard,
    });
    // Loading and clearing both go through this list, so a further read has to be added here to
    // take part in either.
    const reads = [day, myDay, yesterday, live];
    const modal = createModal(host, elements.homebCityDrill, { closed: forget });

    // Drops the data but leaves `code` and `date`, which the buttons of the card still need after
    // the dialog has closed.
    function forget(): void {
      for (const read of reads) read.clear();
    }

    function renderHomebCityDrill(): void {
      const isOwn = (row: { city: string }) => row.city === code;
      const city = day.data?.cities.find(isOwn);
      // The title falls back from the reply to the known cities and then to the bare code, so the
      // dialog is named before the first reply.
      patch(
        elements.homebDrillTitle,
        html`${city?.title ?? state.cities.find((known) => known.code === code)?.title ?? code}`,
      );
      patch(elements.homebDrillEyebrow, html`Город · ${dayLabel(date)}`);
      patch(
        elements.homebDrillBody,
        html`${savedHtml(day.status.savedAt)}${cardHtml({
          city,
          isLoading: day.status.loading !== undefined,
          yesterday: yesterday.data?.cities.find(isOwn)?.revenue ?? 0,
          isRunning: date === runningDate(),
          people: myDay.data ? peopleOf(myDay.data.team).filter(isOwn) : [],
          // The day comes in above it, and it can be unfolded.
          live: day.data || !day.status.loading ? live.data?.cities.find(({ key }) => key === code) : undefined,
          analysisOpen,
          money: moneyOf(host),
        })}`,
      );
    }

    bindActions(host, elements.homebCityDrill, {
      click: {
        "tn-an-toggle"() {
          // The flag lives outside the card, so it has to be flipped and the card then painted
          // again; nothing is reloaded.
          analysisOpen = !analysisOpen;
          renderHomebCityDrill();
        },
        "homeb-drill-go"(fragment) {
          modal.close();
          // `slice(1)` removes the hash, turning "#today" into "today". Only the workday is given
          // the card's date; the other target gets none.
          return enterCity(host, code, fragment.slice(1), fragment === "#today" ? date : undefined);
        },
      },
    });

    return {
      async openHomebCityDrill(city) {
        // Cities are matched by exact equality later on, so the code is trimmed and lowercased
        // here. A blank one ends the call before anything changes.
        code = city.trim().toLowerCase();
        if (!code) return;
        // `code` must be set by now, because `runningDate` looks up the time zone through it.
        date = globals.homePickedDate() ?? runningDate();
        // On Home the call goes to the city's workday instead: no dialog opens and none of these
        // reads start.
        if (state.route === "home") return void (await enterCity(host, code, "today", date));
        // The loads start together and the dialog opens without waiting for them, so the sections
        // fill in as replies arrive. The returned promise still waits for all four.
        const loads = reads.map((read) => read.load());
        modal.open();
        await Promise.all(loads);
      },
    };
  },
});
