// The people of a working date, who can be hundreds over all cities. A team is drawn when somebody gets near it; until then
// its place is kept, so that the cities below it stay where they are.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { createLongList } from "../../../lib/screen/long-list";
import type { Region, RegionView } from "../context";

/** One for each view that shows them. */
export function createTeams<Shift>(
  { root, host, repaint, selected }: Region,
  view: RegionView,
  nameOf: (shift: Shift) => string,
) {
  const place = root.querySelector(`[data-region-view="${view}"]`) ?? root;
  const list = createLongList(place, repaint, host.signal);
  let everybody: readonly Shift[] = [];
  let scope = "";
  /** The cities of which somebody is drawn. Whoever jumps to the last city does not wait for all before it. */
  let met: readonly string[] = [];

  function isNear(city: string): boolean {
    const box = place.querySelector(`[data-region-waiting="${city}"]`)?.getBoundingClientRect();
    // A folded city's is empty.
    return box !== undefined && box.height > 0 && box.top < 2 * innerHeight && box.bottom > -innerHeight;
  }

  return {
    /** Begins a paint, with each city's shifts, and answers which of them to draw. */
    begin(teams: ReadonlyMap<string, readonly Shift[]>, isAtWork?: (shift: Shift) => boolean): ReadonlySet<Shift> {
      const { uid, date } = selected();
      if (scope !== `${uid} ${date}`) {
        list.restart();
        met = [];
      }
      scope = `${uid} ${date}`;
      const cities = [...new Set([...met, ...[...teams.keys()].filter(isNear), ...teams.keys()])];
      const teamOf = (city: string) => teams.get(city) ?? [];
      everybody = cities.flatMap(teamOf);
      const drawn = new Set(list.shown(everybody, isAtWork));
      met = cities.filter((city) => teamOf(city).some((shift) => drawn.has(shift)));
      return drawn;
    },
    /** Ends the paint. */
    follow: () => list.follow(everybody, nameOf, ...place.querySelectorAll(".region-waiting")),
  };
}

/** The place of those who are not drawn yet. */
export function waitingHtml(city: string, count: number): Html | false {
  return (
    count > 0 &&
    html`<li class="region-waiting" data-region-waiting="${city}" style="--rows:${count}" aria-hidden="true"></li>`
  );
}
