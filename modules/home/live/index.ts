// «Tarkel Live»: the classic Home of those who see the whole network.
import type { Html } from "../../../contracts/html";
import type { LiveBoardReply } from "../../../contracts/live-board";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { DRAGGED } from "../../../lib/screen/block-manager";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import type { Home, Part } from "../context";
import { LIVE_BOARD_MISSING, liveBoardUrl } from "../replies";
import { arrangeHomeTiles, type Row } from "./arrangement";
import { cityTileHtml, tnSortedCities } from "./cities";
import { tnCityDetailHtml } from "./detail";
import { setupHomeBlocks } from "./editor";
import { type Block, healthHtml, kpiBlocks, opsBlocks } from "./network";
import { setupTnSplit } from "./split";
import "./live.css";

/**
 * The count of placeholder cards while neither a reply nor a failure has come.
 */
const SKELETON_TILES = 8;

function emptyHtml(message: string): Html {
  return html`<div class="empty tn-empty">${icon("radio-tower")}<p>${message}</p></div>`;
}

/**
 * The tile rows and the city column are painted apart, both from `read.data`. A fresh reply goes
 * through `renderTarkelLive`, which paints both; an edit of the blocks repaints only the rows, and
 * a tap on a city only the cities and their panel.
 */
export function createLiveBoard({ host, liveBoard: read }: Home): Part {
  const { tnBoard, tnKpi, tnHealth, tnOps, tnCities, tnSplit, tnDetail } = findElements({
    tnBoard: "element",
    tnKpi: "element",
    tnHealth: "element",
    tnOps: "element",
    tnCities: "element",
    tnSplit: "element",
    tnDetail: "element",
  });
  // Lives as long as the board, so a choice outlasts repaints and closing. `analysisOpen` belongs
  // to no city: it stays open when another one is tapped.
  const tnState: { city?: string; analysisOpen: boolean } = { analysisOpen: false };
  const editor = setupHomeBlocks(host, () => paintBlocks(read.data));
  const applyTnDetailWidth = setupTnSplit(tnBoard, tnSplit, host.signal);

  function paintRow(place: HTMLElement, row: Row, className: string, blocks: readonly Block[]): void {
    // A row with a tile in the hand is left as it is, because a live reply would otherwise redraw
    // it in the middle of the drag. The other row is still painted.
    if (place.querySelector(`.${DRAGGED}`)) return;
    const tiles = arrangeHomeTiles(editor.prefs(), row, blocks).map(
      ({ key, content }) =>
        html`<div class="${className}" data-key="${key}" data-hblock="${key}" draggable="${String(editor.isEditing())}"${editor.isEditing() && html` tabindex="0"`}>${content}</div>`,
    );
    place.toggleAttribute("hidden", !tiles.length);
    patch(place, html`${tiles}`);
  }

  function paintBlocks(reply: LiveBoardReply | undefined): void {
    paintRow(tnKpi, "kpi", "tile tn-kpi-card", reply ? kpiBlocks(reply) : []);
    paintRow(tnOps, "ops", "card tn-ops-card", reply ? opsBlocks(reply) : []);
    // Health is one fixed strip that does not pass through `arrangeHomeTiles`, so its hidden state
    // is looked up here.
    const health = reply && !editor.prefs().hidden.includes("health") && healthHtml(reply);
    tnHealth.toggleAttribute("hidden", !health);
    patch(tnHealth, html`${health}`);
  }

  function paintCities(): void {
    const {
      data: reply,
      status: { failure },
    } = read;
    tnBoard.classList.toggle("is-empty", !reply);
    if (!reply) {
      const skeleton = Array.from(
        { length: SKELETON_TILES },
        () => html`<div class="card skeleton">${skeletonHtml(5)}</div>`,
      );
      // A failure with an HTTP status shows its own message, one without a status the general
      // text. With no failure yet, the skeleton stands in.
      patch(tnCities, failure ? emptyHtml(failure.status ? failure.message : LIVE_BOARD_MISSING) : html`${skeleton}`);
      patch(tnDetail, html``);
      return;
    }
    const cities = tnSortedCities(reply, host.state.cities);
    const chosen = cities.find(({ key }) => key === tnState.city) ?? cities[0];
    // The key is written back because the chosen city may be gone from the reply, or none was
    // chosen yet. The first of the sorted cities then becomes the choice, and it stays so even if
    // the earlier one returns.
    tnState.city = chosen?.key;
    patch(tnCities, html`${cities.map((city) => cityTileHtml(city, city === chosen))}`);
    patch(tnDetail, chosen ? tnCityDetailHtml(chosen, tnState.analysisOpen) : emptyHtml("Выбери город"));
  }

  function renderTarkelLive(): void {
    // A 403 hides the whole board, as does a state for which there is no address. After other
    // failures it stays and shows what it has.
    tnBoard.toggleAttribute("hidden", !liveBoardUrl(host.state) || read.status.failure?.status === 403);
    if (tnBoard.hidden) return;
    paintBlocks(read.data);
    paintCities();
  }

  // Bound once at creation and not in `open`, so that repeated openings do not stack handlers.
  bindActions(host, tnBoard, {
    click: {
      "tn-city"(city) {
        tnState.city = city;
        paintCities();
        // Where the panel stands below the tiles, a tap would otherwise seem to do nothing.
        if (!tnSplit.offsetParent) tnDetail.scrollIntoView({ block: "start" });
      },
      "tn-an-toggle"() {
        tnState.analysisOpen = !tnState.analysisOpen;
        paintCities();
      },
    },
  });

  return {
    presentation: "classic",
    open({ signal }) {
      // An open popover would hold the live refresh of every other screen.
      signal.addEventListener("abort", editor.close);
      // Comes before the painting, so that the tiles and the panel are drawn at the stored width.
      applyTnDetailWidth();
      renderTarkelLive();
    },
    paintLive: renderTarkelLive,
  };
}
