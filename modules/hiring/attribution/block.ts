/**
 * Where a candidate came from, as the three hiring dialogs ask it. It fills the form's `<div data-hire-attribution>`.
 *
 *   const attribution = createAttributionBlock(hiring, form);
 *   if (await attribution.prepare({ kind: "new", city })) await drafts.attach();
 *   attribution.value();        // of a new record; `correction()` of a saved one. Both throw a FieldProblem.
 */
import type { HiringAttribution, HiringCard } from "../../../contracts/hiring";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paint } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { joinedNotes, storedText } from "../../../lib/domain/hiring-fields";
import { bindActions } from "../../../lib/screen/actions";
import { fieldOf, fieldsOf } from "../../../lib/screen/form-fields";
import { buttonHtml } from "../../../lib/screen/look/controls";
import type { Hiring } from "../context";
import type { CityCatalog } from "../sources/catalog";
import type { AttributionCorrection, AttributionFields } from "../writes/fields";
import {
  attributionBlockHtml,
  bucketOfCode,
  comingSourcesHtml,
  listedSources,
  quickSourcesHtml,
  recruiterOptions,
  sourceOptions,
} from "./markup";

/** "inherited" is a lead that is being booked: the server takes its attribution, so it is only shown. */
type AttributionSubject = { kind: "new"; city: string } | { kind: "saved" | "inherited"; record: HiringCard };

interface Shown {
  kind: AttributionSubject["kind"];
  city: string;
  own?: HiringAttribution;
  catalog?: CityCatalog;
}

const FIRST_TOUCH = ["sourceCode", "recruiterEmployeeId"] as const;
const FIELDS = [...FIRST_TOUCH, "sourceCampaign", "sourceDetail"] as const;

