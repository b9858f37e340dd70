// The strip above the board.
import type { Html } from "../../../contracts/html";
import type { RailBlock } from "../../../contracts/layout";
import { html } from "../../../lib/dom/html";
import { tileHtml } from "../../../lib/screen/look/figures";
import { sum } from "../../../lib/screen/rail-figures";
import { pluralize } from "../../../lib/text";
import { EMP_LEVEL_SCALE, levelLabel, statusLook, tmbTenureDays } from "../format";
import type { BlockData } from "./rail";
import { withLevel, withStatus } from "./selection";

/**
 * Turns the BlockData of the rail into tiles with one figure each or a breakdown by level. The
 * status tiles are generated from STATUS_TILES, the others have a renderer of their own. Team size
 * and new hires are shown even at zero; the remaining tiles come out as empty markup when there is
 * nothing to count. levelCounts feeds both the bar inside the first tile and the tile of levels,
 * so the two agree.
 */
const NEW_HIRE_DAYS = 30;
/**
 * The order here is the order of the status tiles. A code serves as the tile's key, as the filter
 * it sets and as the way to its label and tone.
 */
const STATUS_TILES = [
  { code: "active", icon: "user-check" },
  { code: "intern", icon: "graduation-cap" },
  { code: "candidate", icon: "user-search" },
  { code: "paused", icon: "pause" },
  { code: "fired", icon: "user-x" },
];

/** None when nobody has a level of the scale. */
function levelCounts({ people }: BlockData) {
  // Levels nobody holds keep their place with a count of 0; the callers decide whether to show
  // them.
  const levels = EMP_LEVEL_SCALE.map((code) => ({ label: levelLabel(code), count: withLevel(people, code).length }));
  return levels.some(({ count }) => count) ? levels : [];
}

function tmbLevelMiniBar(data: BlockData) {
  // The count is the flex share: 3 and 1 give three quarters and one quarter of the bar. A zero
  // count leaves false in the array, so the length tested below is that of the whole scale, or 0
  // when nobody has a level.
  const segments = levelCounts(data).map(
    ({ label, count }) =>
      count > 0 && html`<i style="flex:${count}" data-level="${label}" title="${label}: ${count}"></i>`,
  );
  return (
    segments.length > 0 && html`<span class="team-levels-bar" title="Состав по уровням мастерства">${segments}</span>`
  );
}

/**
 * Shared with the summary line of the screen, so both word the count alike.
 */
export function activeText(people: BlockData["people"]): string {
  const { length } = withStatus(people, "active");
  return `${length} ${pluralize(length, "активный", "активных", "активных")}`;
}

function heroTile(data: BlockData): Html {
  const note = activeText(data.people);
  return tileHtml({
    caption: "В команде",
    icon: "users",
    tone: "info",
    figure: data.people.length,
    body: tmbLevelMiniBar(data),
    note,
  });
}

function tmbStatusTile({ people, status }: BlockData, code: string, icon: string): Html {
  const { label, tone } = statusLook(code);
  // Counted over all the people given, not over those the current filter leaves.
  const figure = withStatus(people, code).length;
  // The code travels in the attribute, and aria-pressed marks the tile of the chosen status.
  const press = { "data-tmb-filter": code, "aria-pressed": String(status === code) };
  return html`${figure > 0 && tileHtml({ caption: label, icon, tone, figure, note: "тап · фильтр", press })}`;
}

function gearTile({ people }: BlockData): Html {
  // Drops people who hold nothing. With 2, 0 and 3 items the figure is 5 and the note counts 2
  // people.
  const units = people.map(({ equipment = [] }) => equipment.length).filter(Boolean);
  const note = `у сотрудников: ${units.length}`;
  return html`${units.length > 0 && tileHtml({ caption: "Техника на руках", icon: "camera", tone: "teal", figure: sum(units), note })}`;
}

function newHiresTile({ people, today }: BlockData): Html {
  // A rolling span, unlike the calendar month of the rail block. An unknown tenure becomes
  // Infinity and is left out.
  const recent = people.filter(({ hired_at }) => (tmbTenureDays(hired_at, today) ?? Infinity) <= NEW_HIRE_DAYS);
  return tileHtml({ caption: "Новички", icon: "sparkles", tone: "violet", figure: recent.length, note: "за 30 дней" });
}

function levelsTile(data: BlockData): Html {
  // Reversed to put the end of the scale first, while the bar keeps the scale's order. levelCounts
  // returns a new array on each call, so reversing in place disturbs nobody.
  const levels = levelCounts(data)
    .reverse()
    .map(({ label, count }) => html`<span><b>${count}</b><span class="note">${label}</span></span>`);
  const body = html`<span class="team-levels">${levels}</span>`;
  return html`${levels.length > 0 && tileHtml({ caption: "По уровням", icon: "layers", body })}`;
}

export const TEAM_TILES: readonly RailBlock<BlockData>[] = [
  { key: "hero", title: "В команде", render: heroTile },
  ...STATUS_TILES.map(({ code, icon }) => ({
    key: code,
    title: statusLook(code).label,
    // Binds the code and the icon, so that a status tile takes nothing but the data, like the
    // other renderers.
    render: (data: BlockData) => tmbStatusTile(data, code, icon),
  })),
  { key: "gear", title: "Техника на руках", render: gearTile },
  { key: "new", title: "Новички", render: newHiresTile },
  { key: "levels", title: "По уровням", render: levelsTile },
];
