// «Лига»: the season, its ELO tables, what is kept of it, and the tower of all time.
import type { DuelSideKind } from "../../../contracts/arena";
import type { DuelLeagueReply, DuelLeagueRow } from "../../../contracts/arena-league";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { photoUrlOf } from "../../../lib/domain/people";
import { buttonHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml, noticeHtml, panelHtml } from "../../../lib/screen/look/panels";
import { personHtml } from "../../../lib/screen/look/person";
import { placeHtml } from "../../../lib/screen/look/podium";
import { balanceHtml, towerHtml } from "../../../lib/screen/look/tower";
import { currencySign } from "../../../lib/screen/money-field";
import { pluralize } from "../../../lib/text";
import type { ArenaModel } from "../model";
import { lineOf } from "./card-parts";
import { KINDS } from "./finals";
import { duelManagementHtml } from "./management";
import { newSeasonHtml, seasonHeadHtml } from "./season";
import { duelSectionErrorHtml, duelSectionLoadingHtml } from "./states";

/**
 * One mark for the retry button of the error, of the warning and of the tower, so a single handler
 * can serve them.
 */
const RETRY_MARK = "data-duel-management-retry";
/**
 * In the order of the cells in rowHtml, and to be changed together with them. The balance is not
 * listed, because its heading also carries the league's currency sign.
 */
const COLUMNS = ["Место", "Участник", "ELO", "Матчи", "Победы"];
const SWITCH = [
  { value: "all", label: "Все" },
  { value: "photo", label: "Фотографы" },
  { value: "city", label: "Города" },
];

/**
 * A city whose name is already its title gets the word "Город" as its note, so the same name is
 * not read twice. A photographer's key serves as the id for the photo, and the note adds the share
 * of wins to the city.
 */
function rowHtml(row: DuelLeagueRow): Html {
  const { kind, subjectKey, rank, city } = row;
  const name = row.displayName || city || "Участник";
  const person =
    kind === "city"
      ? { name, note: city === name || !city ? "Город" : city }
      : { name, photo: photoUrlOf(subjectKey), note: lineOf(city, `${row.winRate.toLocaleString("ru-RU")}% побед`) };
  // The cells are found by position in the tests, wins as the fifth and balance as the sixth. The
  // first three places are marked out by placeHtml, and the balance is turned from hundredths:
  // -25000 is shown as -250.
  return html`<tr data-record data-key="${subjectKey}">
    <td>${placeHtml(rank, rank <= 3)}</td><th scope="row">${personHtml(person)}</th>
    <td><b>${Math.round(row.elo)}</b></td><td>${row.duels}</td><td>${row.wins}–${row.losses}</td>
    <td>${balanceHtml(row.netMinor / 100)}</td>
  </tr>`;
}

function boardHtml(kind: DuelSideKind, league: DuelLeagueReply | undefined): Html {
  // The league can be absent although the rest of the data came. It then counts as having no rows,
  // and the panel shows its empty text and a count of 0.
  const rows = league?.[kind].map(rowHtml) ?? [];
  const table = html`<table class="duel-league-table" aria-label="${kind === "city" ? "Рейтинг городов" : "Рейтинг фотографов"}">
    <thead><tr>${COLUMNS.map((column) => html`<th scope="col"><span>${column}</span></th>`)}<th scope="col"><span>Баланс</span>, ${currencySign(league?.currencyCode || "RUB")}</th></tr></thead><tbody>${rows}</tbody>
  </table>`;
  const text = "Рейтинг появится после первого зафиксированного финала сезона.";
  return panelHtml({
    title: KINDS[kind].word,
    icon: KINDS[kind].icon,
    note: `${rows.length} ${pluralize(rows.length, "участник", "участника", "участников")}`,
    body: rows.length > 0 ? table : emptyHtml({ icon: "trophy", title: "Таблица ещё пуста", text }),
    isFlush: true,
    marks: { "data-key": kind },
  });
}

export function duelLeagueHtml(model: ArenaModel): Html {
  const { management, tower, canManage } = model;
  const { leagueKind, towerScope } = model.choices;
  const { data } = management;
  if (!data) {
    // The error waits until no request is running, so after a retry the loading text takes its
    // place. Once there is data, neither of the two replaces it.
    return management.error && !management.isLoading
      ? duelSectionErrorHtml("Лига временно недоступна", management.error, RETRY_MARK)
      : duelSectionLoadingHtml("Собираю таблицу лиги", "Считаю ELO, победы и итоговый баланс сезона");
  }
  // Built once and used twice: under the league's warning and in the tower, which can fail on its
  // own.
  const retry = buttonHtml({ label: "Повторить", icon: "refresh-cw", isSmall: true, marks: { [RETRY_MARK]: true } });
  // Each board is left out only when the other kind is chosen, so "all" passes both tests and
  // shows the two side by side. The tower's error is held back while it loads, for the same reason
  // as above.
  return html`<section class="stack" data-key="league">
    ${seasonHeadHtml(data, canManage)}${canManage && newSeasonHtml()}
    ${data.leagueWarning && noticeHtml({ text: data.leagueWarning, icon: "cloud-off", tone: "warn", actions: retry })}
    <div class="${classes("toolbar", leagueKind === "all" && "folds")}">${segmentsHtml({ label: "Таблица лиги", mark: "data-duels-league-kind", chosen: leagueKind, choices: SWITCH })}</div>
    <div class="duel-columns duel-boards">${leagueKind !== "city" && boardHtml("photo", data.league)}${leagueKind !== "photo" && boardHtml("city", data.league)}</div>
    ${duelManagementHtml(data, model)}
    ${towerHtml({ scope: towerScope, scopeMark: "data-duel-tower-scope", reply: tower.data, error: tower.isLoading ? "" : tower.error, retry })}
  </section>`;
}
