import type { DeliveryIncident } from "../../../contracts/check-delivery";
import { isIsoDate } from "../../../lib/domain/dates";
import { globals } from "../../../lib/globals";
import { errorMessage } from "../../../lib/parse";
import { elements, state } from "../page";
import { openCheckDeliveryPreview } from "./review-dialog";

function revealIncident({ id = "", checkId }: DeliveryIncident): void {
  state._betaCheckSought = checkId;
  globals.renderBetaChecks();
  state._betaCheckSought = undefined;
  const find = (selector: string) => elements.todayPage?.querySelector<HTMLElement>(selector);
  const target =
    (checkId && find(`#betaChecks [data-check-row="${CSS.escape(checkId)}"]`)) ||
    find(`[data-delivery-id="${CSS.escape(String(id))}"]`) ||
    elements.checkDeliveryAttention;
  if (!target || target.hidden) return;
  target.closest("[data-delivery-board]")?.toggleAttribute("open", true);
  if (target instanceof HTMLDetailsElement) target.open = true;
  target.scrollIntoView({ behavior: "smooth", block: "center" });
}

async function requireWorkdayScreen(): Promise<void> {
  if (!(await globals.loadWorkdayScreenModule())) throw new Error("Рабочий день ещё загружается. Повторите открытие.");
}

function showWorkdayRoute(): Promise<unknown> | undefined {
  if (state.rangeMode) globals.exitRangeMode();
  if (state.route === "today") return undefined;
  // The fragment's own event comes a turn later; pushing the entry lets this one navigation be awaited.
  history.pushState(null, "", "#today");
  return globals.applyRoute();
}

/** Opens the review of a bot check or, for a notice without an event, the workday on which it happened. */
export async function openCheckDeliveryIncident(incident: DeliveryIncident): Promise<boolean> {
  const actor = globals.teamChatSessionKey();
  const city = (incident.city || globals.currentCity()).trim().toLowerCase();
  if (!actor) return false;
  if (!state.cities.some(({ code }) => code === city)) {
    globals.showToast("Город недоступен для вашего профиля.", "error");
    return false;
  }
  if (!incident.focusOnly && Number(incident.id) > 0) return openCheckDeliveryPreview(Number(incident.id), city);

  // A step that answers false has told the person why.
  const { businessDate } = incident;
  const steps: (() => unknown)[] = [
    requireWorkdayScreen,
    () => globals.flushWorkdayPending(),
    () => globals.setCurrentCity(city),
    () => !isIsoDate(businessDate) || globals.openBusinessDate(businessDate),
    showWorkdayRoute,
    () => globals.loadWorkDay(),
    () => globals.loadCheckDeliveryInbox(true).then(() => true),
  ];
  try {
    for (const step of steps) {
      if ((await step()) === false || globals.teamChatSessionKey() !== actor) return false;
    }
    revealIncident(incident);
    return true;
  } catch (error) {
    if (globals.teamChatSessionKey() === actor) globals.showToast(errorMessage(error, "Событие недоступно"), "error");
    return false;
  }
}
