// The map of the provider whose key the deployment holds. It writes every place with the longitude first.
import { isRecord } from "../../../lib/parse";
import { MAPS } from "../../../lib/settings";
import { type CityMap, createPins, type MapOptions, type Place } from "./pins";

/**
 * Kept apart from Place so that a bare pair can't be mistaken for one: the longitude is the first
 * member here, while the tile map's pair starts with the latitude.
 */
type LonLat = [lon: number, lat: number];

interface HtmlMarker {
  setCoordinates(place: LonLat): unknown;
  setZIndex(index: number): unknown;
  destroy(): void;
}

interface KeyedMap {
  on(event: "click", listener: (event: { lngLat: LonLat }) => void): unknown;
  setCenter(centre: LonLat, options?: object): unknown;
  setZoom(zoom: number, options?: object): unknown;
  getZoom(): number;
  fitBounds(bounds: { northEast: LonLat; southWest: LonLat }, options: object): unknown;
  invalidateSize(): unknown;
  destroy(): void;
}

interface Vendor {
  Map: new (element: HTMLElement, options: object) => KeyedMap;
  HtmlMarker: new (map: KeyedMap, options: object) => HtmlMarker;
}

function isVendor(value: unknown): value is Vendor {
  return isRecord(value) && typeof value.Map === "function";
}

const WHOLE_COUNTRY = { center: [90, 61], zoom: 3 };
const DARK_STYLE = "e05ac437-fcc2-4845-ad74-b1de9ce07555";
const [CITY_ZOOM, POINT_ZOOM, CLOSE_ZOOM] = [11, 14, 16];
const [RESTING, RAISED] = [900, 1000];
const LOAD_LIMIT_MS = 15_000;

const at = ({ lat, lon }: Place): LonLat => [lon, lat];
const vendorInPage = () => Reflect.get(globalThis, "mapgl");

/**
 * Shared by callers that overlap, so that they wait on one script tag instead of adding one each.
 */
let loading: Promise<Vendor | undefined> | undefined;

/**
 * Resolves in every outcome and never rejects by itself: a load, an error and the time limit all
 * end in `settle`, and a vendor that is still absent becomes undefined.
 */
function loadScript(): Promise<Vendor | undefined> {
  return new Promise((resolve) => {
    const script = Object.assign(document.createElement("script"), { async: true, src: MAPS.keyedScript });
    // May run more than once, for instance when the script loads after the limit has passed; the
    // first `resolve` decides and later ones change nothing. It reads `timer`, declared below,
    // which works because it is called only after that line has run.
    function settle(): void {
      clearTimeout(timer);
      const vendor: unknown = vendorInPage();
      // A tag that brought nothing is taken out, so repeated tries don't pile up in the head.
      if (!isVendor(vendor)) script.remove();
      resolve(isVendor(vendor) ? vendor : undefined);
    }
    const timer = setTimeout(settle, LOAD_LIMIT_MS);
    script.addEventListener("load", settle);
    script.addEventListener("error", settle);
    document.head.append(script);
  });
}

/** Nothing when the script did not come; the next call tries again. */
export async function loadVendor(): Promise<Vendor | undefined> {
  const present: unknown = vendorInPage();
  if (isVendor(present)) return present;
  // Cleared however the load ends. A failure is therefore not remembered, and a success is found
  // by the check above on the next call.
  loading ??= loadScript().finally(() => {
    loading = undefined;
  });
  return loading;
}

/** Throws when the provider refuses, such as an unknown key. */
export function createKeyedMap(
  vendor: Vendor,
  key: string,
  theme: string,
  { place, points, centre, onClick }: MapOptions,
): CityMap {
  // Set when there is exactly one point; with none or several it stays undefined.
  const [only] = points.length === 1 ? points : [];
  // One point is shown at zoom 14 and the city's centre at 11; without either, the whole country
  // shows. With several points this is just the opening view, replaced by the bounds below.
  const view = only
    ? { center: at(only.place), zoom: POINT_ZOOM }
    : centre
      ? { center: at(centre), zoom: CITY_ZOOM }
      : WHOLE_COUNTRY;
  const style = theme === "light" ? {} : { style: DARK_STYLE };
  // A refusal throws here, before any pin or listener exists, so the caller has no half-built map
  // to take down.
  const map = new vendor.Map(place, { key, ...view, ...style, disableZoomOnScroll: true });
  if (points.length > 1) {
    const [lons, lats] = [points.map((each) => each.place.lon), points.map((each) => each.place.lat)];
    // The corners are made from the extremes and need not be points themselves. Longitude 56.2,
    // latitude 58 and longitude 56.1, latitude 58.1 give the north-east [56.2, 58.1] and the
    // south-west [56.1, 58].
    map.fitBounds(
      { northEast: [Math.max(...lons), Math.max(...lats)], southWest: [Math.min(...lons), Math.min(...lats)] },
      { padding: { top: 36, right: 36, bottom: 36, left: 36 } },
    );
  }

  interface Pin {
    place: Place;
    popup: HTMLElement;
    marker: HtmlMarker;
  }

  // Goes through all pins, so at most one popup stays open; undefined closes every one. It uses
  // `pins`, declared below, and so must not be called before that is set.
  function openOnly(chosen: HTMLElement | undefined): void {
    for (const { popup, marker } of pins.all()) {
      popup.hidden = popup !== chosen;
      marker.setZIndex(popup.hidden ? RESTING : RAISED);
    }
  }

  const pins = createPins<Pin>({
    add({ place }, pin, popup) {
      const element = Object.assign(document.createElement("div"), { className: "map-marker is-keyed" });
      const button = Object.assign(document.createElement("button"), { type: "button" });
      popup.hidden = true;
      button.append(pin);
      element.append(button, popup);
      // Neither may reach the map, where a click closes popups and binds a point.
      element.addEventListener("click", (event) => event.stopPropagation());
      // The popup's state is read before `openOnly` changes it, which makes a second click on the
      // same pin close it.
      button.addEventListener("click", () => openOnly(popup.hidden ? popup : undefined));
      return {
        place,
        popup,
        marker: new vendor.HtmlMarker(map, { coordinates: at(place), html: element, zIndex: RESTING }),
      };
    },
    move(pin, place) {
      // Every update calls this for each known pin, moved or not. The stored place must follow the
      // marker, because `show` centres on it.
      if (pin.place.lat === place.lat && pin.place.lon === place.lon) return;
      pin.place = place;
      pin.marker.setCoordinates(at(place));
    },
    remove: ({ marker }) => marker.destroy(),
  });
  pins.update(points);
  map.on("click", ({ lngLat: [lon, lat] }) => {
    openOnly(undefined);
    onClick({ lat, lon });
  });

  return {
    update: pins.update,
    resize: () => map.invalidateSize(),
    show(name) {
      const pin = pins.get(name);
      if (!pin) return;
      map.setCenter(at(pin.place), { duration: 300 });
      // Zooms in but never out: from 11 it goes to 16, while 18 stays 18.
      map.setZoom(Math.max(map.getZoom(), CLOSE_ZOOM), { duration: 300 });
      openOnly(pin.popup);
    },
    destroy: () => map.destroy(),
  };
}
