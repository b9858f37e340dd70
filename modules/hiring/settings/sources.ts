/*
 * Shows the sources of candidates for the current city and lets a person with the right to edit
 * rename them, switch them on or off and add new ones. Rows are drawn from the catalogue that is
 * held, and both saving and adding end in the same step, which marks the catalogues stale, tells
 * the rest of hiring and reads again. Two maps live beside the catalogue: one remembers the values
 * a person started from, the other the codes of additions whose answer was lost. A change of city
 * reloads the section only while the settings are open.
 */
import type { HiringSource } from "../../../contracts/hiring";
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { patch, patchList } from "../../../lib/dom/patch";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { rowName } from "../../../lib/dom/row-name";
import { newClientKey } from "../../../lib/net/client-key";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { createForm } from "../../../lib/screen/form";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { saveRow } from "../../../lib/screen/mine-or-theirs";
import { report } from "../../../lib/screen/outcome";
import { serviceBrandHtml } from "../../../lib/screen/service-brand";
import { publishHiringChange } from "../reads/changes";
import { type CityCatalog, createCatalog } from "../sources/catalog";

/**
 * Keyed by the code in lower case, and used only when the code has no service brand of its own. A
 * code that is not listed gets the radio-tower icon.
 */
const SOURCE_ICONS: Readonly<Record<string, { icon: string }>> = {
  site: { icon: "globe-2" },
  aggressive: { icon: "megaphone" },
  referral: { icon: "users-round" },
  social: { icon: "share-2" },
  outdoor: { icon: "signpost" },
  other: { icon: "shapes" },
  unspecified: { icon: "circle-help" },
};

/**
 * The two things a person can change in a row. The same shape describes what they started from and
 * what they now want.
 */
type Values = Pick<HiringSource, "label" | "enabled">;

/**
 * One line for comparing two versions of a row, such as "Афиша · Включён".
 */
const sourceText = ({ label, enabled }: Values) => `${label} · ${enabled ? "Включён" : "Выключен"}`;

function rowHtml(source: HiringSource, { canEdit, city }: CityCatalog): Html {
  const { id, code, label, builtin, enabled } = source;
  // All three must hold: the right to edit in this city, the source's own flag, and not being
  // built in. A built-in source is therefore locked even when its flag says editable.
  const isEditable = canEdit && source.editable && !builtin;
  const brand = serviceBrandHtml(code);
  // A global source that cannot be edited explains why; otherwise the note shows the code. The
  // built-in wording below takes precedence over both.
  const shared = source.scope === "global" && !isEditable ? "Общий источник · только просмотр" : code;
  return html`<div class="${classes("hire-source-row", !enabled && "is-disabled")}" data-city="${city}"
    data-hire-source-row="${code}" data-hire-source-id="${id}" data-hire-source-editable="${Number(isEditable)}"${rowName(label)}>
    <span class="${classes("hire-source-icon", Boolean(brand.markup) && "is-brand")}" data-source-code="${code.toLowerCase()}">${
      brand.markup ? brand : icon(SOURCE_ICONS[code.toLowerCase()]?.icon ?? "radio-tower")
    }</span>
    <div class="field">
      <input class="input" name="label" value="${label}" maxlength="80" autocomplete="off"
        aria-label="${`Название источника ${label}`}"${marksHtml({ disabled: !isEditable })}>
      <span class="note">${builtin ? "Системный источник · защищён" : shared}</span>
    </div>
    <label class="choice hire-source-enabled" title="${enabled ? "Источник включён" : "Источник выключен"}">
      <input class="switch" type="checkbox"${marksHtml({ checked: enabled, disabled: !isEditable })}>
      <span class="when-on">Включён</span><span class="when-off">Выключен</span>
    </label>
    ${isEditable && buttonHtml({ label: "Сохранить", icon: "save", marks: { "data-hire-source-save": id, "data-requires-write": true } })}
  </div>`;
}

/**
 * Loading comes before an error from the previous read, so pressing retry replaces the message at
 * once. With sources present and no error the markup is empty, and the renderer hides the line on
 * that sign.
 */
function stateHtml(isLoading: boolean, catalog: CityCatalog | undefined): Html {
  if (isLoading || !catalog) return html`${icon("loader-circle")}<span>Загружаем каталог…</span>`;
  if (!catalog.error)
    return html`${catalog.sources.length === 0 && [icon("circle-help"), html`<span>Источников пока нет</span>`]}`;
  const retry = buttonHtml({ label: "Повторить", isSmall: true, marks: { "data-hire-sources-refresh": true } });
  return html`${icon("cloud-off")}<span>${catalog.error}</span>${retry}`;
}

