// The board: a card for each waiting expense, by city.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { formatDayShort } from "../../../lib/domain/dates";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import type { Receipts } from "../receipts";
import { kindChipHtml, moneyOf } from "../wording";
import { type BarModel, commandBarHtml, selectionBarHtml } from "./board-bar";
import { type CityGroup, isOverdue, type QueueItem } from "./items";
import { cityHeadHtml, decisionButtonsHtml, itemName, purposeHtml } from "./pieces";
import type { Progress } from "./store";

interface BoardModel extends BarModel {
  /** What passes the filter, with the cards that are being decided. */
  groups: readonly CityGroup[];
  /**
   * Not the same as having no groups: a filter can leave none while the queue still holds
   * expenses, and nothingHtml words the two cases differently.
   */
  isQueueEmpty: boolean;
  /**
   * Gathered without regard to the filter, so it may hold expenses whose cards are not drawn at
   * the moment.
   */
  selected: readonly QueueItem[];
  /**
   * The board passes undefined when the viewer may not approve, and then no card is outlined.
   */
  activeId: string | undefined;
  progressOf(id: string): Progress | undefined;
  decisionOf(id: string): string | undefined;
  mayDecideCity(city: string): boolean;
  receipts: Receipts;
}

/**
 * The Record type demands a class for each Progress value, so adding a value without one does not
 * compile.
 */
const PROGRESS_CLASSES: Readonly<Record<Progress, string>> = {
  sending: "approval-row-pending",
  approved: "apvb-out apvb-out-ok",
  rejected: "apvb-out apvb-out-reject",
  gone: "approval-row-pending",
};

function waitHtml(item: QueueItem): Html {
  const text = item.date ? `Ждёт с ${formatDayShort(item.date)}` : "Дата ожидания не указана";
  const isLate = isOverdue(item);
  return html`<p class="${classes("apvb-wait", isLate && "apvb-wait-danger")}">${icon(isLate ? "alarm-clock" : "clock")}<span>${text}</span></p>`;
}

function apvbCard(item: QueueItem, model: BoardModel): Html {
  const { id } = item;
  // The picked mark is found by object identity, not by id: selected has to hold the very objects
  // that groups holds, and a copied item would lose its mark.
  const [progress, isPicked, isActive] = [model.progressOf(id), model.selected.includes(item), model.activeId === id];
  const mayDecide = model.mayDecideCity(item.city);
  // The active card gives up the main button as soon as anything is selected, because the
  // selection bar then has a main button of its own. The decision taken is looked up only for a
  // card that is "gone"; in other states false is passed.
  const buttons = {
    isMain: isActive && !model.selected.length,
    isBusy: Boolean(progress),
    decided: progress === "gone" && model.decisionOf(id),
  };
  const className = classes(
    "card approvals-row apvb-card",
    isOverdue(item) && "apvb-card-sla",
    isPicked && "apvb-card-picked",
    isActive && "apvb-card-active",
    progress && PROGRESS_CLASSES[progress],
  );
  const pick = html`<button class="apvb-pick" type="button" aria-label="Выделить расход" aria-pressed="${String(isPicked)}"
    data-apvb-pick="${id}" data-requires-write${progress && " disabled"}><span>${icon("check")}</span></button>`;
  // A tabindex of -1 lets script focus the article without making it a stop for Tab. The board
  // relies on this, since its decision keys act only on a card that holds the focus.
  return html`<article class="${className}" data-key="${id}" data-id="${id}" tabindex="-1"${itemName(item)}>
    <header>${mayDecide && pick}<strong class="amount approvals-amount">${moneyOf(item)}</strong>${kindChipHtml(item.kind)}</header>
    <div class="apvb-about"><div>${purposeHtml(item)}${waitHtml(item)}</div>${model.receipts.approvalFilesHtml(item, "apvb-files")}</div>
    ${mayDecide && decisionButtonsHtml(buttons)}
  </article>`;
}

function groupHtml(group: CityGroup, model: BoardModel): Html {
  const { city, items } = group;
  // Cards that are being decided stay drawn but are not counted: of 5 items with one sending, the
  // button reads 4. At 0 it is disabled, as nothing is left to approve.
  const counted = items.filter(({ id }) => !model.progressOf(id));
  const marks = {
    "data-apvb-city": city,
    "aria-busy": model.isBusy(`city:${city}`) && "true",
    disabled: !counted.length,
  };
  // Under a kind filter the button would approve more than the person sees.
  const offersBulk = !model.filter.kind && model.mayDecideCity(city);
  return html`<section class="apvb-group" data-key="${city}" data-apvb-group-city="${city}"${rowName(group.title)}>
    <header>
      ${cityHeadHtml(group, counted)}
      ${offersBulk && buttonHtml({ label: `Одобрить город (${counted.length})`, kind: "quiet", isSmall: true, marks })}
    </header>
    <div class="apvb-cards">${items.map((item) => apvbCard(item, model))}</div>
  </section>`;
}

function nothingHtml({ isQueueEmpty }: BoardModel): Html {
  const reset = buttonHtml({ label: "Сбросить фильтры", marks: { "data-apvb-reset": true } });
  const empty = isQueueEmpty
    ? { icon: "badge-check", title: "Всё одобрено", text: "Новые расходы появятся здесь автоматически." }
    : { icon: "search-x", title: "Под фильтр ничего не попало", action: reset };
  return html`<div class="panel" data-key="nothing">${emptyHtml(empty)}</div>`;
}

/**
 * The command bar disappears only with an empty queue. When just the filter leaves nothing it
 * stays, because the filter is changed there. The selection bar follows the selection alone, so it
 * can stand below an empty result.
 */
export function boardHtml(model: BoardModel): Html {
  const { groups, selected, isQueueEmpty, isBusy } = model;
  return html`${!isQueueEmpty && commandBarHtml(model)}
    ${groups.length ? groups.map((group) => groupHtml(group, model)) : nothingHtml(model)}
    ${selected.length > 0 && selectionBarHtml(selected, isBusy("selected"))}`;
}
