/*
 * Turns one ReceiptSide into the markup of a foldable card for a shipment receipt or a regional
 * payout receipt. The caller supplies the whole state, and nothing here loads data or attaches a
 * listener. The status line and the buttons are chosen separately but follow the same precedence:
 * the upload, then the read, then the receipts. A new state therefore has to be placed in both
 * choices, or the text and the buttons will disagree.
 */
import type { Html } from "../../../contracts/html";
import type { ReceiptCollection, ReceiptKind, ReceiptReadStatus } from "../../../contracts/receipts";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { dottedDate } from "../../../lib/domain/dates";

/** All that one card shows. */
export interface ReceiptSide {
  kind: ReceiptKind;
  city: string;
  date: string;
  /** As money; empty when it is not known. */
  amount: string;
  read: ReceiptReadStatus;
  upload?: "uploading" | "error";
  receipts?: ReceiptCollection;
  canAttach: boolean;
  canDelete: boolean;
  paid?: boolean;
  /** The city has nobody to pay. */
  unassigned?: boolean;
}

/**
 * Also the test by which the card is marked as done, so the status of an attached receipt must
 * stay this very constant.
 */
const ATTACHED = "Чек прикреплён";

const KINDS = {
  shipment: {
    title: "Чек отправки",
    marker: "data-ship",
    failed: "Не удалось проверить чек",
    refused: "Нет доступа к чеку",
    checking: "Проверяем чек…",
  },
  regional: {
    title: "Чек выплаты регионалу",
    marker: "data-regpay",
    failed: "Не удалось проверить выплату",
    refused: "Нет доступа к выплате",
    checking: "Проверяем выплату…",
  },
};

/**
 * The first match wins. With upload "error" and read "ready" the text speaks of the upload, and
 * receipts already held are not mentioned until the read is "ready".
 */
function statusText(side: ReceiptSide): string {
  const texts = KINDS[side.kind];
  if (side.upload === "uploading") return "Загружаем чек…";
  if (side.upload === "error") return "Загрузка не подтверждена. Обновите данные.";
  if (side.read === "error") return texts.failed;
  if (side.read === "unavailable") return texts.refused;
  if (side.read !== "ready") return texts.checking;
  // Comes before the receipts, so a city without a payee says so even when a collection is held.
  if (side.unassigned) return "Регионал не назначен";
  if (side.receipts) return ATTACHED;
  if (side.kind === "regional" && !side.canAttach) return "Прикрепляет регионал или уполномоченный руководитель";
  return "Чек пока не прикреплён";
}

function actionsOf(side: ReceiptSide): Html | false {
  const { kind, city, date, receipts } = side;
  const retry = (label: string) =>
    html`<button class="btn btn-sm" type="button" data-workday-proof-retry="${kind}">${label}</button>`;
  // For a regional "attach" this gives data-regpay-attach with the date, plus the city. Opening is
  // the one action without data-requires-write, since it changes nothing.
  const action = (name: "receipt" | "unreceipt" | "attach", label: string) =>
    html`<button class="btn btn-sm" type="button" ${KINDS[kind].marker}-${name}="${date}"${
      kind === "regional" && html` data-regpay-city="${city}"`
    }${name !== "receipt" && html` data-requires-write`}>${label}</button>`;

  if (side.upload === "uploading") return html`<button class="btn btn-sm" type="button" disabled>Загружаем…</button>`;
  if (side.upload === "error") return retry("Обновить данные");
  if (side.read === "error") return retry("Повторить");
  // Covers "unavailable" as well: a refused read gets no retry button, unlike a failed one.
  if (side.read !== "ready") return false;
  // A missing payee blocks only the first receipt; once a collection exists, the rights alone
  // decide.
  if (!receipts) return side.canAttach && !side.unassigned && action("attach", "Прикрепить чек");
  return html`${[
    action("receipt", `Открыть · ${receipts.count}`),
    side.canDelete && action("unreceipt", "Удалить чек"),
    side.canAttach && action("attach", "Добавить чеки"),
  ]}`;
}

export function workdayReceiptCard(side: ReceiptSide): Html {
  const status = statusText(side);
  return html`<details class="panel receipt-card${status === ATTACHED && " is-done"}" data-key="${side.kind}" data-receipt-kind="${side.kind}">
    <summary>
      ${icon("paperclip")}
      <b class="receipt-title">${KINDS[side.kind].title}</b>
      <span class="receipt-meta">${dottedDate(side.date)}${side.amount && html` · <b class="amount">${side.amount}</b>`}</span>
      <span class="receipt-status" role="status"><span>${status}</span>${side.paid && html` · <span>выплата отмечена</span>`}</span>
      ${icon("chevron-down", "fold-mark")}
    </summary>
    <div class="receipt-actions">${actionsOf(side)}</div>
  </details>`;
}
