// The menu of the «+» button: what is added most often, from any screen.
import type { ExpenseKind } from "../../contracts/expenses";
import type { Host } from "../../contracts/host";
import { defineEntry } from "../../lib/define-entry";
import { closest, isRendered, onAttention, stepThroughMenu } from "../../lib/dom/dom";
import { findElements } from "../../lib/dom/elements";
import { mayGiveTasks } from "../../lib/domain/task-rights";
import { globals } from "../../lib/globals";
import { bindActions } from "../../lib/screen/actions";
import { syncFloatingButtons } from "../kit/floating-buttons";
import { isLinkShown, linkOf } from "../sidebar/links";
import { writeContextOf } from "./write-context";

declare global {
  interface Globals {
    toggleQuickAdd(): void | Promise<void>;
  }
}

interface Action {
  /** Whoever has no such entry in the menu may not add there either. */
  route: string;
  /**
   * An action without this check has no condition beyond its route, since only an explicit false
   * refuses it.
   */
  mayRun?(host: Host): boolean;
  run(host: Host): unknown;
}

/**
 * Asks for the right to write in some city, not in the chosen one. The lead entry therefore stays
 * visible in a city closed to the person, and addLead can then tell them to choose another.
 */
const mayWrite = (host: Host) => writeContextOf(host).isWritable;

/**
 * Compares the actor and city from before the load with those after it, and opens the dialog only
 * if neither has changed.
 */
async function addLead(host: Host): Promise<void> {
  const before = writeContextOf(host);
  if (!before.isAllowed) {
    host.toast("Выберите доступный город перед добавлением лида", "error");
    const choosers = ["sidebarCityButton", "citySwitcherButton"].map((id) => document.getElementById(id));
    // Of the two city buttons the first one that is rendered gets the click. If neither is, the
    // person sees just the message.
    return choosers.find(isRendered)?.click();
  }
  if (!(await host.load("hiring"))) return;
  const now = writeContextOf(host);
  // A lead must not land in a city that was chosen meanwhile.
  if (now.isAllowed && now.actor === before.actor && now.city === before.city) await globals.openLeadDialog?.();
}

/**
 * Unlike addLead, this needs no right to the chosen city: isWritable is enough. The actor and city
 * must still be the same once the navigation has ended.
 */
async function addCityMatch(host: Host): Promise<void> {
  const before = writeContextOf(host);
  if (!(await host.navigate("duels"))) return;
  const now = writeContextOf(host);
  if (now.isWritable && now.actor === before.actor && now.city === before.city)
    await globals.openDuelCreation("cities");
}

/**
 * The city comes from the screen that is open now. It is undefined when that screen is not
 * registered or names no city.
 */
function addExpense({ state }: Host, kind: ExpenseKind): unknown {
  return globals.openExpenseDialog(kind, { cityInView: globals.screenOf(state.route)?.cityInView?.() });
}

/**
 * The keys are the values of data-quick-create on the menu's buttons, so a new button needs an
 * entry here.
 */
const ACTIONS: Readonly<Record<string, Action>> = {
  interview: { route: "interviews", run: () => globals.openInterviewDialog() },
  lead: { route: "interviews", mayRun: mayWrite, run: addLead },
  expense: { route: "finance", run: (host) => addExpense(host, "expense") },
  ad: { route: "finance", run: (host) => addExpense(host, "ad") },
  shift: { route: "today", run: (host) => host.reveal("today", { kind: "new-shift" }) },
  duel: {
    route: "duels",
    // A navigation that did not succeed ends here, so the dialog never opens over a different
    // screen.
    run: async (host) => (await host.navigate("duels")) && globals.openDuelCreation("photographers"),
  },
  "city-duel": { route: "duels", mayRun: mayWrite, run: addCityMatch },
  task: { route: "tasks", mayRun: ({ state }) => mayGiveTasks(state), run: () => globals.openTaskDialog() },
};

export default defineEntry({
  offers: ["toggleQuickAdd"],
  mount(host) {
    const { globalQuickMenu: menu, quickAddEmpty } = findElements({
      globalQuickMenu: "element",
      quickAddEmpty: "element",
    });
    const launcher = document.getElementById("contextFab");
    const buttons = [...menu.querySelectorAll<HTMLElement>("[data-quick-create]")];

    // A missing or unknown kind is refused, then the menu entry for the route and the action's own
    // check both have to agree.
    function isAllowed(kind = ""): boolean {
      const action = ACTIONS[kind];
      return action !== undefined && isLinkShown(linkOf(action.route)) && action.mayRun?.(host) !== false;
    }

    function setOpen(isOpen: boolean): void {
      menu.hidden = !isOpen;
      launcher?.setAttribute("aria-expanded", String(isOpen));
      launcher?.classList.toggle("is-open", isOpen);
    }

    const close = () => !menu.hidden && setOpen(false);

    function toggleQuickAdd(): void {
      if (!menu.hidden) {
        setOpen(false);
        return;
      }
      // Rights are worked out at each opening, because the profile or the city may have changed
      // since the last one.
      for (const button of buttons) button.hidden = !isAllowed(button.dataset.quickCreate);
      quickAddEmpty.hidden = buttons.some((button) => !button.hidden);
      setOpen(true);
      syncFloatingButtons();
      // Focus comes after the menu is shown, as a browser does not focus an element inside a
      // hidden one.
      buttons.find((button) => !button.hidden)?.focus();
    }

    function onKey(event: KeyboardEvent): void {
      if (menu.hidden) return;
      if (event.key === "Escape") {
        setOpen(false);
        launcher?.focus();
      } else stepThroughMenu(menu, event);
    }

    // The launcher counts as inside. If the menu were closed here first, a toggle from the same
    // press would find it hidden and open it again.
    function closeFromOutside(event: Event): void {
      if (!closest(event, "#globalQuickMenu, #contextFab")) close();
    }

    const { signal } = host;
    bindActions(host, menu, {
      click: {
        "quick-create"(kind) {
          // The dialog that follows gives the focus back to where it was.
          launcher?.focus();
          setOpen(false);
          // Checked once more at the click, since the rights may have changed while the menu stood
          // open.
          if (isAllowed(kind)) return ACTIONS[kind]?.run(host);
        },
      },
    });
    onAttention(closeFromOutside, { signal });
    document.addEventListener("keydown", onKey, { signal });
    addEventListener("hashchange", close, { signal });
    return { toggleQuickAdd };
  },
});
