/*
 * Builds the source and recruiter choices of an attribution form: its fixed fields, the options of
 * its two selects and the quick pills above them. Nothing here reads the form or keeps state; the
 * caller hands in the catalogue, the record's own attribution and whether editing is allowed.
 * `listedSources` comes first, and its result goes to both `sourceOptions` and `quickSourcesHtml`,
 * so that select and pills offer from the same list.
 */
import type { HiringAttribution, HiringRecruiter, HiringSource } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { byName } from "../../../lib/domain/people";
import { pillsHtml } from "../../../lib/screen/look/controls";
import { sourceBucket } from "../sources/badge";
import "./attribution.css";

/**
 * Only membership counts here. The pills follow the order of the catalogue, not of this array.
 */
const QUICK_BUCKETS = ["avito", "aggressive", "hh"];

/**
 * Judged by the code alone, so that a bare select value can be sorted without looking up its
 * source.
 */
export const bucketOfCode = (sourceCode: string) => sourceBucket({ sourceCode, sourceLabel: "" });

/**
 * Both selects come empty, and the recruiter and reason rows hidden; block.ts fills and reveals
 * them through these names and marks. Each note may take 300 characters on its own, so the length
 * of the two joined is checked separately there.
 */
export function attributionBlockHtml(): Html {
  return html`<div class="field">
      <span class="field-label">Источник</span>
      <div data-hire-source-quick></div>
      <select class="input" name="sourceCode" aria-label="Источник" data-hire-source-select></select>
    </div>
    <label class="field" data-hire-recruiter-wrap hidden>
      <span class="field-label">Рекрутёр · не обязательно</span>
      <select class="input" name="recruiterEmployeeId" data-hire-recruiter-select></select>
    </label>
    <div class="hire-attribution-state note" role="status" data-hire-attribution-state></div>
    <div class="hire-field-pair">
      <label class="field"><span class="field-label">Кампания</span>
        <input class="input" name="sourceCampaign" maxlength="300" autocomplete="off"></label>
      <label class="field"><span class="field-label">Деталь</span>
        <input class="input" name="sourceDetail" maxlength="300" autocomplete="off"></label>
    </div>
    <label class="field" data-hire-reason-wrap hidden>
      <span class="field-label">Причина исправления</span>
      <input class="input" name="attributionReason" maxlength="1000" autocomplete="off">
    </label>`;
}

/** A switched-off source is offered only to the record that already has it. */
export function listedSources(sources: readonly HiringSource[], own?: HiringAttribution): HiringSource[] {
  // With A on and B off, a record from B gets both, while a new candidate, who has no `own`, gets
  // A only.
  return sources.filter(({ code, enabled }) => enabled || code === own?.sourceCode);
}

export function sourceOptions(listed: readonly HiringSource[], own?: HiringAttribution): HTMLOptionElement[] {
  const options = listed.map(({ code, label, enabled }) => new Option(enabled ? label : `${label} · выключен`, code));
  // A code that has vanished from the catalogue altogether still needs an option, or the select
  // would fall back to its blank one and lose the saved source.
  if (!own?.sourceCode || listed.some(({ code }) => code === own.sourceCode)) return options;
  return [...options, new Option(`${own.sourceLabel || own.sourceCode} · архив`, own.sourceCode)];
}

/** One who has left keeps an option: without it any edit would take the candidate away from them. */
export function recruiterOptions(recruiters: readonly HiringRecruiter[], own?: HiringAttribution): HTMLOptionElement[] {
  const options = byName(recruiters, ({ name }) => name).map(
    ({ employeeId, name, isSelf }) => new Option(isSelf ? `${name} · вы` : name, employeeId),
  );
  const id = own?.recruiterEmployeeId;
  // Compared with the whole list of recruiters by id, since names may repeat or change.
  if (!id || recruiters.some(({ employeeId }) => employeeId === id)) return options;
  return [...options, new Option(`${own.recruiterName || "Сотрудник"} · архив`, id)];
}

/** Keeps the place of the quick choices, so that nothing below slides from under a hand when they come. */
export function comingSourcesHtml(): Html {
  const choices = [{ value: "", label: "Загрузка…", marks: { disabled: true } }];
  return pillsHtml({ label: "Источник", mark: "data-hire-source-quick-code", chosen: [], choices });
}

export function quickSourcesHtml(listed: readonly HiringSource[], chosen: string, isEditable: boolean): Html {
  // Filtered before it is cut to three: buckets hh, other, avito, avito, aggressive give pills for
  // hh and both avito sources. The aggressive one is then reachable through the select only.
  const choices = listed
    .filter(({ code }) => QUICK_BUCKETS.includes(bucketOfCode(code)))
    .slice(0, 3)
    .map(({ code, label }) => ({ value: code, label, marks: { disabled: !isEditable } }));
  if (!choices.length) return html``;
  return pillsHtml({ label: "Источник", mark: "data-hire-source-quick-code", chosen, choices });
}
