// The day's live duels above the workday's cards.
import type { CityDuel, PhotographerDuel } from "../../contracts/arena";
import { defineEntry } from "../../lib/define-entry";
import { patch } from "../../lib/dom/patch";
import { bindActions } from "../../lib/screen/actions";
import { observeDuelSignals } from "./signals";
import { workdayActiveDuelBannerHtml } from "./views/banner";
import { duelIsLive } from "./views/records";

interface DayDuels {
  photo: readonly PhotographerDuel[];
  city: readonly CityDuel[];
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
      const { photo, city } = source.duelsOfDay();
      if (photo === shown?.photo && city === shown.city) return;
      shown = { photo, city };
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
