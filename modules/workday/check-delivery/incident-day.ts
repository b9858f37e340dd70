import type { DeliveryIncident } from "../../../contracts/check-delivery";
import { chatSessionKey } from "../../../lib/domain/chat-session";
import { isIsoDate } from "../../../lib/domain/dates";
import { globals } from "../../../lib/globals";
import { errorMessage } from "../../../lib/parse";
import { elements, engine, host, state } from "../page";
import { exitRangeMode } from "../range-reports/range-mode";
import { findCheckLine } from "../reveal";
import { renderCheckDeliveryAttention } from "./attention-board";

function revealIncident({ id = "", checkId }: DeliveryIncident): void {
  const target =
    (checkId && findCheckLine(checkId)) ||
    elements.todayPage.querySelector(`[data-delivery-id="${CSS.escape(String(id))}"]`) ||
    elements.checkDeliveryAttention;
  if (!target || target.hasAttribute("hidden")) return;
  target.closest("[data-delivery-board]")?.toggleAttribute("open", true);
  if (target instanceof HTMLDetailsElement) target.open = true;
  target.scrollIntoView({ behavior: "smooth", block: "center" });
}

/** Empty when the person has no such city, and has been told so. */
export function cityOfIncident(incident: DeliveryIncident): string {
  const city = (incident.city || host.city.code()).trim().toLowerCase();
  if (!chatSessionKey(state)) return "";
  if (state.cities.some(({ code }) => code === city)) return city;
  host.toast("Город недоступен для вашего профиля.", "error");
  return "";
}

/** Opens the workday on which it happened, at the incident itself. False: the person stayed where they were. */
export async function openDayOfIncident(incident: DeliveryIncident): Promise<boolean> {
  const actor = chatSessionKey(state);
  const city = cityOfIncident(incident);
  if (!city) return false;

  // A step that answers false has told the person why. The first two send what another day still waits for.
  const { businessDate } = incident;
  const steps: (() => unknown)[] = [
    () => host.city.select(city),
    () => !isIsoDate(businessDate) || globals.openBusinessDate(businessDate),
    () => (state.rangeMode ? exitRangeMode() : true),
    () => state.route === "today" || host.navigate("today"),
    () => engine.loadWorkDay(),
    () => engine.loadCheckDeliveryInbox(true).then(() => true),
  ];
  try {
    for (const step of steps) {
      if ((await step()) === false || chatSessionKey(state) !== actor) return false;
    }
    renderCheckDeliveryAttention();
    revealIncident(incident);
    return true;
  } catch (error) {
    if (chatSessionKey(state) === actor) host.toast(errorMessage(error, "Событие недоступно"), "error");
    return false;
  }
}
