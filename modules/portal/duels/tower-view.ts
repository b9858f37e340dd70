// Everybody who has finished a duel, with the own place on top.
import type { DuelTowerReply, DuelTowerRow } from "../../../contracts/arena-league";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { factRowHtml } from "../../../lib/screen/look/contest";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { podiumHtml, type Standing, type StandingRow, standingsHtml } from "../../../lib/screen/look/podium";
import { balanceHtml } from "../../../lib/screen/look/tower";
import { pluralize } from "../../../lib/text";

/**
 * What the podium and the rows have in common. The key is the employeeId, which floorsHtml later
 * compares with self. Without a self no row with an id is marked as the reader's own.
 */
function personOf({ employeeId, rank, name, avatarUrl }: DuelTowerRow, { self }: DuelTowerReply) {
  const marks = { "data-tower-self": employeeId === self?.employeeId };
  return { key: employeeId, place: rank, name: name || "Фотограф", photo: avatarUrl, marks };
}

/**
 * On the podium the wins are the main figure and the net winnings a note below; floorOf has the
 * money as its figure. Russian needs three forms of the noun, as in 1 победа, 2 победы, 5 побед.
 */
function stepOf(row: DuelTowerRow, tower: DuelTowerReply): Standing {
  return {
    ...personOf(row, tower),
    figure: `${row.wins} ${pluralize(row.wins, "победа", "победы", "побед")}`,
    figureNotes: [balanceHtml(row.netWinnings, tower.currencyCode)],
  };
}

/**
 * isPinned changes just the note, which then also says that this is the reader's place. winRate is
 * a share of one: 0.625 becomes 62.5 and is shown as 63%.
 */
function floorOf(row: DuelTowerRow, tower: DuelTowerReply, isPinned = false): StandingRow {
  const city = row.city || "Город не указан";
  return {
    ...personOf(row, tower),
    note: isPinned ? dotted([city, "ТВОЁ МЕСТО"]) : city,
    aside: factRowHtml([
      ["Заруб", row.duels],
      ["В / П", `${row.wins} / ${row.losses}`],
      ["Винрейт", `${Math.round(row.winRate * 100)}%`],
    ]),
    figure: balanceHtml(row.netWinnings, tower.currencyCode),
    figureNotes: ["чистыми"],
  };
}

/**
 * The order of items is taken as it came: nothing is sorted here, so the first three must be the
 * leaders already.
 */
export function floorsHtml(tower: DuelTowerReply): Html {
  const { items, self } = tower;
  if (!items.length)
    return emptyHtml({ icon: "trophy", title: "Башня ещё пуста", text: "Первая завершённая заруба откроет рейтинг." });
  const steps = items.slice(0, 3).map((row) => stepOf(row, tower));
  // The list below repeats the three from the podium, with their losses and win rate.
  const floors = items.map((row) => floorOf(row, tower));
  // Whoever is on the podium is named right below.
  const isPinned = self && !steps.some(({ key }) => key === self.employeeId);
  // The pinned row is built from self and not looked up in items, so it also stands for a reader
  // whom the list does not hold.
  return html`${isPinned && html`<div class="tower-pinned"><span class="note">Закреплено</span>${standingsHtml("Закреплено", [floorOf(self, tower, true)])}</div>`}
    <div class="tower-podium">${podiumHtml("Тройка лидеров", steps)}</div>
    ${standingsHtml("Башня заруб", floors)}`;
}
