// Advertising for hiring says which source and campaign it paid for.
import type { ExpenseKind } from "../../../contracts/expenses";
import type { Host } from "../../../contracts/host";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { readJson } from "../../../lib/net/api";
import { asRecords, asText } from "../../../lib/parse";
import { fieldOf } from "../../../lib/screen/form-fields";
import { isHiringExpenseCategory } from "./hiring-category";

interface Source {
  code: string;
  title: string;
}

/**
 * A row is dropped only when enabled is exactly false, so one without that flag stays. A row with
 * neither title nor label shows its code.
 */
function parseSources(rows: unknown): Source[] {
  return asRecords(rows)
    .filter(({ enabled }) => enabled !== false)
    .map((row) => {
      const code = asText(row.code ?? row.sourceCode);
      return { code, title: asText(row.title) || asText(row.label) || code };
    });
}

export function createHiringFields(host: Host, form: HTMLFormElement, container: HTMLFieldSetElement) {
  const select = fieldOf(form, "hiringSourceCode");
  // Only a successful answer is stored here, even an empty list. After a failure the city stays
  // absent, so the next sync asks again.
  const sourcesByCity = new Map<string, Source[]>();
  let shownCity = "";

  /** A source that is not on the list, or not yet, is kept: saving must not wipe it. */
  function offer(selected: string): void {
    const listed = sourcesByCity.get(shownCity) ?? [];
    // With "a" and "b" listed and "c" selected, "c" goes first under its code as the title. An
    // empty selection adds nothing.
    const isUnlisted = selected && !listed.some(({ code }) => code === selected);
    const sources = isUnlisted ? [{ code: selected, title: selected }, ...listed] : listed;
    const options = sources.map(({ code, title }) => html`<option value="${code}">${title}</option>`);
    paint(select, html`<option value="">Источник не указан</option>${options}`);
    // Set after the options are painted, because a select can take only a value that one of its
    // options has.
    select.value = selected;
  }

  async function loadHiringExpenseSources(city: string): Promise<void> {
    if (sourcesByCity.has(city)) return;
    const answer = await readJson(host.transport, "/api/hiring/sources", { city }).catch(() => undefined);
    if (!answer?.reply.ok) return;
    sourcesByCity.set(city, parseSources(answer.reply.items ?? answer.reply.sources));
    // The select is read now, not before the request, so a choice made while waiting survives. The
    // list painted is that of shownCity, even if this answer was for another city.
    offer(select.value);
  }

  return {
    // Call this before sync, which loads the sources for the city remembered here.
    fill(city: string, sourceCode: string, campaign: string): void {
      shownCity = city;
      offer(sourceCode);
      fieldOf(form, "hiringCampaign").value = campaign;
    },
    /** Shows or hides the fields by the chosen category. */
    sync(kind: ExpenseKind): void {
      const applies = kind === "ad" && isHiringExpenseCategory(fieldOf(form, "category").value);
      // A disabled fieldset also keeps its controls out of form submission and validation.
      container.hidden = container.disabled = !applies;
      if (applies) void loadHiringExpenseSources(shownCity);
    },
  };
}
