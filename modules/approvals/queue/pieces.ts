// What the board's cards and the list's rows have in common.
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";
import { cityDot } from "../../../lib/domain/city";
import { formatDayShort } from "../../../lib/domain/dates";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { moneyOf, totalOf, typedOr } from "../wording";
import type { CityGroup, QueueItem } from "./items";
import type { Decision } from "./store";

export function itemName(item: QueueItem): Html {
  return rowName(moneyOf(item), item.comment || item.category, item.cityTitle, item.date && formatDayShort(item.date));
}

export function purposeHtml({ comment, category }: QueueItem): Html {
  return html`<p class="approvals-comment" title="${comment}">${typedOr(comment, "без комментария")}</p>
    <p class="approvals-category">${icon("tag")}<span>Категория:</span> <b>${category ? typed(category) : "Без категории"}</b></p>`;
}

interface DecisionButtons {
  /** Only one button of a view is in ink. */
  isMain: boolean;
  isBusy: boolean;
  /** Of a card that has gone and is still in sight. */
  decided: string | false | undefined;
}

export function decisionButtonsHtml({ isMain, isBusy, decided }: DecisionButtons): Html {
  const marks = (action: string) => ({ "data-approval-action": action, "data-requires-write": true, disabled: isBusy });
  return html`<div class="toolbar approvals-actions">
    ${buttonHtml({ label: decided === "approved" ? "Одобрен" : "Одобрить", icon: "check", kind: isMain ? "main" : undefined, marks: marks("approve") })}
    ${buttonHtml({ label: decided === "rejected" ? "Отклонён" : "Отклонить", icon: "x", kind: "quiet", marks: marks("reject") })}
  </div>`;
}

/** The second half of a double click is ignored: by then the next expense has moved under the pointer. */
export function onDecisionClick(decide: (id: string, decision: Decision) => unknown) {
  return (action: string, button: HTMLElement, { detail: clicks }: MouseEvent): unknown => {
    const id = button.closest<HTMLElement>("[data-id]")?.dataset.id;
    return id && clicks < 2 && decide(id, action === "reject" ? "rejected" : "approved");
  };
}

/** `counted` are those of the group that still wait. */
export function cityHeadHtml({ city, title }: CityGroup, counted: readonly QueueItem[]): Html {
  const meta = counted.length > 0 && `${counted.length} · ${totalOf(counted)}`;
  return html`<h3 class="approvals-city">${cityDot(city)}<b>${typed(title)}</b><span data-apvb-group-meta>${meta}</span></h3>`;
}

export function approveAllHtml(label: string, isBusy: boolean): Html {
  const marks = { "data-apvb-approve-all": true, "data-requires-write": true, "aria-busy": isBusy && "true" };
  return html`<div class="toolbar folds">${buttonHtml({ label, icon: "check-check", marks })}</div>`;
}
