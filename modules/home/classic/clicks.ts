// Where the classic Home's cards lead.
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { enterCity } from "../../../lib/screen/enter-city";
import type { Home } from "../context";

export function bindClassicClicks(home: Home, root: HTMLElement): void {
  const { host } = home;

  async function addShift(): Promise<void> {
    // The day is opened first, and the new shift is revealed on it only when that succeeds;
    // otherwise the user stays where they were.
    if (await globals.openBusinessDate(home.date())) await host.reveal("today", { kind: "new-shift" });
  }

  // The keys are the data-myday-act values of the buttons in my-day-cards.ts. An act without a key
  // here does nothing.
  const quickActions: Record<string, () => unknown> = {
    exit: addShift,
    expense: () => globals.openExpenseDialog("expense"),
    ad: () => globals.openExpenseDialog("ad"),
    interview: () => globals.openInterviewDialog(),
    lead: () => globals.openLeadDialog?.(),
  };

  function openEmployee(id: string, { dataset: { mydayCity: city = "" } }: HTMLElement): unknown {
    // A row without an employee id, or a user without analytics, leads to the city's team instead.
    if (!id || !globals.canSeeAnalytics()) return enterCity(host, city, "team");
    return globals.openEmployeeAnalytics({ id }, city ? { city } : undefined);
  }

  // Handlers receive the attribute's value, then the element. The row's date is passed on for the
  // "today" route alone.
  bindActions(host, root, {
    click: {
      "myday-act": (action) => quickActions[action]?.(),
      "myday-emp": openEmployee,
      "hr-emp": openEmployee,
      "myday-city-go": (city) => home.openHomeCityWorkday(city),
      "myday-go": (route, { dataset }) =>
        enterCity(host, dataset.mydayCity ?? "", route, route === "today" ? dataset.mydayDate : undefined),
      "route-to": (route) => host.navigate(route),
      "city-go": (city) => home.openHomeCityWorkday(city),
    },
  });
}
