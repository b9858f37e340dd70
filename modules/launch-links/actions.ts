/*
 * Carries out what a launch link asks for, one thing per link. followLaunchLink picks it in the
 * order action, task, city, interview. For managers an action goes through runQuickAction, which
 * navigates first, then runs the step and reports a failure or a hint as a toast. In portal mode
 * the same action names lead to runInCabinet, which has its own dialogs, and a city or an
 * interview is ignored.
 */
import type { Host } from "../../contracts/host";
import { globals } from "../../lib/globals";
import type { LaunchLink } from "../../lib/launch-link";

interface QuickAction {
  route: string;
  /** Answers false where it is not possible. */
  run?(host: Host): unknown;
  /**
   * Shown when the navigation or the step fails; without it the general UNAVAILABLE text is used.
   */
  failure?: string;
  hint?: string;
}

const UNAVAILABLE = "Действие сейчас недоступно";

/** On the running day, whichever was open last. */
async function addShift(host: Host): Promise<boolean> {
  // The day has to be open before the new shift is revealed on it; if it does not open, the answer
  // is false and the reveal is not tried.
  return (await globals.openBusinessDate(host.city.businessDate())) && host.reveal("today", { kind: "new-shift" });
}

const MANAGERS_ACTIONS: Readonly<Record<string, QuickAction>> = {
  expense: {
    route: "finance",
    run: () => globals.openExpenseDialog("expense"),
    failure: "Не удалось открыть форму расхода",
  },
  "ad-expense": {
    route: "finance-ad",
    run: () => globals.openExpenseDialog("ad"),
    failure: "Не удалось открыть форму расхода АД",
  },
  interview: {
    route: "interviews",
    run: () => globals.openInterviewDialog(),
    failure: "Не удалось открыть запись собеседования",
  },
  exit: {
    route: "today",
    run: addShift,
    failure: "Выход нельзя добавить: день закрыт или действие недоступно",
  },
  tasks: { route: "tasks" },
  check: { route: "today", hint: "Выбери выход сотрудника, чтобы добавить чек" },
  "addon-sale": { route: "today", hint: "Выбери выход сотрудника, чтобы записать допродажу" },
};

async function runQuickAction(host: Host, { route, run, failure = UNAVAILABLE, hint }: QuickAction): Promise<void> {
  // Only an explicit false from the step counts as failure. "tasks" has no step, so undefined
  // passes and the navigation alone decides; when that fails, the step is not run.
  const isDone = (await host.navigate(route)) && (await run?.(host)) !== false;
  if (!isDone) host.toast(failure, "warn");
  else if (hint) host.toast(hint);
}

async function runInCabinet(host: Host, action: string): Promise<void> {
  if (action === "tasks") return void (await globals.openMyTasksDialog());
  // The managers' forms, such as "expense", have no counterpart here and end in the warning.
  if (action !== "check" && action !== "addon-sale") return host.toast(UNAVAILABLE, "warn");
  await globals.setPortalTab("today");
  if (action === "check") return globals.openCheckDialogForToday(0);
  // The goods must be loaded before the sale dialog opens; a falsy answer leads to the toast
  // below.
  if (await globals.loadMyAddonSales()) return globals.openAddonSaleDialog();
  host.toast("Не удалось загрузить товары. Попробуй ещё раз", "warn");
}

/** One thing alone, the first that the link names. An action that this version does not know is passed over. */
export async function followLaunchLink(host: Host, { open, task, city, interview }: LaunchLink): Promise<void> {
  // An own-key check, because the name comes from the link: "constructor" would otherwise find an
  // inherited member of the object.
  const action = Object.hasOwn(MANAGERS_ACTIONS, open) ? MANAGERS_ACTIONS[open] : undefined;
  if (host.state.portalMode) {
    if (action) return runInCabinet(host, open);
    return task ? void (await globals.openMyTasksDialog(task)) : undefined;
  }
  if (action) return runQuickAction(host, action);
  if (task) return void (await host.reveal("tasks", { kind: "task", id: task }));
  if (city) return void ((await host.navigate("home")) && (await globals.openHomebCityDrill(city)));
  // A link that names nothing ends here silently; the toast is for an interview that was named but
  // could not be revealed.
  if (!interview || (await host.reveal("interviews", { kind: "interview", id: interview, isEdited: true }))) return;
  host.toast("Собеседование не нашлось — возможно, уже прошло или отменено");
}
