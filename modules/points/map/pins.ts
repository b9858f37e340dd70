// What stands on the city's map, whoever draws the ground under it.
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { factsHtml } from "../../../lib/screen/look/figures";
import { money } from "../../../lib/screen/rail-figures";
import { MAPS } from "../../../lib/settings";
import type { Point } from "../league";
import { rateText } from "../words";

export interface Place {
  lat: number;
  lon: number;
}

export interface MappedPoint {
  point: Point;
  place: Place;
  /** Of the best takings per hour, from 0 to 1. */
  share: number;
}

export interface CityMap {
  /** Keeps the view, and an open popup. */
  update(points: readonly MappedPoint[]): void;
  /** Its place has another size, or is shown again. */
  resize(): void;
  /** Goes to the point and opens its popup. */
  show(name: string): void;
  destroy(): void;
}

export interface MapOptions {
  /** Empty, and its own. */
  place: HTMLElement;
  points: readonly MappedPoint[];
  centre: Place | null;
  /** A click on free ground. */
  onClick(place: Place): void;
}

const LEAST_PIXELS = 16;
const MORE_PIXELS = 16;

function linkTo(address: string, { lat, lon }: Place): string {
  return address.replace("{lat}", String(lat)).replace("{lon}", String(lon));
}

export const routeUrl = (place: Place) => linkTo(MAPS.route, place);

/** The pin's area grows with the takings per hour. */
function pinHtml({ point, share }: MappedPoint): Html {
  const size = LEAST_PIXELS + Math.round(Math.sqrt(share) * MORE_PIXELS);
  return html`<span class="map-pin" data-strength="${point.strength ?? ""}" style="--pin:${size}px">${typed(point.name)}</span>`;
}

function popupHtml({ point, place }: MappedPoint): Html {
  const { name, perHour, takings, rank } = point;
  const link = (address: string, label: string) =>
    html`<a class="btn btn-quiet btn-sm" href="${linkTo(address, place)}" target="_blank" rel="noopener noreferrer" referrerpolicy="no-referrer">${label}</a>`;
  return html`<b>${typed(name)}</b>${factsHtml([
    ["Эффективность", rateText(perHour)],
    ["Сбор", money(takings)],
    ["Ранг в лиге", `#${rank}`],
  ])}<div class="actions">${link(MAPS.route, "Маршрут →")}${link(MAPS.place, "2ГИС →")}</div>`;
}

interface Drawn<Marker> {
  pin: HTMLElement;
  popup: HTMLElement;
  marker: Marker;
}

/** Keeps one marker per name. What changes is repainted in place, so a popup stays open while checks arrive. */
export function createPins<Marker>(drawer: {
  add(point: MappedPoint, pin: HTMLElement, popup: HTMLElement): Marker;
  move(marker: Marker, place: Place): void;
  remove(marker: Marker): void;
}) {
  const drawn = new Map<string, Drawn<Marker>>();
  return {
    update(points: readonly MappedPoint[]): void {
      const names = new Set(points.map(({ point }) => point.name));
      for (const [name, { marker }] of drawn) {
        if (names.has(name)) continue;
        drawer.remove(marker);
        drawn.delete(name);
      }
      for (const each of points) {
        const { name } = each.point;
        const known = drawn.get(name);
        const pin = known?.pin ?? document.createElement("div");
        const popup = known?.popup ?? Object.assign(document.createElement("div"), { className: "map-card" });
        patch(pin, pinHtml(each));
        patch(popup, popupHtml(each));
        try {
          if (known) drawer.move(known.marker, each.place);
          else drawn.set(name, { pin, popup, marker: drawer.add(each, pin, popup) });
        } catch (error) {
          console.warn(`[points] no marker for "${name}"`, error);
        }
      }
    },
    get: (name: string) => drawn.get(name)?.marker,
    all: () => [...drawn.values()].map(({ marker }) => marker),
  };
}
