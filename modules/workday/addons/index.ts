import type { WorkdayRow } from "../../../contracts/workday";
import { parseAddonDay } from "../../../lib/domain/addons";
import { accepted, sendJson } from "../../../lib/net/api";
import { server } from "../../../lib/net/direct";
import { asNumber, errorMessage } from "../../../lib/parse";
import { captureDay, isStillChosen } from "../closing/open-day";
import { engine, host, state } from "../page";
import { renderBetaView } from "../view/board";
import { mayChangeDay } from "../write-right";
import { stockOf } from "./addon-section";

const ISSUE_FAILED = "Не удалось изменить выдачу";

/** By shift and product, the quantity that the presses so far add up to while a request for it is under way. */
const wantedQuantities = new Map<string, number>();

/** The server takes an absolute quantity: presses made while one request runs go out together in the next. */
async function sendWantedQuantity(row: WorkdayRow, productId: string, key: string): Promise<void> {
  const day = captureDay();
  const issue = { city: day.city, date: day.date, shift_id: row.savedId, product_id: productId };
  let quantity: number | undefined;
  while (quantity !== wantedQuantities.get(key)) {
    quantity = wantedQuantities.get(key);
    const reply = accepted(await sendJson(server, "POST", "/api/addon-issues", { ...issue, quantity }), ISSUE_FAILED);
    if (!isStillChosen(day)) continue;
    state.addonDay = parseAddonDay(reply);
    // An older read would put the former quantity back, and the next press would count from it.
    engine.noteWorkdayWrite();
    renderBetaView();
  }
  if (isStillChosen(day)) host.toast(quantity ? `Выдано: ${quantity}` : "Выдача снята", "success");
}

export async function changeAddonIssue(rowId: string, productId: string, delta: number | string, button?: Element) {
  const row = state.rows.find(({ id }) => id === rowId);
  if (!row || row.savedId === null) return host.toast("Сначала сохрани выход", "warn");
  if (!mayChangeDay()) return;
  const key = JSON.stringify([row.savedId, productId]);
  const underWay = wantedQuantities.get(key);
  wantedQuantities.set(key, Math.max(0, (underWay ?? stockOf(row, productId).qty_issued) + asNumber(delta)));
  if (underWay !== undefined) return;

  const stepper = button?.closest(".addon-stepper");
  stepper?.setAttribute("aria-busy", "true");
  try {
    await sendWantedQuantity(row, productId, key);
  } catch (error) {
    host.toast(errorMessage(error, ISSUE_FAILED), "error");
  } finally {
    wantedQuantities.delete(key);
    stepper?.removeAttribute("aria-busy");
  }
}
