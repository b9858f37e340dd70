// Saving a city's plan from its form.
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { report } from "../../../lib/screen/outcome";
import { withSum } from "../../../lib/text";
import type { Region } from "../context";
import { money } from "../format";
import { readAmount } from "./amount";
import { openedDay } from "./day";
import { onSubmit } from "./form";
import type { RegionWrite } from "./write";

export function bindPlanSaves(region: Region, write: RegionWrite): void {
  const { host, root, drafts } = region;

  async function save({ dataset }: HTMLFormElement): Promise<void> {
    const { city = "", date = "", draft: key = "" } = dataset;
    const form = drafts.read(key);
    if (!form) return;
    const plan = readAmount(form.values.plan ?? "", "План дня");
    const day = await openedDay(region, city, date);
    const body = { day_id: day.id, plan, expectedRevision: form.revision === "" ? day.revision : form.revision };
    drafts.sending(key, form, { plan: String(plan) });
    const outcome = await write({ path: "/api/work-day/plan", body, about: key });
    drafts.settle(key, outcome.kind);
    const { title = city, currencyCode } = region.month()?.regional.cities.find(({ code }) => code === city) ?? {};
    report(host, outcome, withSum("План дня сохранён", title, money(plan, currencyCode)));
    region.repaint();
  }

  /** Where the day plan's own commands keep the amount, its editor opens instead. */
  async function openEditor(city: string, { dataset }: HTMLElement): Promise<void> {
    const { date = "" } = dataset;
    const { uid: viewUid } = region.selected();
    const cityTitle = region.month()?.regional.cities.find(({ code }) => code === city)?.title ?? city;
    await globals.openDayPlan({ city, cityTitle, date, surface: "regional", viewUid, focus: "city-plan" });
    await region.readAgain();
  }

  bindActions(host, root, { click: { "reg-open-plan": openEditor } });
  onSubmit(region, "form[data-reg-day-plan]", save);
}
