// The strip above the board. Each person shows, hides and orders its tiles.
import type { Html } from "../../contracts/html";
import type { RailBlock } from "../../contracts/layout";
import { html, typed } from "../../lib/dom/html";
import { formatNumber } from "../../lib/domain/money";
import { globals } from "../../lib/globals";
import { type Tile, tileHtml } from "../../lib/screen/look/figures";
import { money, ratio } from "../../lib/screen/rail-figures";
import { pluralize } from "../../lib/text";
import type { Photographer, Rating } from "./rating";

/**
 * The name takes the place of the figure here, so the amount that earned the tile has to come in
 * through the note.
 */
function personTileHtml(look: Pick<Tile, "caption" | "icon" | "tone" | "note">, { name }: Photographer): Html {
  return tileHtml({ ...look, figure: html`<span class="staff-tile-name">${typed(name)}</span>` });
}

const TILES: readonly RailBlock<Rating>[] = [
  {
    key: "takings",
    title: "Общий сбор",
    // The mean covers everybody in the rating, also those without takings, unlike the rail's block
    // of averages: 900, 300 and 0 are 1200 over 3 people here, and over 2 there.
    render: ({ takings, people }) =>
      tileHtml({
        caption: "Общий сбор",
        icon: "wallet",
        tone: "info",
        figure: money(takings),
        note: `в среднем ${money(ratio(takings, people.length))} на фотографа`,
      }),
  },
  {
    key: "exits",
    title: "Выходы",
    render: ({ takings, exits }) =>
      tileHtml({
        caption: "Выходы",
        icon: "footprints",
        figure: formatNumber(exits),
        note: `${money(ratio(takings, exits))} за выход`,
      }),
  },
  {
    key: "people",
    title: "Фотографы",
    render: ({ people }) =>
      tileHtml({ caption: "Фотографы", icon: "users", figure: people.length, note: "с выходами" }),
  },
  {
    key: "leader",
    title: "Лидер по сбору",
    // The rating is sorted by takings, so its first person leads, and of two equals the one higher
    // in the sheet. An empty rating draws no tile content.
    render({ people: [leader] }) {
      if (!leader) return html``;
      const note = html`<span>${money(leader.takings)}</span> · <span>${formatNumber(leader.exits)} ${pluralize(leader.exits, "выход", "выхода", "выходов")}</span>`;
      return personTileHtml({ caption: "Лидер по сбору", icon: "crown", tone: "good", note }, leader);
    },
  },
  {
    key: "fastest",
    title: "Лучший сбор в час",
    // ratingOf picks the fastest only among people with a rate other than zero, so the fallback to
    // 0 below serves the type and is not reached with its ratings.
    render({ fastest }) {
      if (!fastest) return html``;
      const note = `${money(fastest.perHour ?? 0)}/ч`;
      return personTileHtml({ caption: "Лучший сбор в час", icon: "gauge", tone: "teal", note }, fastest);
    },
  },
];

/**
 * The rail is made once for each call, and the returned function feeds it every new rating, so a
 * repaint does not build a second rail.
 */
export function createTiles(): (rating: Rating) => void {
  const tiles = globals.makeBlockRail({
    railSel: "#sbStrip",
    btnSel: "#sbStripBtn",
    popSel: "#sbStripPop",
    persistKey: "tq:rail:sbstrip",
    title: "Плитки сотрудников",
    blocks: TILES,
  });
  return (rating) => {
    tiles.render(rating);
    tiles.setup();
  };
}
