import { warnOnFailure } from "../../lib/async";
import { CODE_TO_LEVEL, statusOptionLabel } from "../../lib/domain/levels";
import { PLAN_DRAFTS_PREFIX } from "../../lib/domain/plan-drafts";
import { durableKeys, restoreDurable } from "../../lib/durable-storage";
import { globals } from "../../lib/globals";
import { latePage } from "../../lib/net/late-page";
import { takeText } from "../../lib/net/reply-text";
import { asRecord, asRecords, asText, parseJson } from "../../lib/parse";
import { publish } from "../../lib/publish";
import { currentCity } from "../city-shell/current-city";
import { fetchScoped } from "../network/requests";
import { state } from "../state";

/** What the day plan, and the screens that link to people, ask of the shell. */

interface CityDay {
  city: string;
  date: string;
}

function getActorKey(): string {
  return asText(state.profile?.id ?? state.profile?.uid);
}

async function findEmployee(id: string, city: string): Promise<Record<string, unknown>> {
  const response = await fetchScoped(`/api/employees?city=${encodeURIComponent(city)}`, { cache: "no-store" });
  // Read by hand: the reply may be the bare list.
  const body = parseJson(await takeText(response).catch(() => ""));
  const reply = asRecord(body);
  if (!response.ok) throw new Error(asText(reply.error) || "Карточка сотрудника недоступна");
  const [employee, double] = asRecords(reply.employees ?? body).filter((entry) => asText(entry.id) === id);
  if (!employee || double) throw new Error("Сотрудник не найден в выбранном городе");
  return employee;
}

/** Empty for a new employee; nothing while no card is open. */
const cardInSight = () => document.querySelector<HTMLElement>("#employeeDialog[open]")?.dataset.empId;

/**
 * Opens the card of an employee of any city; the shell stays in its own. Over another screen, or over a card that was opened
 * meanwhile, it would come unasked: what is being typed there would go into it.
 */
async function openEmployeeById(target: { employeeId: unknown; city: unknown }): Promise<true> {
  const id = asText(target.employeeId).trim();
  const city = asText(target.city).trim();
  const actor = getActorKey();
  const [{ route }, shown] = [state, cardInSight()];
  if (!id || !city || !actor) throw new Error("Не удалось определить сотрудника и город");
  const employee = await findEmployee(id, city);

  if (state.route !== route || cardInSight() !== shown) return true;
  if (getActorKey() !== actor) throw new Error("Аккаунт изменился. Откройте план заново");
  await globals.openEmployeeDialog({ ...employee, id, city });
  if (state.route === route && cardInSight() === undefined) throw new Error("Не удалось открыть карточку сотрудника");
  return true;
}

function isOpenDay({ city, date }: CityDay): boolean {
  return city === currentCity() && date === state.date;
}

/** The plan and the workday write the same day: the workday's pending writes go first. Nobody may have opened the plan. */
async function beforeOpen(day: CityDay): Promise<boolean> {
  if (!isOpenDay(day)) return true;
  await globals.loadWorkdayScreenModule();
  return isOpenDay(day) && (await globals.sendWorkdayPending()) !== false;
}

async function resolvePendingConflicts(day: CityDay): Promise<boolean> {
  if (!isOpenDay(day)) return false;
  await globals.loadWorkdayScreenModule();
  return isOpenDay(day) && (await globals.resolveConflicts()) === true;
}

/** After a start: the editor comes only where the device still holds something of a plan. */
async function sendKeptPlans(): Promise<void> {
  await latePage;
  if (state.portalMode) return;
  await restoreDurable(PLAN_DRAFTS_PREFIX);
  const actor = getActorKey();
  if (actor && durableKeys(`${PLAN_DRAFTS_PREFIX}${actor}|`).length) await globals.sendKeptDayPlans();
}

warnOnFailure("[day plan] what was left on the device is not sent", sendKeptPlans);

export const dayPlanBridge = publish("TarkelDayPlanBridge", {
  getActorKey,
  gradeLabel: (code: string) => CODE_TO_LEVEL[code] ?? "—",
  gradeTitle: (code: string) => statusOptionLabel(CODE_TO_LEVEL[code]),
  openEmployeeById,
  beforeOpen,
  getPendingSaveError: async () => globals.pendingSaveError() ?? "",
  resolvePendingConflicts,
});

declare global {
  var TarkelDayPlanBridge: typeof dayPlanBridge | undefined;
}
