// «История»: the finals and cancellations of the whole network.
import type { DuelArchiveEntry } from "../../../contracts/arena-league";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { chipHtml, iconButtonHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { balanceHtml } from "../../../lib/screen/look/tower";
import { viewMoreHtml } from "../../../lib/screen/look/view-bar";
import type { ArenaChoices, ArenaModel } from "../model";
import { MOST_ARCHIVED, MOST_REMEMBERED } from "../reads/addresses";
import { lineOf } from "./card-parts";
import { cancelFinalHtml, dateLabel, entryRowHtml, KINDS, namesOf, rematchButtonHtml, transferHtml } from "./finals";
import { duelStatusLabel, isFoundAmong } from "./records";
import { duelSectionErrorHtml, duelSectionLoadingHtml } from "./states";

/**
 * Limits only what is drawn. The filter and the search run over all rows before this cut.
 */
const MOST_ROWS = 200;

/**
 * Kinds and statuses share one list, and `passes` compares the chosen value with both. A new value
 * must therefore not mean one thing as a kind and another as a status.
 */
const FILTERS = [
  { value: "all", label: "Все" },
  { value: "photo", label: "Фотографы" },
  { value: "city", label: "Города" },
  { value: "settled", label: "Финалы" },
  { value: "cancelled", label: "Отмены" },
];

/** What was decided after its season's end, which is no part of the season's archive, must be found, and called off, too. */
export function duelAuditRows({ management, insights }: ArenaModel): readonly DuelArchiveEntry[] {
  // Either reply may still be missing or have failed; it then counts as empty, and the rows of the
  // other one are shown alone.
  const archive = management.data?.archive?.items ?? [];
  const remembered = [...(insights.data?.photo.items ?? []), ...(insights.data?.cities.history ?? [])];
  // Where both replies hold the same duel, the archive's entry is kept and the remembered one is
  // dropped. Without this the final would stand twice, under one key.
  const archived = new Set(archive.map(({ id }) => id));
  // The spread makes a new array, so the sort leaves the model's own lists as they were. Dates are
  // compared as text, the greatest first, which puts an entry with an empty date at the end.
  return [...remembered.filter(({ id }) => !archived.has(id)), ...archive].sort((a, b) => b.date.localeCompare(a.date));
}

/** Whoever looks for an older final must not think that it was never played. */
function isCut({ management, insights }: ArenaModel): boolean {
  // A reply that exactly fills its limit cannot be told from one that was cut, hence `>=`: with a
  // limit of 300, 299 entries count as complete and 300 as cut.
  const [archive, photo] = [management.data?.archive?.items, insights.data?.photo.items];
  return (archive?.length ?? 0) >= MOST_ARCHIVED || (photo?.length ?? 0) >= MOST_REMEMBERED;
}

/**
 * The date is searched both as the server writes it and as the row shows it, so either spelling
 * finds the entry. Names and cities of each side count too, even where the row shows only one of
 * them.
 */
function passes(entry: DuelArchiveEntry, { historyFilter, historySearch }: ArenaChoices): boolean {
  const words = [
    entry.wagerComment,
    entry.cancelReason,
    entry.date,
    dateLabel(entry),
    entry.city,
    entry.cityTitle,
    ...entry.cities,
    ...entry.participants.flatMap((side) => [side.name, side.displayName, side.city, side.cityTitle]),
  ];
  // One test serves all the filters. A settled photographers' entry gives "all", "photo",
  // "settled": it passes under each of these and fails under "city" and "cancelled". The search
  // must match as well.
  return ["all", entry.kind, entry.status].includes(historyFilter) && isFoundAmong(historySearch, words);
}

function detailOf({ wagerComment, cancelReason, winnerKey, participants }: DuelArchiveEntry): HtmlValue {
  // The entry holds only the winner's key, and the name is looked up among the sides. With no key,
  // or a key that no side has, the line on the winner is left out.
  const winner = winnerKey && participants.find((side) => side.key === winnerKey);
  const details = [
    wagerComment && html`Ставка: ${typed(wagerComment)}`,
    cancelReason && html`Причина: ${typed(cancelReason)}`,
    winner && `Победитель: ${winner.displayName || winner.name || "Зафиксирован"}`,
  ];
  // All that is known: a wager must not hide who won, nor why the duel was called off.
  return details.some(Boolean) ? lineOf(...details) : "Результат сохранён в аудите";
}

function rowHtml(entry: DuelArchiveEntry, canManage: boolean): Html {
  // The transfer is in hundredths: 50000 is shown as 500. The division happens here, and zero is
  // turned to false before transferHtml sees it.
  const { id, kind, status, transferMinor } = entry;
  // An entry with a city of its own names just that one. Otherwise the sides' cities are gathered
  // in a Set, so two photographers of one city do not repeat it.
  const cities = entry.cityTitle ? [entry.cityTitle] : new Set(entry.participants.map((side) => side.cityTitle));
  const names = namesOf(entry).join(" · ");
  return entryRowHtml({
    key: id,
    kind,
    title: names ? typed(names) : "Участники не указаны",
    notes: [lineOf(dateLabel(entry), KINDS[kind].word, ...cities, entry.rematchOfDuelId && "реванш"), detailOf(entry)],
    end: [
      chipHtml(duelStatusLabel(status), status === "settled" ? "good" : "muted"),
      transferHtml(transferMinor !== 0 && balanceHtml(transferMinor / 100, entry.currencyCode)),
      html`<span class="duel-entry-actions">${entry.status === "settled" && entry.canCancel && cancelFinalHtml(entry)}${canManage && rematchButtonHtml(entry, "Реванш", "Повторить зарубу")}</span>`,
    ],
    marks: { "data-arena-history-row": true },
  });
}

function toolsHtml({ historyFilter, historySearch }: ArenaChoices): Html {
  const clear = { label: "Очистить поиск", icon: "x", marks: { "data-duels-history-search-clear": true } };
  // The class "folds" is given only while nothing is chosen, so a filter or search in force keeps
  // the tools without it.
  const isChosen = historyFilter !== "all" || historySearch !== "";
  return html`<div class="${classes("toolbar duel-history-tools", !isChosen && "folds")}">
    ${segmentsHtml({ label: "Фильтр истории", mark: "data-duels-history-filter", chosen: historyFilter, choices: FILTERS })}
    <div class="input-wrap">
      <input class="input" type="text" autocomplete="off" data-duels-history-search value="${historySearch}"
        placeholder="Участник, город, дата или комментарий" aria-label="Участник, город, дата или комментарий">
      ${historySearch ? iconButtonHtml({ ...clear, kind: "quiet" }) : icon("search")}
    </div>
  </div>`;
}

export function duelAuditHistoryHtml(model: ArenaModel): Html {
  const { management, insights, choices } = model;
  const all = duelAuditRows(model);
  // Only an empty list gives way to the loading text. Rows that one reply has already brought stay
  // on screen while the other is under way.
  if (all.length === 0 && (management.isLoading || insights.isLoading)) {
    return duelSectionLoadingHtml("Поднимаю журнал заруб", "Собираю финалы, отмены, переводы и реванши");
  }
  // The error takes the whole section only if there is nothing to show and no archive was read; an
  // archive that came back empty is an answer, and leads to the usual empty panel.
  if (all.length === 0 && insights.error && !management.data?.archive) {
    // Both requests often fail for the same reason; the Set says an equal message once.
    const errors = new Set([management.error, insights.error].filter(Boolean));
    return duelSectionErrorHtml("История не загрузилась", [...errors].join("; "), "data-duels-history-retry");
  }
  // Filtering comes before the cut, so an old entry beyond the first 200 can still be found. With
  // 250 matches 200 are drawn, and the closing note appears because 250 is more than 200.
  const found = all.filter((entry) => passes(entry, choices));
  const rows = found.slice(0, MOST_ROWS);
  return html`<section class="stack" data-key="history" data-duels-history-scope>
    <header class="duel-section-head"><div>
      <span class="note folds">ВСЯ СЕТЬ · НЕИЗМЕНЯЕМЫЙ ЖУРНАЛ</span><h2 class="title">История решений и результатов</h2>
      <p class="folds">Все города в одной хронологии: участники, финал, перевод, реванш и причина отмены.</p>
    </div>${viewMoreHtml()}</header>
    ${toolsHtml(choices)}
    <div class="panel">${
      rows.length > 0
        ? html`<ul class="duel-entries">${rows.map((entry) => rowHtml(entry, model.canManage))}</ul>`
        : emptyHtml({ icon: "search-x", title: "Записей по фильтру нет", text: "Сбрось фильтр или строку поиска." })
    }</div>
    ${(isCut(model) || found.length > rows.length) && html`<p class="note">Более ранние записи здесь не показаны.</p>`}
  </section>`;
}
