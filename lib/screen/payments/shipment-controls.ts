/**
 * What the controls of a `shipmentCellHtml` do, on any screen. Each acts on its cell's city, never on the current one.
 *
 *   const sent = createSentSwitch(host, { readAgain, repaint });
 *   bindShipmentCells(host, page, { canMark, canAttach, toggle: sent.toggle, onListed });
 */
import type { Host } from "../../../contracts/host";
import type { FinanceReceiptsRequest } from "../../../contracts/receipts";
import { bindActions } from "../actions";
import { type Press, pressOf } from "./cells";
import { viewPictures } from "./gallery";
import { createMarkSwitch } from "./mark-switch";
import { openScopedReceipts } from "./receipts";
import { receiptAddress } from "./shipment-cell";
import { monthOf, shipmentsOf, storeMark } from "./stores";

export const SHIPMENT_MARKS = "/api/shipment-marks";

interface SentSwitchOptions {
  /** False when it brought nothing fresh. */
  readAgain(city: string): Promise<boolean>;
  repaint(): void;
}

export function createSentSwitch(host: Host, { readAgain, repaint }: SentSwitchOptions) {
  const { state } = host;
  return createMarkSwitch(host, {
    path: SHIPMENT_MARKS,
    field: "sent",
    stored(city, date) {
      const marks = shipmentsOf(state, city, monthOf(date))?.marks;
      return marks && (date in marks ? marks[date] : false);
    },
    store: (city, date, mark) => storeMark(state, { city, date, kind: "shipment" }, mark),
    // A colleague was quicker, and the server says what that may mean.
    failure: ({ kind, message }) => (kind === "conflict" ? message : "Не удалось сохранить отметку"),
    async confirmed(city) {
      if (await readAgain(city)) return;
      host.toast("Отметка сохранена. Свежие данные пока недоступны — повтори обновление", "warn");
    },
    readAgain,
    repaint,
  });
}

interface CellOptions {
  canMark(): boolean;
  canAttach(): boolean;
  toggle(city: string, date: string, press: Press): unknown;
  /** The receipts dialog has listed the day's files, and the stores hold them. */
  onListed(): void;
}

function placeOf(control: Element): { city: string; date: string } {
  const { shipCity = "", shipDay = "" } = control.closest<HTMLElement>("[data-ship-day]")?.dataset ?? {};
  return { city: shipCity, date: shipDay };
}

/** Answers the function that opens a cell's receipts, for a screen that also takes dropped files. */
export function bindShipmentCells(
  host: Host,
  root: HTMLElement,
  { canMark, canAttach, toggle, onListed }: CellOptions,
) {
  function openReceipts(control: Element, wish?: Partial<FinanceReceiptsRequest>): unknown {
    const request = { canAttach, canDelete: canMark, onUpload: undefined, ...wish };
    return openScopedReceipts(host, { ...placeOf(control), kind: "shipment" }, onListed, request);
  }

  bindActions(host, root, {
    click: {
      "ship-attach": (_date, button) => openReceipts(button, { pick: true }),
      "ship-receipt": (_date, button) => openReceipts(button),
      "ship-date": (date, button) => canMark() && toggle(placeOf(button).city, date, pressOf(button)),
      "ship-file"(fileId, chip, event) {
        const { city, date } = placeOf(chip);
        const files = shipmentsOf(host.state, city, monthOf(date))?.receipts[date]?.items ?? [];
        viewPictures(event, files, fileId, (file) => receiptAddress(city, date, file));
      },
    },
  });
  return openReceipts;
}
