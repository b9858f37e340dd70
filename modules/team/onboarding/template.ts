// The editor of the network's steps, under the checklist.

import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { OnboardingTemplateStep } from "../../../contracts/onboarding";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { patch } from "../../../lib/dom/patch";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { rowName } from "../../../lib/dom/row-name";
import { asRecords, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand, type Write } from "../../../lib/screen/command";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { saveField, seenTexts, typeAgain } from "../../../lib/screen/mine-or-theirs";
import { type Outcome, report } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";

const PATH = "/api/onboarding/template";

/**
 * The row carries its own state for the handlers below: `data-tpl-id` names the step for `idOf`,
 * and the `is-archived` class is what the toggle reads to decide which way to switch.
 */
function rowHtml({ id, step, active }: OnboardingTemplateStep): Html {
  const look = active ? { label: "Архивировать", icon: "eye" } : { label: "Вернуть", icon: "eye-off" };
  return html`<div class="${classes("onb-template-row", !active && "is-archived")}" data-key="${id}" data-tpl-id="${id}"${rowName(step)}>
    <input class="input" value="${step}" maxlength="200" autocomplete="off" aria-label="Шаг" data-tpl-name>
    ${iconButtonHtml({ ...look, kind: "quiet", marks: { "data-tpl-action": "toggle", "data-requires-write": true } })}
    ${iconButtonHtml({ label: "Удалить", icon: "trash-2", kind: "quiet", marks: { "data-tpl-action": "delete", "data-requires-write": true } })}
  </div>`;
}

const hintHtml = (text: string) => html`<p class="note">${text}</p>`;

/** `changed` is awaited after each write: the template's steps are everybody's checklist. */
export function createTemplateEditor(host: Host, changed: () => Promise<unknown>) {
  const { onbAdmin, onbAdminToggle, onbAdminPanel, onbTplList, onbTplAddForm, onbTplAddInput } = findElements({
    onbAdmin: "element",
    onbAdminToggle: "button",
    onbAdminPanel: "element",
    onbTplList: "element",
    onbTplAddForm: "form",
    onbTplAddInput: "input",
  });
  const command = createCommand(host, { failure: "Ошибка", keyField: false });
  // Adding has a command of its own, apart from the one that edits and deletes.
  const creation = createCommand(host, { failure: "Ошибка", isOneRecord: true });
  const template = createRead(host, {
    // The editor draws archived steps too, since this is where they are brought back.
    url: () => `${PATH}?all=1`,
    // A step counts as active unless the reply says `false` outright, so a missing flag does not
    // archive it.
    parse: (reply) =>
      asRecords(reply.steps).map(({ id, step, active }) => ({
        id: asText(id),
        step: asText(step),
        active: active !== false,
      })),
    // Before the first answer `steps` is undefined and nothing is drawn. The hint is kept for a
    // list that was read and is really empty.
    paint: (steps) =>
      patch(onbTplList, steps?.length === 0 ? hintHtml("Шагов пока нет.") : html`${steps?.map(rowHtml)}`),
    failure: "Ошибка",
    // A failed read replaces the rows with its message, so there is nothing left to press on stale
    // data.
    onStatus: ({ failure }) => failure && patch(onbTplList, hintHtml(failure.message)),
  });

  // Every write ends here. An ignored or unanswered one stops before the reads, so the rows stay
  // as drawn and the same press can be repeated. Any other outcome, a refusal included, rereads
  // the template and then lets the checklist follow.
  async function settle(outcome: Outcome, accepted?: () => void): Promise<void> {
    if (report(host, outcome)) accepted?.();
    if (outcome.kind === "ignored" || outcome.kind === "unanswered") return;
    // Also after a refusal: an earlier press may have got through unheard, and its step still stand here.
    await template.reload();
    await changed();
  }

  const send = async (write: Write) => settle(await command.send(write));

  // Empty for a control outside a row.
  const idOf = (control: Element) => control.closest<HTMLElement>("[data-tpl-id]")?.dataset.tplId ?? "";
  const pathOf = (control: Element) => `${PATH}/${encodeURIComponent(idOf(control))}`;

  async function actOnStep(action: string, button: HTMLElement): Promise<void> {
    const path = pathOf(button);
    // The new state is the opposite of the drawn one: an archived row sends `active: true`, any
    // other sends `active: false`.
    if (action === "toggle")
      return send({ method: "PATCH", path, body: { active: button.closest(".is-archived") !== null } });
    // The name comes from the last read, not from the input, which may hold unsaved typing. It is
    // both what the question shows and what `before` sends, so the server can compare it with the
    // step it has.
    const step = template.data?.find(({ id }) => id === idOf(button))?.step ?? "";
    const question = `Удалить шаг «${step}» из шаблона? Прогресс по нему у всех сотрудников будет удалён.`;
    // A colleague may have made another step of it while the question stood.
    if (await host.confirm(question)) await send({ method: "DELETE", path, body: { before: { step } } });
  }

  // Each opening reads the template anew; closing only hides the panel. `aria-expanded` doubles as
  // the stored state that the toggle button looks at.
  function show(isShown: boolean): void {
    onbAdminPanel.hidden = !isShown;
    onbAdminToggle.ariaExpanded = String(isShown);
    if (isShown) void template.reload();
  }

  async function add(event: Event): Promise<void> {
    // Otherwise the browser would submit the form itself and leave the page.
    event.preventDefault();
    // " Выдать бейдж " is sent as "Выдать бейдж", and a field of spaces sends nothing.
    const step = onbTplAddInput.value.trim();
    if (!step) return;
    // A lost one that shows by now is no longer in doubt: deleted, it can be added anew.
    const about = template.data?.map(({ id }) => id).join();
    const outcome = await creation.send({ path: PATH, body: { step }, about });
    // The form is cleared only on success and only if it still holds the text that was sent.
    // Somebody who has begun the next step while waiting keeps it.
    await settle(outcome, () => onbTplAddInput.value.trim() === step && onbTplAddForm.reset());
  }

  const seen = seenTexts(onbTplList, host.signal);
  onbTplAddForm.addEventListener("submit", add, { signal: host.signal });
  bindActions(host, onbAdmin, {
    click: { "onb-template": () => show(onbAdminToggle.ariaExpanded !== "true"), "tpl-action": actOnStep },
    change: {
      // Renames a step when its field is left. An empty name is never sent: the drawn one is put
      // back. A save that was answered or lost goes to `settle`; with no outcome, or an ignored
      // one, the list is reread and the field shows its drawn value.
      async "tpl-name"(_value, field) {
        const texts = { mine: field.value.trim(), seen: seen(field) };
        if (!texts.mine) return showDrawnValue(field);
        // Taken before the first wait, while the field is sure to stand in its row; a redraw
        // during the save could detach it.
        const path = pathOf(field);
        const outcome = await saveField(host, "step", texts, (body) => command.send({ method: "PATCH", path, body }));
        if (outcome && outcome.kind !== "ignored") return settle(outcome);
        await template.reload();
        showDrawnValue(field);
        // An ignored save has not stored the text, so it is typed in again over the fresh value.
        // Where there was no outcome at all, the drawn name stays.
        if (outcome) await typeAgain(field, texts.mine);
      },
    },
  });
  return { hide: () => show(false) };
}
