import type { WorkdayRow } from "../../../contracts/workday";
import { parseAddonDay } from "../../../lib/domain/addons";
import { accepted, sendJson } from "../../../lib/net/api";
import { newClientKey } from "../../../lib/net/client-key";
import { server } from "../../../lib/net/direct";
import { asNumber, errorMessage } from "../../../lib/parse";
import { type ChosenDay, captureDay, isStillChosen } from "../closing/open-day";
import { engine, host, state } from "../page";
import { paintBoard } from "../view/board";
import { mayChangeDay } from "../write-right";
import { stockOf } from "./addon-section";

const ISSUE_FAILED = "Не удалось изменить выдачу";

interface Press {
  day: ChosenDay;
  shiftId: WorkdayRow["savedId"];
  productId: string;
  /** The quantity on screen. The server refuses what was counted from an outdated one. */
  shown: number;
  /** Whose they are, and of what. */
  about: string;
}

/** By shift and product, the quantity that the presses so far add up to while a request for it is under way. */
const wantedQuantities = new Map<string, number>();

/** Each reply is the whole day's: of two that cross, the older would put another product's former quantity back. */
let lastInLine: Promise<unknown> = Promise.resolve();

/** The server takes an absolute quantity: presses made while one request runs go out together in the next. */
async function sendWantedQuantity({ day, shiftId, productId, shown, about }: Press, key: string): Promise<void> {
  const issue = { city: day.city, date: day.date, shift_id: shiftId, product_id: productId };
  let quantity: number | undefined;
  while (quantity !== wantedQuantities.get(key)) {
    const before = quantity ?? shown;
    quantity = wantedQuantities.get(key);
    const body = { ...issue, quantity, before, clientKey: newClientKey() };
    const reply = accepted(await sendJson(server, "POST", "/api/addon-issues", body), ISSUE_FAILED);
    if (!isStillChosen(day)) continue;
    state.addonDay = parseAddonDay(reply);
    // An older read would put the former quantity back, and the next press would count from it.
    engine.noteWorkdayWrite();
    paintBoard();
  }
  if (isStillChosen(day)) host.toast(`${quantity ? `Выдано: ${quantity}` : "Выдача снята"} · ${about}`, "success");
}

export async function changeAddonIssue(rowId: string, productId: string, delta: number | string, button?: Element) {
  const row = state.rows.find(({ id }) => id === rowId);
  if (!row || row.savedId === null) return host.toast("Сначала сохрани выход", "warn");
  if (!mayChangeDay()) return;
  const key = JSON.stringify([row.savedId, productId]);
  const underWay = wantedQuantities.get(key);
  const product = state.addonDay.products.find(({ id }) => id === productId);
  const press: Press = {
    day: captureDay(),
    shiftId: row.savedId,
    productId,
    shown: stockOf(row, productId).qty_issued,
    about: [row.employee, product?.name].filter(Boolean).join(", "),
  };
  wantedQuantities.set(key, Math.max(0, (underWay ?? press.shown) + asNumber(delta)));
  if (underWay !== undefined) return;

  const stepper = button?.closest(".addon-stepper");
  stepper?.setAttribute("aria-busy", "true");
  try {
    const send = () => sendWantedQuantity(press, key);
    const sending = lastInLine.then(send, send);
    lastInLine = sending;
    await sending;
  } catch (error) {
    host.toast(errorMessage(error, ISSUE_FAILED), "error");
    // Without an answer it may have arrived, and a refusal mostly means that a colleague was quicker.
    if (isStillChosen(press.day)) void engine.mergeServerShifts(true);
  } finally {
    wantedQuantities.delete(key);
    stepper?.removeAttribute("aria-busy");
  }
}
