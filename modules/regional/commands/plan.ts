// Saving a city's plan from its form.
import { closest } from "../../../lib/dom/dom";
import { globals } from "../../../lib/globals";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { report } from "../../../lib/screen/outcome";
import type { Region } from "../context";
import { readAmount } from "./amount";
import { openedDay } from "./day";
import type { RegionWrite } from "./write";

export function bindPlanSaves(region: Region, write: RegionWrite): void {
  const { host, root, drafts } = region;

  async function save({ dataset }: HTMLFormElement): Promise<void> {
    const { city = "", draft: key = "" } = dataset;
    const form = drafts.read(key);
    if (!form) return;
    const plan = readAmount(form.values.plan ?? "", "План дня");
    const day = await openedDay(region, city);
    const body = { day_id: day.id, plan, expectedRevision: form.revision === "" ? day.revision : form.revision };
    const outcome = await write({ path: "/api/work-day/plan", body, about: city });
    if (outcome.kind === "conflict") drafts.overrule(key);
    if (outcome.kind === "accepted") drafts.saved(key, form.values);
    report(host, outcome, "План дня сохранён");
    region.repaint();
  }

  /** Where the day plan's own commands keep the amount, its editor opens instead. */
  async function openEditor(city: string): Promise<void> {
    const { date, uid: viewUid } = region.selected();
    const cityTitle = region.month()?.regional.cities.find(({ code }) => code === city)?.title ?? city;
    await globals.openDayPlan({ city, cityTitle, date, surface: "regional", viewUid, focus: "city-plan" });
    await region.readAgain();
  }

  bindActions(host, root, { click: { "reg-open-plan": openEditor } });
  root.addEventListener(
    "submit",
    async (event) => {
      const form = closest<HTMLFormElement>(event, "form[data-reg-day-plan]");
      if (!form) return;
      event.preventDefault();
      if (form.ariaBusy === "true") return;
      form.ariaBusy = "true";
      try {
        await save(form);
      } catch (error) {
        host.toast(errorMessage(error, "Не сохранено"), "error");
      }
      form.ariaBusy = null;
    },
    { signal: host.signal },
  );
}
