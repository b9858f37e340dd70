// A person's checklist: its reply and its rows.

import type { Html } from "../../../contracts/html";
import type { OnboardingChecklist, OnboardingStep } from "../../../contracts/onboarding";
import type { Reply } from "../../../contracts/reply";
import { html, typed } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { asNumber, asRecords, asText } from "../../../lib/parse";
import { chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";

export function parseChecklist(reply: Reply): OnboardingChecklist {
  // A step counts as active unless the reply says false outright, so a reply without the field
  // does not archive it.
  const steps = asRecords(reply.steps).map((row) => ({
    step_id: asText(row.step_id),
    step: asText(row.step),
    done: Boolean(row.done),
    done_at: asText(row.done_at),
    note: asText(row.note),
    active: row.active !== false,
  }));
  // Both counts are the server's own and are not worked out from the steps.
  return { steps, done: asNumber(reply.done), total: asNumber(reply.total) };
}

/**
 * Makes the copy that is shown before the server has answered; the checklist passed in is left
 * unchanged.
 */
export function withStep(shown: OnboardingChecklist, id: string, done: boolean): OnboardingChecklist {
  // The date is emptied because only the server knows when the tick was recorded.
  const steps = shown.steps.map((step) => (step.step_id === id ? { ...step, done, done_at: "" } : step));
  // Archived steps stay in the list but do not count: with three ticked and one of those archived,
  // done is 2. The total is kept.
  return { ...shown, steps, done: steps.filter((step) => step.done && step.active).length };
}

function formatOnbDate(doneAt: string | null): string {
  // Cuts the day and month out of the text without making a Date, so no time zone can move the
  // day: 2026-07-05 gives 05.07. Null or empty text gives an empty string.
  const [, month, day] = /^\d{4}-(\d\d)-(\d\d)/.exec(doneAt ?? "") ?? [];
  return month ? `${day}.${month}` : "";
}

function onboardingStepRow({ step_id: id, step, done, done_at, note, active }: OnboardingStep): Html {
  // More than a label: toggleStep reads aria-checked back from the button to learn what the press
  // should set.
  const marks = { role: "checkbox", "aria-checked": String(done), "data-onb-toggle": id };
  return html`<div class="${classes("onb-step", done && "is-done", !active && "is-archived")}" data-key="${id}" data-step-id="${id}"${rowName(step)}>
    ${iconButtonHtml({ label: done ? "Снять отметку" : "Отметить выполненным", icon: "check", isSmall: true, marks })}
    <span>${typed(step)} ${!active && chipHtml("архив")}</span>
    <span class="note">${formatOnbDate(done_at)}</span>
    <input class="input" value="${note}" maxlength="500" autocomplete="off" placeholder="Заметка…" aria-label="Заметка" data-onb-note="${id}">
  </div>`;
}

export function checklistHtml({ steps }: OnboardingChecklist): Html {
  if (!steps.length) return emptyHtml({ icon: "list-checks", title: "Шагов нет", text: "Добавь шаги в шаблон ниже." });
  return html`${steps.map(onboardingStepRow)}`;
}
