// The map over free tiles. It is complete without them: then the pins lie on a plain grid.
import { isRecord } from "../../../lib/parse";
import { MAPS } from "../../../lib/settings";
import { type CityMap, createPins, type MapOptions, type Place } from "./pins";

type LatLng = [lat: number, lon: number];

interface Layer {
  addTo(map: SlippyMap): this;
  remove(): this;
}

interface Marker extends Layer {
  bindPopup(content: HTMLElement, options: object): this;
  openPopup(): this;
  setLatLng(place: LatLng): this;
  getLatLng(): { lat: number; lng: number };
}

interface TileLayer extends Layer {
  on(event: "tileload" | "tileerror", listener: (event: { tile: HTMLElement }) => void): this;
}

interface SlippyMap {
  readonly attributionControl: { setPrefix(prefix: false): unknown };
  on(event: "click", listener: (event: { latlng: { wrap(): { lat: number; lng: number } } }) => void): this;
  setView(centre: LatLng, zoom: number, options?: object): this;
  fitBounds(bounds: LatLng[], options: object): this;
  getZoom(): number;
  invalidateSize(options?: object): this;
  remove(): this;
}

/** What this map uses of the library. */
interface Library {
  map(element: HTMLElement, options: object): SlippyMap;
  tileLayer(address: string, options: object): TileLayer;
  marker(place: LatLng, options: object): Marker;
  divIcon(options: object): object;
  control: { zoom(options: object): { addTo(map: SlippyMap): unknown } };
}

function isLibrary(value: unknown): value is Library {
  return isRecord(value) && typeof value.map === "function";
}

const WHOLE_COUNTRY: [LatLng, number] = [[61, 90], 3];
const CITY_ZOOM = 12;
const POINT_ZOOM = 14;
const CLOSE_ZOOM = 15;

/** On the right there is room for a pin's name. */
const FITTING = { paddingTopLeft: [48, 36], paddingBottomRight: [128, 48], maxZoom: CLOSE_ZOOM };

/** Where a popup may begin: the zoom buttons stand in the corner. */
const BESIDE_ZOOM = [52, 8];

const at = ({ lat, lon }: Place): LatLng => [lat, lon];

/** Nothing when the library did not come. */
export async function loadTileLibrary(): Promise<Library | undefined> {
  const loaded = await globalThis.TarkelEnsureMapAssets();
  const library: unknown = Reflect.get(globalThis, "L");
  return loaded && isLibrary(library) ? library : undefined;
}

/** `onGround` hears whether any tile has come; until the first answer nothing is known. */
export function createTileMap(
  library: Library,
  { place, points, centre, onClick }: MapOptions,
  onGround: (hasGround: boolean) => void,
): CityMap {
  const map = library.map(place, { scrollWheelZoom: false, maxZoom: 19, zoomControl: false });
  library.control.zoom({ zoomInTitle: "Приблизить", zoomOutTitle: "Отдалить" }).addTo(map);
  map.attributionControl.setPrefix(false);
  const places = points.map((each) => at(each.place));
  const [first] = places;
  if (places.length > 1) map.fitBounds(places, FITTING);
  else if (first) map.setView(first, POINT_ZOOM);
  else if (centre) map.setView(at(centre), CITY_ZOOM);
  else map.setView(...WHOLE_COUNTRY);

  if (MAPS.tiles) {
    let hasGround = false;
    library
      .tileLayer(MAPS.tiles, {
        maxZoom: 19,
        attribution: "&copy; OpenStreetMap",
        // The tile server refuses those who do not say where they come from.
        referrerPolicy: "strict-origin-when-cross-origin",
      })
      .on("tileload", () => {
        hasGround = true;
        onGround(true);
      })
      .on("tileerror", ({ tile }) => {
        tile.style.visibility = "hidden";
        onGround(hasGround);
      })
      .addTo(map);
  } else {
    onGround(false);
  }

  const pins = createPins<Marker>({
    add: ({ point, place }, pin, popup) =>
      library
        .marker(at(place), {
          icon: library.divIcon({ html: pin, className: "map-marker", iconSize: null }),
          alt: point.name,
          riseOnHover: true,
        })
        .bindPopup(popup, {
          className: "map-popup",
          minWidth: 220,
          offset: [0, -8],
          autoPanPaddingTopLeft: BESIDE_ZOOM,
        })
        .addTo(map),
    move: (marker, place) => marker.setLatLng(at(place)),
    remove: (marker) => marker.remove(),
  });
  pins.update(points);
  // Panned round the world, the map counts its degrees on.
  map.on("click", ({ latlng }) => {
    const { lat, lng } = latlng.wrap();
    onClick({ lat, lon: lng });
  });

  return {
    update: pins.update,
    resize: () => map.invalidateSize({ pan: false }),
    show(name) {
      const marker = pins.get(name);
      if (!marker) return;
      const { lat, lng } = marker.getLatLng();
      // An animated move would be cut short by the popup, which moves the map into view itself.
      map.setView([lat, lng], Math.max(map.getZoom(), CLOSE_ZOOM), { animate: false });
      marker.openPopup();
    },
    destroy: () => map.remove(),
  };
}
