import type { DuelTowerReply, DuelTowerRow } from "../../../contracts/arena-league";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import type { Marks } from "../../dom/marks";
import { formatAmount, formatNumber } from "../../domain/money";
import { photoUrlOf } from "../../domain/people";
import { pluralize } from "../../text";
import { segmentsHtml } from "./controls";
import { emptyHtml, panelHtml } from "./panels";
import { type StandingRow, standingsHtml } from "./podium";

/**
 * «Башня заруб»: the six who have won most duels of all time.
 *
 *   towerHtml({ scope: "city", scopeMark: "data-lbb-duel-tower", reply: read.data, error: read.error })
 */

const FLOORS = 6;

interface Tower {
  scope: DuelTowerReply["scope"];
  /** The scope's buttons carry it. */
  scopeMark: `data-${string}`;
  /** The last reply. Without one of this scope and without an error, the tower is loading. */
  reply: DuelTowerReply | undefined;
  error: string;
  /** The button under an error. */
  retry?: HtmlValue;
}

/** Money won less money lost, always with its sign. In a table the currency stands in the column's head. */
export function balanceHtml(amount: number, currency?: string): Html {
  const whole = Math.round(amount);
  const figure = currency === undefined ? formatNumber(whole) : formatAmount(whole, currency || "RUB", "ru-RU");
  return html`<span class="amount ${whole < 0 ? "tone-bad" : "tone-good"}">${whole >= 0 && "+"}${figure}</span>`;
}

function floorOf(row: DuelTowerRow, currency: string): StandingRow {
  return {
    key: row.employeeId,
    place: row.rank,
    name: row.name || "—",
    photo: row.avatarUrl || photoUrlOf(row.employeeId),
    note: row.city,
    figure: `${row.wins} ${pluralize(row.wins, "победа", "победы", "побед")}`,
    figureNotes: [balanceHtml(row.netWinnings, currency)],
  };
}

function floorsHtml({ scope, reply, error, retry }: Tower): Html {
  if (reply?.scope !== scope) {
    return error
      ? emptyHtml({ icon: "cloud-off", title: error, action: retry })
      : emptyHtml({ icon: "loader-circle", title: "Загружаю башню…" });
  }
  const floors = reply.items.slice(0, FLOORS).map((row) => floorOf(row, reply.currencyCode));
  return floors.length > 0
    ? standingsHtml("Башня заруб", floors)
    : emptyHtml({ icon: "trophy", title: "Башня появится после первой завершённой зарубы" });
}

/** The panel with its scope buttons, for a screen that draws the floors itself. */
export function towerPanelHtml(tower: Pick<Tower, "scope" | "scopeMark">, body: HtmlValue, networkMarks?: Marks): Html {
  return panelHtml({
    title: html`Башня заруб <span class="note">за всё время</span>`,
    icon: "trophy",
    note: segmentsHtml({
      label: "Масштаб башни",
      mark: tower.scopeMark,
      chosen: tower.scope,
      choices: [
        { value: "city", label: "Город" },
        { value: "network", label: "Вся сеть", marks: networkMarks },
      ],
    }),
    body,
    isFlush: true,
    marks: { "data-key": "tower", "aria-label": "Башня заруб за всё время" },
  });
}

export function towerHtml(tower: Tower): Html {
  return towerPanelHtml(tower, floorsHtml(tower));
}
