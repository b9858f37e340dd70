// The dialog of a recurring rule, by which the server makes the same task again and again.

import type { TaskRecurringRule, TaskRuleBody } from "../../../contracts/tasks";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { paint, paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { WEEKDAYS_SHORT } from "../../../lib/domain/calendar";
import { cityTitleOrCode } from "../../../lib/domain/city";
import { TASK_PRIORITIES } from "../../../lib/domain/task-words";
import { newClientKey } from "../../../lib/net/client-key";
import { asRecord, asRecords, parseJson } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createFormDialog, type PresentSubject } from "../../../lib/screen/form-dialog";
import { iconButtonHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import { createRead } from "../../../lib/screen/read";
import type { Part } from "../../../lib/screen/shared-fields";
import { tasksOf } from "../core";
import { createAssigneePicker } from "../core/assignee-picker";
import { checklistPart, createChecklistEditor } from "../core/checklist-editor";
import { assigneeAvatarHtml, priorityHtml } from "../core/look";
import { parseRule } from "../core/parse";
import { canManageTasks, isSameId, PRIORITIES } from "../core/rules";
import { choiceOf, cityOfRule, type RuleChoice, ruleBody, withDay, withKind } from "./rule-body";
import "../../../lib/screen/look/editor.css";
import "./change.css";

/**
 * Serves for reading the list and for creating. An update appends the rule's id.
 */
const PATH = "/api/tasks/recurring";
const LAST_OF_MONTH = 31;
const KINDS = [
  { value: "weekly", label: "По дням недели" },
  { value: "monthly", label: "По числам месяца" },
];
const MODES = [
  { value: "employee", label: "Сотрудник" },
  { value: "city_lead", label: "Руководитель города" },
];

/**
 * The subject of the dialog: what one opening is about, and what its write is compared with.
 */
interface Opening {
  /** Nothing for a new one. */
  rule?: TaskRecurringRule;
  /** Of the new one's command, so that a repeated press makes no second rule. */
  entityKey: string;
  /**
   * The state of the rule the write is based on, null for a new one. After a refusal, present()
   * replaces it with the state just loaded.
   */
  current: unknown;
}

/**
 * Weekdays are numbered from 1, so day 1 is the first entry of the list, at index 0. Days of the
 * month are shown as they are.
 */
function daysText({ schedule_kind, schedule_days }: RuleChoice): string {
  return schedule_days.map((day) => (schedule_kind === "weekly" ? WEEKDAYS_SHORT[day - 1] : day)).join(", ");
}

/**
 * Draws one button per weekday or 31 for a month. The value is the index plus 1, the same
 * numbering as in schedule_days. The key includes the kind, so the first weekday (weekly0) and the
 * first of the month (monthly0) are not taken for the same button.
 */
function daysHtml({ schedule_kind, schedule_days }: RuleChoice) {
  const isMonthly = schedule_kind === "monthly";
  const labels = isMonthly ? Array.from({ length: LAST_OF_MONTH }, (_, index) => index + 1) : WEEKDAYS_SHORT;
  const hint = html` title="31 = последний день месяца (сработает и в коротких)"`;
  return html`<div class="${classes("task-days", isMonthly && "is-monthly")}" role="group" aria-label="Дни">${labels.map(
    (label, index) =>
      html`<button type="button" data-key="${schedule_kind}${index}" data-tsk-rday="${index + 1}" aria-pressed="${String(schedule_days.includes(index + 1))}"${isMonthly && index + 1 === LAST_OF_MONTH && hint}>${label}</button>`,
  )}</div>`;
}

export default defineEntry({
  offers: ["openTaskRecurDialog"],
  mount(host) {
    const tasks = tasksOf(host);
    const elements = findElements({
      taskRecurDialog: "dialog",
      taskRecurHead: "element",
      taskRecBody: "element",
      taskRecTitle: "input",
      taskRecDescr: "textarea",
      taskRecTime: "input",
      taskRecNeedPhoto: "input",
      taskRecKind: "element",
      taskRecDays: "element",
      taskRecDaysHint: "element",
      taskRecMode: "element",
      taskRecEmpBox: "element",
      taskRecAsgPicked: "element",
      taskRecAsgPicker: "element",
      taskRecCityBox: "element",
      taskRecCity: "select",
      taskRecPrio: "element",
      taskRecChecklist: "element",
      taskRecurWaits: "element",
      taskRecurSaveBtn: "button",
    });
    // opened stays as the form was filled, while choice follows the buttons. The guard compares
    // the two to tell whether something would be lost.
    let opened = choiceOf(undefined);
    let choice = opened;

    const cityTitle = (code: string) => cityTitleOrCode(host.state.cities, code);
    const checklist = createChecklistEditor(host, elements.taskRecChecklist);
    // What the next attempt is compared with, after somebody else has changed the rule.
    const rules = createRead(host, {
      url: () => PATH,
      parse: (reply) => asRecords(reply.rules).map(parseRule),
      // The list is used only as data by present(), so there is nothing to draw.
      paint: () => undefined,
      failure: "Ошибка загрузки правил",
    });

    function renderPicked(): void {
      const { assignee } = choice;
      // Hidden first, because without an assignee the function ends here and leaves the old
      // content in place.
      elements.taskRecAsgPicked.hidden = !assignee;
      if (!assignee) return;
      const { id, name, city } = assignee;
      const marks = { "data-tsk-rasg-clear": true };
      const remove = iconButtonHtml({ label: "Убрать", icon: "x", kind: "quiet", isSmall: true, marks });
      paint(
        elements.taskRecAsgPicked,
        html`${assigneeAvatarHtml({ id, name }, "sm")}<b>${typed(name)}</b> <span class="note">${cityTitle(city)}</span>${remove}`,
      );
    }

    // After mount, the choice is replaced only here, and everything that depends on it is drawn
    // again. The assignment has to come first, since renderPicked() reads the variable and not the
    // argument.
    function choose(next: RuleChoice): void {
      choice = next;
      const { schedule_kind, assignee_mode, priority } = choice;
      const kinds = { label: "Расписание", mark: "data-tsk-rkind", chosen: schedule_kind, choices: KINDS } as const;
      const modes = { label: "Кому", mark: "data-tsk-rmode", chosen: assignee_mode, choices: MODES } as const;
      patch(elements.taskRecKind, segmentsHtml(kinds));
      patch(elements.taskRecDays, daysHtml(choice));
      elements.taskRecDaysHint.hidden = schedule_kind !== "monthly";
      patch(elements.taskRecMode, segmentsHtml(modes));
      // Switching the mode hides a box but empties neither, so going back finds the earlier person
      // or city. ruleBody() sends only the one that fits the mode.
      elements.taskRecEmpBox.hidden = assignee_mode !== "employee";
      elements.taskRecCityBox.hidden = assignee_mode !== "city_lead";
      patch(elements.taskRecPrio, priorityHtml(priority));
      renderPicked();
    }

    const picker = createAssigneePicker(tasks, elements.taskRecAsgPicker, {
      isPicked: ({ id }) => choice.assignee !== undefined && isSameId(choice.assignee.id, id),
      pick({ id, name, city }) {
        // The city is kept with the person, because cityOfRule() needs it for a new rule that goes
        // to an employee.
        choose({ ...choice, assignee: { id, name, city } });
        picker.fold();
      },
    });

    function renderCities(selected: string | undefined): void {
      const { profile, cities } = host.state;
      // The profile may hold one city or a list. Wrapping and flattening makes a list of either,
      // and a missing value gives an empty one.
      const own = [profile?.cities ?? []].flat().map((code) => code.toLowerCase());
      // An administrator, or a profile without cities of its own, is offered all of them. Codes
      // are compared in lower case on both sides.
      const offered = cities.filter(({ code }) => profile?.is_admin || !own.length || own.includes(code.toLowerCase()));
      paint(
        elements.taskRecCity,
        html`${offered.map(({ code, title }) => html`<option value="${code}">${title}</option>`)}`,
      );
      // Set after the options are painted, because a select can only take a value it has an option
      // for. A new rule has no city and starts on the first one offered.
      elements.taskRecCity.value = offered.find(({ code }) => code === selected)?.code ?? offered[0]?.code ?? "";
    }

    /** While the rule waits, nothing can be typed that its confirmation would close away. */
    function hold(isWaiting: boolean): void {
      // An inert body takes neither clicks nor focus. The guard also reads this flag, so a waiting
      // rule can be closed without a question.
      elements.taskRecBody.inert = isWaiting;
      elements.taskRecurSaveBtn.disabled = isWaiting;
      elements.taskRecurWaits.hidden = !isWaiting;
    }

    // Proposes the write and returns its outcome. For a queued write the two callbacks may run
    // much later, when the dialog is closed or shows another rule.
    function save(body: TaskRuleBody, opening: Opening) {
      const { rule, entityKey, current } = opening;
      // The key, not the subject object, tells whether this opening is still on screen: after a
      // refusal the subject is a new object with the same key.
      const isShown = () => dialog.subject?.entityKey === entityKey;
      return tasks.writes.propose({
        ...(rule
          ? { operation: "task.recurring.update", method: "PATCH", path: `${PATH}/${rule.id}`, city: rule.city }
          : { operation: "task.recurring.create", path: PATH, city: cityOfRule(body, choice) }),
        body,
        current,
        entityKey,
        readPath: PATH,
        title: body.title,
        confirmed() {
          host.toast(rule ? "Правило обновлено" : "Правило создано 🔁", "success");
          // The message is given in any case, but only the dialog of this very rule is closed.
          if (isShown()) dialog.close();
        },
        async refused(message, by) {
          // The list is reloaded only if there is a dialog to show the result in.
          const found = isShown() ? await present(opening) : undefined;
          // Asked again after the wait, during which the dialog may have been closed or opened for
          // another rule. Then the reason goes into a message, not into a stranger's form.
          if (!isShown()) return host.toast(message, "error");
          // Unlocks the form that done() had locked for waiting, so that the rule can be corrected
          // and sent again.
          hold(false);
          dialog.refuse(message, found && found !== "gone" ? { ...found, ...by } : found);
        },
      });
    }

    /** As a colleague has left the rule. */
    async function present(opening: Opening): Promise<PresentSubject<Opening> | "gone" | undefined> {
      // A new rule has nothing on the server to compare with. A failed reload gives undefined too,
      // which is kept apart from "gone": that is said only when a loaded list lacks the rule.
      if (!opening.rule || !(await rules.reload())) return undefined;
      const rule = rules.data?.find(({ id }) => isSameId(id, opening.rule?.id));
      // entityKey is carried over from the opening, which keeps isShown() true for it. Both the
      // rule and its current state are the fresh ones.
      return rule ? { subject: { ...opening, rule, current: rule._offlineCurrent } } : "gone";
    }

    /** What is no field of the form, as a text that tells one choice from another. */
    function partOf(
      element: Element,
      names: readonly (keyof RuleChoice)[],
      say: (chosen: RuleChoice) => HtmlValue,
    ): Part {
      // Takes only the named properties from the text and the rest from the choice as it stands.
      // With the schedule's names, weekly and [1, 3] replace kind and days, and the assignee and
      // priority stay. A named property missing from the text becomes undefined.
      const chosenIn = (text: string): RuleChoice => {
        const chosen = asRecord(parseJson(text));
        return { ...choice, ...Object.fromEntries(names.map((name) => [name, chosen[name]])) };
      };
      return {
        place: element.closest(".field") ?? element,
        // The names are walked in a fixed order, so equal choices give equal texts. JSON leaves
        // out an undefined assignee, and chosenIn() reads that absence back as nobody.
        text: () => JSON.stringify(Object.fromEntries(names.map((name) => [name, choice[name]]))),
        put: (text) => choose(chosenIn(text)),
        say: (text) => say(chosenIn(text)),
      };
    }

    const dialog = createFormDialog<Opening, TaskRuleBody>(host, elements.taskRecurDialog, {
      fill({ rule }) {
        paintText(elements.taskRecurHead, rule ? "Изменить правило" : "Новое правило");
        elements.taskRecTitle.value = rule?.title ?? "";
        elements.taskRecDescr.value = rule?.descr ?? "";
        elements.taskRecTime.value = rule?.due_time ?? "";
        elements.taskRecNeedPhoto.checked = rule?.need_photo ?? false;
        // Both variables start as the same object, so the guard finds no difference until a button
        // changes something.
        opened = choiceOf(rule);
        choose(opened);
        renderCities(rule?.city);
        checklist.set(rule?.checklist ?? []);
        // The previous opening may have left the form locked while its rule was waiting.
        hold(false);
      },
      // What waits is safe.
      guard: () => !isCanonicallyEqual(choice, opened) && !elements.taskRecBody.inert,
      // The schedule and the assignee are kept in choice and not in fields, so they are checked by
      // hand and refused under the names "days" and "assignee".
      read(fields) {
        const title = fields.text("title", "Напиши, что делать");
        if (!choice.schedule_days.length) fields.refuse("Выбери дни расписания", "days");
        const isForLeader = choice.assignee_mode === "city_lead";
        if (!isForLeader && !choice.assignee) fields.refuse("Выбери исполнителя", "assignee");
        // The city is demanded only when the rule goes to the head of a city. For an employee it
        // stays empty, and ruleBody() leaves it out.
        const city_code = isForLeader ? fields.text("city_code", "Выбери город") : "";
        const descr = fields.text("descr");
        const due_time = fields.text("due_time");
        const need_photo = fields.checked("need_photo");
        return ruleBody({ title, descr, due_time, need_photo, city_code, checklist: checklist.items() }, choice);
      },
      send: save,
      present: (_failure, opening) => present(opening),
      parts: {
        schedule: partOf(elements.taskRecDays, ["schedule_kind", "schedule_days"], daysText),
        assignee: partOf(elements.taskRecMode, ["assignee_mode", "assignee"], ({ assignee, assignee_mode }) =>
          assignee_mode === "employee" ? typed(assignee?.name ?? "") : "Руководитель города",
        ),
        priority: partOf(elements.taskRecPrio, ["priority"], ({ priority }) => TASK_PRIORITIES[priority]),
        checklist: checklistPart(elements.taskRecChecklist, checklist),
      },
      success: false,
      staysOpen: ({ kind }) => kind === "queued",
      // The lock is set only for a queued write that is not late. confirmed() then closes the
      // dialog, or refused() unlocks it.
      done(outcome, { isLate }) {
        tasks.writes.tell(outcome);
        if (!isLate && outcome.kind === "queued") hold(true);
      },
    });

    // The browser fires "invalid" on the control that fails validation. The person is chosen in
    // the picker, so the focus is sent there. The listener goes away with the host's signal.
    elements.taskRecurDialog
      .querySelector("[name=assignee]")
      ?.addEventListener("invalid", picker.focus, { signal: host.signal });
    // Values arrive as text from the markup and are narrowed here: an unknown kind becomes weekly,
    // an unknown mode employee, an unknown priority normal, and a day becomes a number, as
    // includes() compares strictly.
    bindActions(host, elements.taskRecurDialog, {
      click: {
        "tsk-rkind": (kind) => choose(withKind(choice, kind === "monthly" ? kind : "weekly")),
        "tsk-rday": (day) => choose(withDay(choice, Number(day))),
        "tsk-rmode": (mode) => choose({ ...choice, assignee_mode: mode === "city_lead" ? mode : "employee" }),
        "tsk-prio": (value) => choose({ ...choice, priority: PRIORITIES.find((each) => each === value) ?? "normal" }),
        "tsk-rasg-clear"() {
          // choose() redraws the form but not the picker, which would otherwise still mark the
          // removed person.
          choose({ ...choice, assignee: undefined });
          picker.render();
          picker.focus();
        },
      },
    });

    function openTaskRecurDialog(rule?: TaskRecurringRule): void {
      if (!canManageTasks(host)) return;
      // A stored rule has the same key at each opening, a new one gets a fresh key each time. So a
      // late answer for one new rule is not taken for the next one opened.
      const entityKey = rule ? String(rule.id) : `recurring:new:${newClientKey()}`;
      // If the dialog does not open, the picker is not started and the form's clean state is left
      // alone.
      if (!dialog.open({ rule, entityKey, current: rule?._offlineCurrent ?? null })) return;
      void picker.begin();
      // Its search is a field of the form, and nothing that was typed.
      dialog.markClean();
    }

    return { openTaskRecurDialog };
  },
});