export function createSourcesSection(host: Host) {
  const elements = findElements({
    hiringSourcesTabBtn: "button",
    hiringSourcesSettings: "element",
    hiringSourcesState: "element",
    hiringSourcesList: "element",
    hiringSourceCreate: "form",
  });
  const catalog = createCatalog(host);
  /** By id, the sources as they stood when the person began to change them: a colleague may have, too, since. */
  const begun = new Map<string, Values>();
  const add = createCommand(host, { failure: "Не удалось добавить" });
  const save = createCommand(host, { failure: "Не удалось сохранить" });
  // A count, not a flag, because loads can overlap: with two running, the first to finish leaves 1
  // and the loading line stays until the second is done.
  let loads = 0;
  /** By city and name, the codes of new sources whose answer was lost, so that the repeat does not make a second. */
  const unanswered = new Map<string, string>();

  function renderHiringSourcesSettings(): void {
    const held = catalog.held();
    // While another city's catalogue is on its way, the open tab must not vanish.
    if (held && !held.error) elements.hiringSourcesTabBtn.hidden = !held.canEdit;
    // The form for adding stays hidden until a catalogue is held that grants the right to edit.
    elements.hiringSourceCreate.hidden = !held?.canEdit;
    const state = stateHtml(loads > 0, held);
    patch(elements.hiringSourcesState, state);
    elements.hiringSourcesState.hidden = state.markup === "";
    // The city is part of the key because a source may have the same id in several cities; without
    // it a row with half-typed text could be carried over to another city.
    patchList(
      elements.hiringSourcesList,
      held?.sources.map((source) => ({ key: `${held.city} ${source.id}`, content: rowHtml(source, held) })) ?? [],
    );
  }

  // Drawn once before the wait to show the loading line and once after it. The count needs no
  // finally, as the catalogue's load does not reject but reports failures in its fields.
  async function load({ force = false } = {}): Promise<void> {
    loads += 1;
    renderHiringSourcesSettings();
    await catalog.load({ force });
    loads -= 1;
    renderHiringSourcesSettings();
  }

  // The order matters: the held catalogues are marked stale first, so that listeners who load on
  // hearing the change do not get the old one. The forced load that follows reads the current
  // city, which may by now differ from the one that was changed; that one is read again when next
  // loaded.
  function changed(city: string): Promise<void> {
    catalog.outdate();
    publishHiringChange(host, { source: "settings", city, resources: ["leads", "interviews"], action: "sources" });
    return load({ force: true });
  }

  // The first keystroke in a row records the catalogue's values, and later ones leave the record
  // alone. If the row began as "Афиша" and a reload brings "Плакат" while the person is typing,
  // the record still says "Афиша", and saving can tell that a colleague changed it.
  function noteBeginning({ target }: Event): void {
    const row = target instanceof Element && target.closest<HTMLElement>("[data-hire-source-row]");
    const source = row && catalog.held()?.sources.find(({ id }) => id === row.dataset.hireSourceId);
    if (source && !begun.has(source.id)) begun.set(source.id, { label: source.label, enabled: source.enabled });
  }

  async function saveCustomSource(id: string, control: HTMLElement): Promise<void> {
    const row = control.closest<HTMLElement>("[data-hire-source-row]");
    const label = row?.querySelector<HTMLInputElement>("[name=label]")?.value.trim();
    if (!row || !label) return host.toast("Название источника не может быть пустым", "error");
    // The city is taken from the row, not from the host, so that the save goes to the city the row
    // was drawn for even after a switch.
    const { city = "" } = row.dataset;
    // The checkbox is the only input in the row that can be checked, so finding a checked one
    // means the source is on.
    const mine = { label, enabled: row.querySelector(":checked") !== null };
    const path = `/api/hiring/sources/${encodeURIComponent(id)}`;
    // Three versions are in play: what the person wants, what they started from, and whatever the
    // server holds now. With no record of a beginning, the wanted values serve for both.
    const outcome = await saveRow(host, { mine, seen: begun.get(id) ?? mine }, sourceText, (values) =>
      save.send({ path, method: "PATCH", body: { city, scope: "city", title: label, ...values }, control }),
    );
    // The beginning is forgotten once the save is accepted or ends without an outcome. After a
    // failure it is kept, so a second try is compared with the same starting point.
    if (!outcome || outcome.kind === "accepted") begun.delete(id);
    // Then the fields follow the catalogue.
    if (!outcome) for (const field of row.querySelectorAll("input")) showDrawnValue(field);
    // The list is read again before the message is shown, so the message meets the new state. A
    // failure skips the reload, and the person's text stays in the row.
    if (!outcome || outcome.kind === "accepted") await changed(city);
    if (outcome) report(host, outcome, "Источник обновлён");
  }

  const form = createForm(host, elements.hiringSourceCreate, {
    read: (fields) => ({
      city: host.city.code(),
      label: fields.text("label", "Название источника не может быть пустым"),
    }),
    async send({ city, label }) {
      const source = `${city} ${label}`;
      // A repeat for the same city and name takes the code of the lost attempt, so the server can
      // recognise it. Otherwise a new one is made from a client key without its dashes, at most 7
      // + 24 = 31 characters long.
      const code = unanswered.get(source) ?? `custom-${newClientKey().replaceAll("-", "").slice(0, 24)}`;
      const body = { city, scope: "city", code, title: label, label };
      const outcome = await add.send({ path: "/api/hiring/sources", body });
      // Only a lost answer leaves doubt whether the source was created. Any definite answer, a
      // refusal included, drops the code, and the next try gets a new one.
      if (outcome.kind === "unanswered") unanswered.set(source, code);
      else unanswered.delete(source);
      return outcome;
    },
    success: false,
    async done(outcome, { values }) {
      // A form that still counts as changed is not reset, which keeps what stands in its fields.
      if (!form.isDirty()) elements.hiringSourceCreate.reset();
      await changed(values.city);
      report(host, outcome, "Источник добавлен");
    },
  });

  // The listener sits on the list and not on the inputs, because the rows are redrawn while the
  // list element stays.
  elements.hiringSourcesList.addEventListener("input", noteBeginning, { signal: host.signal });
  bindActions(host, elements.hiringSourcesSettings, {
    click: { "hire-sources-refresh": () => load({ force: true }), "hire-source-save": saveCustomSource },
  });
  // This load is not forced, so returning to a city whose catalogue is still fresh sends no
  // request.
  addEventListener("tarkel:city-changed", () => host.state.route === "settings" && load(), { signal: host.signal });
  return { load };
}
