// After how many days in a status a lead counts as stuck. The server says which are; here the rules are edited.
import type { HiringRule } from "../../../contracts/hiring-funnel";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { patch } from "../../../lib/dom/patch";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { HIRING_RULE_STAGES } from "../../../lib/domain/hiring-fields";
import { isHiringOnly } from "../../../lib/domain/hiring-only";
import { LEAD_STATUS_MAP } from "../../../lib/domain/staff-tables";
import { withQuery } from "../../../lib/net/api";
import { asNumber, asRecord, asRecords, asText, mapValues } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { saveRow } from "../../../lib/screen/mine-or-theirs";
import { report } from "../../../lib/screen/outcome";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import { canWriteIn } from "../rights";
import { leadTone } from "./tones";

/**
 * Stands in wherever a rule has no days, or zero. The drawn field, the typed value and the
 * remembered value fall back to it alike, so an untouched row compares equal in `save`.
 */
const USUAL_DAYS = 3;

/**
 * Serves both the read and the reply to a save, so both must carry the whole list under `rules`.
 * Only a literal `true` counts as enabled.
 */
function parseRules(reply: Reply): HiringRule[] {
  return asRecords(reply.rules).map(({ stage, days, enabled }) => ({
    stage: asText(stage),
    days: asNumber(days),
    enabled: enabled === true,
  }));
}

/**
 * The key joins city and stage, so rows of two cities do not share one. The checkbox has to stay
 * the first input and the number the second, because `save` picks them by position. A stage
 * without a rule is drawn unticked with 3 days.
 */
function ruleHtml(key: string, stage: string, rule: HiringRule | undefined, disabled: boolean) {
  return html`<div class="hiring-rule" data-key="${key}" data-rule-stage="${stage}">
    <label class="hiring-rule-stage"><input class="check" type="checkbox"${marksHtml({ checked: rule?.enabled, disabled })}>
      <span class="chip tone-${leadTone(stage)}">${LEAD_STATUS_MAP[stage]?.label}</span></label>
    <span>застрял &gt;</span>
    <input class="input" type="number" min="1" max="90" aria-label="дней" value="${rule?.days || USUAL_DAYS}"${marksHtml({ disabled })}>
    <span>дн</span>
    ${buttonHtml({ label: "Сохранить", isSmall: true, marks: { "data-rule-save": stage, "data-requires-write": true, disabled } })}
  </div>`;
}

const ruleText = ({ days, enabled }: Omit<HiringRule, "stage">) => `${days} дн · ${enabled ? "включено" : "выключено"}`;

export function createRules(host: Host, saved: () => unknown) {
  const { hiringRules } = findElements({ hiringRules: "element" });
  const command = createCommand(host, { failure: "Ошибка" });

  function renderHiringRules(rules: HiringRule[] | undefined): void {
    const city = host.city.code();
    const disabled = isHiringOnly(host.state.profile) || !canWriteIn(host, city);
    // The last rule wins when a stage occurs twice. `save` looks it up in the same way, so it
    // compares with what was drawn here.
    const rowOf = (stage: string) =>
      ruleHtml(
        `${city} ${stage}`,
        stage,
        rules?.findLast((rule) => rule.stage === stage),
        disabled,
      );
    // Rows come from the fixed list of stages and not from the reply, so a stage that the reply
    // leaves out still gets its row.
    patch(hiringRules, html`${rules && HIRING_RULE_STAGES.map(rowOf)}`);
  }

  const read = createRead(host, {
    url: () => withQuery("/api/hiring/rules", { city: host.city.code() }),
    parse: parseRules,
    paint: renderHiringRules,
    // A failure takes the place of the rows even when older data is there. With data and no
    // failure nothing is touched here, since the rows are then the work of `renderHiringRules`.
    onStatus({ failure, loading, hasData }) {
      if (failure) patch(hiringRules, html`<p class="note">${failure.message}</p>`);
      else if (!hasData) patch(hiringRules, html`${loading && skeletonHtml(HIRING_RULE_STAGES.length)}`);
    },
    failure: "Ошибка",
  });

  async function save(stage: string, button: HTMLElement): Promise<unknown> {
    const fields = [...(button.closest(".hiring-rule")?.querySelectorAll("input") ?? [])];
    const [tick, typedDays] = fields;
    // Taken before the first wait, because the open city can change while the save is on its way.
    const city = host.city.code();
    const drawn = read.data?.findLast((rule) => rule.stage === stage);
    // A typed "7" gives 7, while an empty field or "0" gives 3.
    const mine = { days: Number.parseInt(typedDays?.value ?? "", 10) || USUAL_DAYS, enabled: tick?.checked === true };
    const seen = { days: drawn?.days || USUAL_DAYS, enabled: drawn?.enabled === true };
    // `saveRow` gets the typed rule and the drawn one, and the callback sends whichever rule it is
    // handed.
    const outcome = await saveRow(host, { mine, seen }, ruleText, (rule) =>
      command.send({ path: "/api/hiring/rules", body: { city, stage, ...rule }, about: stage }),
    );
    // Then the row follows the server.
    if (!outcome) fields.forEach(showDrawnValue);
    if (!outcome) return read.reload();
    report(host, outcome, "Правило сохранено");
    // A reply for the city left behind must not replace the rules of the one now open. An outcome
    // that was not accepted is reported, but neither amends the list nor calls `saved`.
    if (outcome.kind !== "accepted" || city !== host.city.code()) return;
    read.amend(() => parseRules(outcome.reply));
    await saved();
  }

  bindActions(host, hiringRules, { click: { "rule-save": save } });
  return read;
}

/** The marks are an extra: a read that fails shows nothing. */
export function createStuckLeads(host: Host, repaint: () => void) {
  const daysOf = (entry: unknown) => ({ days: asNumber(asRecord(entry).days) });
  return createRead(host, {
    // With no city open there is no address to read.
    url: () => (host.city.code() ? withQuery("/api/hiring/stuck", { city: host.city.code() }) : undefined),
    parse: ({ stuck }) => mapValues(stuck, daysOf),
    paint: repaint,
    failure: "Ошибка",
  });
}
