// The day's live duels above the workday's cards.
import { defineEntry } from "../../lib/define-entry";
import { patch } from "../../lib/dom/patch";
import { readCityDuel, readPhotographerDuel } from "../../lib/domain/duel-records";
import { bindActions } from "../../lib/screen/actions";
import { observeDuelSignals } from "./signals";
import { workdayActiveDuelBannerHtml } from "./views/banner";
import { duelIsLive } from "./views/records";

/** As the workday has read them. */
interface DayDuels {
  photo: readonly Record<string, unknown>[];
  city: readonly Record<string, unknown>[];
}

declare global {
  interface Globals {
    /** Gives the banner its place, once, and the way to the duels that it is to show. */
    showWorkdayDuels(place: HTMLElement, duelsOfDay: () => DayDuels): Promise<true | undefined>;
    repaintWorkdayDuels(): void;
  }
}

export default defineEntry({
  offersQuietly: ["showWorkdayDuels"],
  ifLoaded: ["repaintWorkdayDuels"],
  mount(host) {
    let source: { place: HTMLElement; duelsOfDay: () => DayDuels } | undefined;
    let shown: DayDuels | undefined;

    /** Asked after every keystroke on the workday; the lists are new only after a read. */
    function repaintWorkdayDuels(): void {
      if (!source) return;
      const duels = source.duelsOfDay();
      if (duels.photo === shown?.photo && duels.city === shown.city) return;
      shown = duels;
      const photo = duels.photo.map(readPhotographerDuel);
      const city = duels.city.map((duel) => readCityDuel(duel));
      patch(source.place, workdayActiveDuelBannerHtml(photo, city));
      source.place.toggleAttribute("hidden", ![...photo, ...city].some(duelIsLive));
      observeDuelSignals(host, [...photo, ...city]);
    }

    async function showWorkdayDuels(place: HTMLElement, duelsOfDay: () => DayDuels): Promise<true> {
      source = { place, duelsOfDay };
      const open = (view: string) => host.navigate(`duels?filter=${view === "cities" ? "city" : "photo"}`);
      bindActions(host, place, { click: { "open-workday-duel-view": open } });
      repaintWorkdayDuels();
      return true;
    }

    return { showWorkdayDuels, repaintWorkdayDuels };
  },
});
