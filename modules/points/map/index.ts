// The city's map beside the league.
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { Visit } from "../../../contracts/screen";
import { waitAtMost } from "../../../lib/async";
import { isNarrowScreen, isRendered } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { WITHOUT_POINT } from "../../../lib/domain/analysis";
import { globals } from "../../../lib/globals";
import { asText } from "../../../lib/parse";
import { buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { currencySign } from "../../../lib/screen/money-field";
import { createRead } from "../../../lib/screen/read";
import { pluralize } from "../../../lib/text";
import type { League, Point } from "../league";
import { createCoordinates } from "./coordinates";
import { createKeyedMap, loadVendor } from "./keyed-map";
import { type CityMap, type MapOptions, type MappedPoint, routeUrl } from "./pins";
import { createTileMap, loadTileLibrary } from "./tile-map";

/** The map is dear to draw, so a visit's figures go first. */
const LONGEST_WAIT_MS = 500;

/**
 * The key goes into the markup as the strength, and the function receives the unit text, such as
 * the currency sign with "/час".
 */
const LEGEND = [
  ["strong", (rate: string) => `сильные ${rate}`],
  ["mid", (rate: string) => `средние ${rate}`],
  ["weak", (rate: string) => `слабые ${rate}`],
] as const;

interface Live {
  map: CityMap;
  /** Only another one needs another map. */
  scene: string;
}

/**
 * Holds one map and decides when to build, update or drop it. `load` starts the reads, every
 * change of state asks for a repaint, and `paint` ends in `mount`, which compares the wanted scene
 * with the live one. Building is asynchronous, so the variables below guard against builds that
 * have been overtaken.
 */
export function createCityMap(host: Host, repaint: () => void) {
  const elements = findElements({
    pbMapSec: "element",
    pbMapHead: "element",
    pbMapNotes: "element",
    pbMapPlace: "element",
    pbMapHost: "element",
    pbMapGround: "element",
    pbMapFoot: "element",
  });
  const coordinates = createCoordinates(host, repaint);
  const config = createRead(host, {
    url: () => "/api/maps-config",
    // An empty string means that there is no key, undefined that the answer has not come. The code
    // below relies on that difference.
    parse: ({ dgisKey }) => asText(dgisKey).trim(),
    paint(key) {
      // Its files travel while the figures are drawn.
      if (key === "" && isOpen) void loadTileLibrary();
      repaint();
    },
    onStatus: repaint,
    failure: "Ключ карты не загрузился",
  });
  // Unfolded from the start on a wide screen, folded on a narrow one.
  let isOpen = !isNarrowScreen();
  let live: Live | undefined;
  /** The scene whose map is being built, or could not be: only a person's step or another scene tries again. */
  let attempted = "";
  /** A screen that opens again with data in hand asks twice, and only the last map may stay. */
  let newestBuild: object | undefined;
  /** The visit whose figures the map gives way to. */
  let givesWayTo: Visit | undefined;
  // Both the notice for the person and a switch: once filled it makes `keyOfMap` answer with no
  // key, and nothing empties it again while this object lives.
  let keyedFailure = "";
  // A point to be shown, kept until a live map can take it.
  let wanted: string | undefined;
  let league: League | undefined;

  const keyOfMap = () => (keyedFailure ? "" : (config.data ?? ""));
  const theme = () => (document.documentElement.dataset.theme === "light" ? "light" : "dark");
  // The theme counts for the keyed map alone: city "a" gives "a keyed dark" with a key and just "a
  // " without one. A change of theme thus rebuilds the first kind and leaves the tile map
  // standing.
  const sceneNow = () => [host.city.code(), keyOfMap() && `keyed ${theme()}`].join(" ");

  // Points without a place drop out. The share runs from 0 to 1: 200 an hour beside a best of 400
  // gives 0.5, and a best rate of 0 gives 0 instead of a division by zero.
  function mapped(): MappedPoint[] {
    if (!league) return [];
    const { points, bestRate } = league;
    return points.flatMap((point) => {
      const place = coordinates.placeOf(point.name);
      return place ? [{ point, place, share: bestRate ? (point.perHour ?? 0) / bestRate : 0 }] : [];
    });
  }

  // The map is destroyed before its element is removed, and a call without a live map merely
  // empties the host.
  function destroy(): void {
    live?.map.destroy();
    live = undefined;
    elements.pbMapHost.replaceChildren();
  }

  // An empty text hides the line.
  function say(text: string): void {
    patch(elements.pbMapGround, html`${text}`);
    elements.pbMapGround.hidden = !text;
  }

  // Takes the options as a function because calling it empties the host and clears the message.
  // That must wait until the library is there and the build is still current.
  async function drawnBy(key: string, options: () => MapOptions, isCurrent: () => boolean) {
    if (key) {
      const vendor = await loadVendor();
      // Comes before the failure is noted, so an abandoned build does not switch the keyed map
      // off.
      if (!isCurrent()) return undefined;
      try {
        if (vendor) return createKeyedMap(vendor, key, theme(), options());
        keyedFailure = "Карта 2ГИС не загрузилась — карта OpenStreetMap.";
      } catch (error) {
        console.warn("[points] the keyed map failed", error);
        keyedFailure = "Карта 2ГИС не инициализировалась — карта OpenStreetMap.";
      }
      // With `keyedFailure` set the scene now has another name, so the repaint at the end of
      // `build` leads `mount` to the tile map.
      return undefined;
    }
    const library = await loadTileLibrary();
    if (!isCurrent()) return undefined;
    if (library) {
      // The tile map reports here whether its ground can be seen, and the message follows it both
      // ways.
      return createTileMap(library, options(), (hasGround) => {
        elements.pbMapPlace.classList.toggle("is-bare", !hasGround);
        say(hasGround ? "" : "Подложка карты недоступна");
      });
    }
    say("Карта не загрузилась (нет связи с CDN).");
    return undefined;
  }

  async function build(scene: string): Promise<void> {
    // Set before the first wait: repaints during loading then find the scene already attempted and
    // start no second build.
    attempted = scene;
    const own = {};
    newestBuild = own;
    destroy();
    elements.pbMapPlace.classList.remove("is-bare");
    say("Загрузка карты…");
    // A build is out of date once a newer one began, the attempt was withdrawn, the city, key or
    // theme changed, or the host is no longer rendered.
    const isCurrent = () =>
      newestBuild === own && attempted === scene && sceneNow() === scene && isRendered(elements.pbMapHost);
    // Each map gets a fresh element, and the points are read at this moment, not when loading
    // began.
    const options = (): MapOptions => {
      const place = document.createElement("div");
      elements.pbMapHost.replaceChildren(place);
      say("");
      return { place, points: mapped(), centre: coordinates.read.data?.centre ?? null, onClick: coordinates.place };
    };
    const map = await drawnBy(keyOfMap(), options, isCurrent);
    // A newer build owns the host and `live` by now, so this one just cleans up its own map.
    if (newestBuild !== own) return map?.destroy();
    // If the attempt was given up, for example because the screen was hidden, the next branch
    // forgets it so that a later paint can try again. A failure while still current stays
    // remembered, which keeps repaints from retrying endlessly.
    if (map) live = { map, scene };
    else if (attempted === scene && !isCurrent()) attempted = "";
    // The keyed map gives way to the free one, and a scene that changed meanwhile to the present one.
    if (map || sceneNow() !== scene) repaint();
  }

  // Waits for the places, for a league and for the visit's figures. A failed read of the key is
  // enough to go on, since no key means the tile map.
  function mount(): void {
    const isReady = coordinates.read.data && (config.data !== undefined || config.status.failure);
    if (!isOpen || !isReady || !league || givesWayTo) return;
    const scene = sceneNow();
    if (live?.scene !== scene) {
      if (attempted !== scene) void build(scene);
      return;
    }
    // Same scene: the map is kept and only its points change. A wanted point is shown after the
    // update, so that it is already on the map, and is then forgotten.
    live.map.update(mapped());
    if (wanted) live.map.show(wanted);
    wanted = undefined;
  }

  // Before the places are known there is no number to give; a failure leaves the text empty
  // because the notes speak of it.
  function countText(onMap: number, all: number): string {
    if (coordinates.read.data) return `на карте ${onMap} из ${all} ${pluralize(all, "точки", "точек", "точек")}`;
    return coordinates.read.status.failure ? "" : "загрузка координат…";
  }

  function notesHtml(): Html {
    const name = coordinates.bound();
    // A key that has not been read is undefined and brings no hint, so it does not flash up during
    // loading.
    const isKeyless = config.data === "" && globals.isAdminUser();
    return html`${
      coordinates.read.status.failure &&
      !coordinates.read.data &&
      html`<p class="read-notice is-error" role="alert">${icon("cloud-off")}<span>Не удалось загрузить координаты точек</span>
        ${buttonHtml({ label: "Повторить", isSmall: true, marks: { "data-pb-coords-retry": true } })}</p>`
    }${
      isKeyless &&
      html`<p class="read-notice">${icon("map-pinned")}<span><b>Подключи карту 2ГИС</b> <span>Добавь ключ MapGL API в Настройках — карта станет полноценной. Ниже — запасная карта OpenStreetMap.</span></span></p>`
    }${keyedFailure && html`<p class="read-notice">${icon("map")}<span>${keyedFailure}</span></p>`}${
      name !== undefined &&
      html`<div class="bulk-bar points-bind" role="status">${icon("crosshair")}<span><span>Кликни место на карте — точка</span> «${typed(name)}»<span class="sr-only">. Без мыши: сдвинь карту стрелками и нажми Enter, точка встанет в её середину</span></span>
        <div class="actions">${buttonHtml({ label: "Отмена", isSmall: true, marks: { "data-pb-bind-cancel": true } })}</div></div>`
    }`;
  }

  function paint(next: League): void {
    // Stored first, because `mapped` below reads it.
    league = next;
    const all = next.points.filter(({ name }) => name !== WITHOUT_POINT).length;
    const onMap = mapped().length;
    const rate = `${currencySign(host.city.currency())}/час`;
    // The hint appears only for someone who may bind and while no binding is under way. With 6
    // points and 4 on the map it says 2.
    const missing = coordinates.read.data && coordinates.mayBind() && !coordinates.bound() ? all - onMap : 0;
    elements.pbMapSec.classList.toggle("is-open", isOpen);
    elements.pbMapSec.classList.toggle("folds", !isOpen);
    elements.pbMapPlace.hidden = !isOpen || !coordinates.read.data;
    elements.pbMapPlace.classList.toggle("is-binding", coordinates.bound() !== undefined);
    elements.pbMapFoot.hidden = elements.pbMapPlace.hidden;
    patch(
      elements.pbMapHead,
      html`<button class="points-map-toggle" type="button" aria-expanded="${String(isOpen)}" aria-controls="pbMapPlace" data-pb-map-toggle>
        ${icon("map")}<b>Карта города</b><span class="note">${countText(onMap, all)}</span>${icon("chevron-down")}</button>`,
    );
    patch(elements.pbMapNotes, isOpen ? notesHtml() : html``);
    patch(
      elements.pbMapFoot,
      html`<ul class="points-legend" aria-label="Сбор в час">${LEGEND.map(([strength, label]) => html`<li data-strength="${strength}">${label(rate)}</li>`)}</ul>${
        missing > 0 &&
        html`<p class="note">${missing} без координат — нажми ${icon("map-pin-off")} на карточке точки и кликни место на карте</p>`
      }`,
    );
    // Comes last, when the map's place has been shown or hidden, since a build checks that its
    // host is rendered.
    mount();
  }

  function open(isWanted = true): void {
    isOpen = isWanted;
    // A person's step allows a failed scene another try. Folding during a build also makes that
    // build stale, while a finished map survives folding.
    if (!live) attempted = "";
    repaint();
  }

  /** Whoever has no mouse moves the map, and Enter takes its middle. */
  function takeMiddle({ key, repeat, target }: KeyboardEvent): void {
    // Only the map's own element, a direct child of the host, counts: Enter on a button inside the
    // map keeps its meaning. A held key is ignored.
    const isMap = target instanceof HTMLElement && target.parentElement === elements.pbMapHost;
    if (key !== "Enter" || repeat || !isMap || coordinates.bound() === undefined) return;
    const { left, top, width, height } = target.getBoundingClientRect();
    // An element at left 100 that is 400 wide gives 300. The click made from it takes the same way
    // as one by mouse.
    const middle = { clientX: left + width / 2, clientY: top + height / 2 };
    target.dispatchEvent(new MouseEvent("click", { bubbles: true, ...middle }));
  }

  elements.pbMapHost.addEventListener("keydown", takeMiddle, { signal: host.signal });
  // A folded host is skipped, as there is no size to fit the map to.
  const resized = new ResizeObserver(() => isRendered(elements.pbMapHost) && live?.map.resize());
  resized.observe(elements.pbMapHost);
  // The observer takes no signal, so it has to be disconnected by hand.
  host.signal.addEventListener("abort", () => {
    resized.disconnect();
    destroy();
  });

  return {
    paint,
    retry: () => coordinates.read.reload(),
    toggle: () => open(!isOpen),
    cancelBinding: () => coordinates.bind(undefined),
    /** What the visit needs of the map comes beside the league, which never waits for it. */
    load(visit: Visit, figures: unknown): void {
      attempted = "";
      givesWayTo = visit;
      // Goes on when the figures have settled or after half a second, whichever is first. A newer
      // visit or `close` has replaced the mark by then, and the old wait does nothing.
      void waitAtMost(figures, LONGEST_WAIT_MS).then(() => {
        if (givesWayTo !== visit) return;
        givesWayTo = undefined;
        repaint();
      });
      // Drops a binding that belongs to another city before that city's places are loaded.
      coordinates.settle();
      void coordinates.read.load(visit);
      // A key once read, even an empty one, is not asked for again; after a failure the next visit
      // tries anew.
      if (config.data === undefined) void config.load(visit);
    },
    unfold(): void {
      open();
      elements.pbMapSec.scrollIntoView({ block: "start" });
    },
    bind(name: string): void {
      // Set directly instead of through `open`, because `coordinates.bind` repaints by itself.
      isOpen = true;
      coordinates.bind(name);
      // A second press on the same point has just released it, so there is nothing to scroll to.
      if (!coordinates.bound()) return;
      elements.pbMapSec.scrollIntoView({ behavior: "smooth", block: "start" });
      // Focus lets the arrows and Enter work at once; without `preventScroll` it would jump and
      // spoil the smooth scroll.
      elements.pbMapHost.querySelector<HTMLElement>(":scope > [tabindex]")?.focus({ preventScroll: true });
    },
    show(name: string): void {
      if (!coordinates.placeOf(name)) return;
      // Has to precede `open`, whose repaint may already hand the point to the map.
      wanted = name;
      open();
      elements.pbMapSec.scrollIntoView({ behavior: "smooth", block: "nearest" });
    },
    /** On a point's card: the way to it, or the start of its binding. Nothing while its place is not known. */
    controlHtml({ name }: Point): Html | false {
      const place = coordinates.placeOf(name);
      if (place) {
        return html`<a class="btn btn-quiet btn-icon btn-sm" href="${routeUrl(place)}" target="_blank" rel="noopener noreferrer" referrerpolicy="no-referrer"
          title="Маршрут до точки (Яндекс.Карты)" aria-label="Маршрут до точки «${name}»">${icon("navigation")}</a>`;
      }
      // The group of exits without a point is no place in the city, so it gets no button.
      if (!coordinates.read.data || !coordinates.mayBind() || name === WITHOUT_POINT) return false;
      return iconButtonHtml({
        label: `Привязать точку «${name}» к карте`,
        icon: "map-pin-off",
        kind: "quiet",
        isSmall: true,
        marks: {
          "data-pb-bind": name,
          "aria-pressed": String(coordinates.bound() === name),
          title: "Нет координат — нажми, затем кликни место на карте города",
        },
      });
    },
    isMapped: ({ name }: Point) => coordinates.placeOf(name) !== undefined,
    /** The screen is left. Its map stays for whoever comes back: it is dear to build. */
    close(): void {
      // Makes a running build stale and cancels the wait for the figures, so neither draws on a
      // screen that has been left.
      attempted = "";
      givesWayTo = undefined;
    },
  };
}