export function createAttributionBlock({ host, catalog }: Pick<Hiring, "host" | "catalog">, form: HTMLFormElement) {
  const block = form.querySelector<HTMLElement>("[data-hire-attribution]");
  if (!block) throw new Error(`The form #${form.getAttribute("id")} has no attribution block`);
  paint(block, attributionBlockHtml());
  const fields = fieldsOf(form);
  const part = (name: string) => block.querySelector(`[data-hire-${name}]`);
  let shown: Shown | undefined;
  /** Told when the block can be used: at once, or after a retry. */
  let settle: ((isReady: boolean) => void) | undefined;

  const isReady = () => Boolean(shown && (shown.kind !== "new" || shown.catalog?.sources.length));
  const isEditable = () =>
    shown?.kind === "saved" ? Boolean(shown.own?.attributionEditable) : shown?.kind === "new" && isReady();
  const differs = (names: readonly (keyof AttributionFields)[]) =>
    shown?.kind === "saved" && isEditable() && names.some((name) => fields.text(name) !== shown?.own?.[name].trim());

  function typed(): AttributionFields {
    return {
      sourceCode: fields.text("sourceCode"),
      recruiterEmployeeId: fields.text("recruiterEmployeeId"),
      sourceCampaign: fields.text("sourceCampaign"),
      sourceDetail: fields.text("sourceDetail"),
    };
  }

  function stateHtml({ kind, catalog: held }: Shown, suggestsRecruiter: boolean) {
    if (kind === "inherited") return html`${icon("lock")}<span>Источник взят из лида</span>`;
    if (kind === "saved" && !isEditable()) return html`${icon("lock")}<span>Источник уже закреплён</span>`;
    if (held?.error) {
      const label = isReady() ? "Каталог не загрузился — повторить" : `${held.error} — повторить`;
      return buttonHtml({ label, icon: "refresh-cw", isSmall: true, marks: { "data-hire-attribution-retry": true } });
    }
    return suggestsRecruiter ? html`${icon("user-round-search")}<span>Рекрутёра можно указать позже</span>` : html``;
  }

  /** After the fields were set by script. */
  function sync(): void {
    if (!shown) return;
    const { sourceCode, recruiterEmployeeId } = typed();
    const listed = listedSources(shown.catalog?.sources ?? [], shown.own);
    const suggestsRecruiter =
      listed.some(({ code, requiresRecruiter }) => code === sourceCode && requiresRecruiter) ||
      bucketOfCode(sourceCode) === "aggressive" ||
      recruiterEmployeeId !== "";
    part("recruiter-wrap")?.toggleAttribute("hidden", !suggestsRecruiter);
    part("reason-wrap")?.toggleAttribute("hidden", !differs(FIRST_TOUCH));
    fieldOf(form, "attributionReason").required = differs(FIRST_TOUCH);
    const isComing = !shown.catalog && shown.kind !== "inherited";
    patch(part("source-quick"), isComing ? comingSourcesHtml() : quickSourcesHtml(listed, sourceCode, isEditable()));
    patch(part("attribution-state"), stateHtml(shown, suggestsRecruiter));
  }

  /** What is chosen stays, as far as the catalogue has it. */
  function offer({ kind, own, catalog: held }: Shown, values: Partial<AttributionFields>): void {
    const waiting = !isReady() && "Загрузка…";
    const noSource = waiting || (kind === "new" ? "Выбери источник" : "Источник неизвестен");
    const options = {
      sourceCode: [new Option(noSource, ""), ...sourceOptions(listedSources(held?.sources ?? [], own), own)],
      recruiterEmployeeId: [
        new Option(waiting || "Выбери сотрудника", ""),
        ...recruiterOptions(held?.recruiters ?? [], own),
      ],
    };
    for (const name of FIRST_TOUCH) {
      const select = fieldOf(form, name);
      select.replaceChildren(...options[name]);
      select.value = options[name].find(({ value }) => value === values[name])?.value ?? "";
    }
    for (const name of FIELDS) fieldOf(form, name).disabled = !isEditable();
    sync();
  }

  async function load(own: Shown, force: boolean): Promise<void> {
    block?.classList.add("is-loading");
    const loaded = await catalog.load({ city: own.city, force });
    if (own !== shown) return;
    block?.classList.remove("is-loading");
    own.catalog = loaded;
    offer(own, typed());
    if (isReady()) settle?.(true);
  }

  function end(): void {
    settle?.(false);
    shown = undefined;
    block?.classList.remove("is-loading");
  }

  /**
   * The record's values are in the fields when it returns. It answers true once the choices are there, be it after a
   * retry, and false when the block has been prepared anew or ended before.
   */
  function prepare(subject: AttributionSubject): Promise<boolean> {
    const isAnotherCity = shown?.kind === "new" && subject.kind === "new";
    end();
    const { kind } = subject;
    const city = subject.kind === "new" ? subject.city : subject.record.cityCode;
    const own = subject.kind === "new" ? undefined : subject.record.attribution;
    const next = { kind, city, own, catalog: kind === "new" ? undefined : catalog.held(city) };
    shown = next;
    if (!isAnotherCity) {
      fieldOf(form, "sourceCampaign").value = own?.sourceCampaign ?? "";
      fieldOf(form, "sourceDetail").value = own?.sourceDetail ?? "";
    }
    fieldOf(form, "attributionReason").value = "";
    fieldOf(form, "sourceCode").required = kind === "new";
    offer(next, own ?? {});
    if (kind === "inherited") return Promise.resolve(true);
    void load(next, kind === "new");
    return new Promise((resolve) => {
      settle = resolve;
    });
  }

  /** The server would cut off what does not fit the one text that carries both notes. */
  function demandNotesFit(): void {
    const notes = joinedNotes(typed());
    if (storedText("lead", "campaignDetail", notes) !== notes)
      fields.refuse("Кампания и деталь вместе — не длиннее 300 знаков", "sourceDetail");
  }

  function value(): AttributionFields {
    if (!fields.text("sourceCode")) fields.refuse("Выбери источник кандидата", "sourceCode");
    demandNotesFit();
    return typed();
  }

  /** Nothing while a saved record's attribution is as it was. */
  function correction(): AttributionCorrection | undefined {
    if (!differs(FIELDS)) return undefined;
    demandNotesFit();
    if (!differs(FIRST_TOUCH)) return { ...typed(), reason: "" };
    return { ...typed(), reason: fields.text("attributionReason", "Укажи причину исправления атрибуции") };
  }

  /** The correction is on the server: submitting again does not send it a second time. */
  function rebase({ attribution }: HiringCard): void {
    if (shown) shown.own = attribution;
    sync();
  }

  function choose(code: string): void {
    fieldOf(form, "sourceCode").value = code;
    fieldOf(form, "sourceCode").dispatchEvent(new Event("input", { bubbles: true }));
  }

  bindActions(host, block, {
    click: { "hire-source-quick-code": choose, "hire-attribution-retry": () => shown && load(shown, true) },
  });
  for (const type of ["input", "change"]) block.addEventListener(type, sync, { signal: host.signal });

  return { prepare, sync, value, correction, rebase, end };
}
