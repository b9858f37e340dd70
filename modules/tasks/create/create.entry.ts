// The dialog in which managers give a task to one or many people. A task always goes through the outbox, also online.

import type { OutboxEntry } from "../../../contracts/outbox";
import type { TaskAssigneeTarget, TaskPriority } from "../../../contracts/tasks";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { cityTitleOrCode } from "../../../lib/domain/city";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { tellEnding } from "../../../lib/screen/ending";
import { bindFileIntake, chooseFiles } from "../../../lib/screen/files/intake";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { ASSIGNEES } from "../../../lib/screen/task-assignees";
import { tasksOf } from "../core";
import { createAssigneePicker } from "../core/assignee-picker";
import { createChecklistEditor } from "../core/checklist-editor";
import { PICKER } from "../core/files";
import { assigneeAvatarHtml, priorityHtml } from "../core/look";
import type { TaskPrefill } from "../core/press";
import { CHECK_TEXT_LIMIT, canManageTasks, isSameId } from "../core/rules";
import { MOST_ASSIGNEES, parseDraft, sentTask, type TaskDraft, taskCreateBody } from "./body";
import { createTaskDrafts } from "./drafts";
import { attachmentsHtml, withNewFiles } from "./files";
import { createSending, SAVED } from "./sending";
import { createTemplates } from "./templates";
import "../../../lib/screen/look/editor.css";
import "./create.css";

/**
 * Used in place of SAVED when the form held files at the moment of sending, so the person knows
 * that the attachments are waiting as well.
 */
const SAVED_WITH_FILES = "Задача с вложениями сохранена на телефоне · ожидает сервера";

export default defineEntry({
  offers: ["openTaskDialog", "openTaskDialogWith", "openRefusedTask"],
  mount(host) {
    const tasks = tasksOf(host);
    // The picker fills and reloads this one list of targets. The dialog reads it when it restores
    // a draft, preselects a person and builds the body to send.
    const { assignees } = tasks;
    const elements = findElements({
      taskDialog: "dialog",
      taskForm: "form",
      taskFormBody: "element",
      taskTplBox: "element",
      taskTplRow: "element",
      taskTitle: "input",
      taskAsgPicked: "element",
      taskAsgPicker: "element",
      taskDue: "input",
      taskDueTime: "input",
      taskPrio: "element",
      taskNeedPhoto: "input",
      taskAdvancedToggle: "button",
      taskAdvanced: "element",
      taskDescr: "textarea",
      taskChecklist: "element",
      taskAttachChips: "element",
    });
    // Replaced as a whole by choosePeople, not changed in place, so the chips and the picker's
    // marks are drawn from the same list.
    let picked: readonly TaskAssigneeTarget[] = [];
    let priority: TaskPriority = "normal";
    /** Another one with each opening. */
    let opening = {};

    // A function, not a value, because `dialog` is declared further down. The checklist, templates
    // and picker receive it now and may call it once mounting is over.
    const isSending = () => dialog.isSending();
    const checklist = createChecklistEditor(host, elements.taskChecklist, {
      changed: () => drafts.save(),
      isLocked: isSending,
    });
    const templates = createTemplates(tasks, {
      box: elements.taskTplBox,
      row: elements.taskTplRow,
      isLocked: isSending,
    });

    const cityTitle = (code: string) => cityTitleOrCode(host.state.cities, code);

    // Draws the chips from `picked`. An empty list hides the whole box, and the line with the
    // number of receivers appears from two people on.
    function renderPicked(): void {
      const chips = picked.map(
        ({
          id,
          name,
          city,
        }) => html`<li data-key="${id}">${assigneeAvatarHtml({ id, name }, "sm")}<span>${typed(name)}</span>
          <small class="note">${typed(cityTitle(city))}</small>
          ${iconButtonHtml({ label: "Убрать", icon: "x", kind: "quiet", isSmall: true, marks: { "data-tsk-picked-del": id } })}</li>`,
      );
      elements.taskAsgPicked.hidden = !picked.length;
      patch(
        elements.taskAsgPicked,
        html`<ul>${chips}</ul>${picked.length > 1 && html`<p class="note">Получат задачу: ${picked.length}</p>`}`,
      );
    }

    // Sets the people and redraws both places that show them. It does not save: a caller that acts
    // for the user calls drafts.save() itself, while restoring a draft must not count as an edit.
    function choosePeople(next: readonly TaskAssigneeTarget[]): void {
      picked = next;
      renderPicked();
      picker.render();
    }

    const picker = createAssigneePicker(tasks, elements.taskAsgPicker, {
      isLocked: isSending,
      // Compares the id alone, so a person counts as picked whatever city the chip holds. The city
      // is compared later, in taskCreateBody.
      isPicked: ({ id }) => picked.some((each) => isSameId(each.id, id)),
      pick(target) {
        // The duplicate is dropped before the limit is checked, so with 30 people picked a second
        // press on one of them gives no warning, while a 31st person does.
        if (picked.some(({ id }) => isSameId(id, target.id))) return;
        if (picked.length >= MOST_ASSIGNEES) {
          host.toast(`Максимум ${MOST_ASSIGNEES} исполнителей за раз`, "warn");
          return;
        }
        choosePeople([...picked, target]);
        drafts.save();
      },
    });

    function choosePriority(chosen: TaskPriority): void {
      priority = chosen;
      patch(elements.taskPrio, priorityHtml(priority));
    }

    // Keeps three things in step: the section's visibility, the state that assistive technology
    // reads, and the label of the button.
    function fold(isFolded: boolean): void {
      elements.taskAdvanced.hidden = isFolded;
      elements.taskAdvancedToggle.ariaExpanded = String(!isFolded);
      paintText(elements.taskAdvancedToggle, isFolded ? "Описание, чек-лист и вложения" : "Скрыть дополнительные поля");
    }

    /** What a draft or a template has filled in is not sent unseen. */
    function unfoldFilled(): void {
      // It opens the section but does not close it, so a section that the user has opened stays
      // open when an empty draft is filled in.
      if (elements.taskDescr.value || checklist.items().length || drafts.files.length) fold(false);
    }

    // The inverse of applyDraft. People are stored as id and city without their names, which are
    // looked up again in the list of targets on restoring.
    function readDraft(): TaskDraft {
      return {
        title: elements.taskTitle.value,
        descr: elements.taskDescr.value,
        due_date: elements.taskDue.value,
        due_time: elements.taskDueTime.value,
        priority,
        need_photo: elements.taskNeedPhoto.checked ? "1" : "0",
        assignees: JSON.stringify(picked.map(({ id, city }) => ({ id, city }))),
        checklist: JSON.stringify(checklist.items().map(({ text }) => text)),
      };
    }

    // Takes no date and no people, so a template leaves both as the user set them. applyDraft
    // passes its whole draft; the extra fields end up in `content` and are not read here.
    function fill({
      title,
      descr,
      need_photo,
      ...content
    }: Omit<ReturnType<typeof parseDraft>, "assignees" | "due_date" | "due_time">) {
      elements.taskTitle.value = title;
      elements.taskDescr.value = descr;
      elements.taskNeedPhoto.checked = need_photo;
      choosePriority(content.priority);
      checklist.set(content.checklist);
      unfoldFilled();
    }

    function applyDraft(fields: Readonly<Record<string, unknown>>): void {
      // Parsing comes before the first field is touched. A damaged draft throws here and leaves
      // the form as it was.
      const draft = parseDraft(fields);
      fill(draft);
      elements.taskDue.value = draft.due_date;
      elements.taskDueTime.value = draft.due_time;
      const gone = { name: "Исполнитель недоступен", role: "" };
      const known = ({ id, city }: { id: string; city: string }) =>
        assignees.targets?.find((target) => isSameId(target.id, id) && target.city === city);
      // A person who has left the list, or is now in another city, keeps the stored id and city
      // under a substitute name. The chip stays visible and can be removed, and taskCreateBody
      // refuses the task while it is there.
      choosePeople(draft.assignees.map((each) => known(each) ?? { ...each, ...gone }));
    }

    function renderFiles(): void {
      elements.taskAttachChips.hidden = !drafts.files.length;
      patch(elements.taskAttachChips, attachmentsHtml(drafts.files));
      unfoldFilled();
    }

    const drafts = createTaskDrafts(host, elements.taskForm, {
      place: elements.taskFormBody,
      read: readDraft,
      apply: applyDraft,
      // Both must hold: the draft belongs to the city chosen now, and the profile may write there.
      // If the device's outbox is absent the comparison with true fails, so the answer is no.
      isValid: (city) =>
        city === host.city.code() && globalThis.TarkelPWA?.canWriteCity(host.state.profile, city) === true,
      isSending: () => isSending(),
      filesChanged: renderFiles,
      refusal: () => (drafts.files.length ? "Сначала отправьте или уберите вложения текущей формы" : ""),
    });
    const send = createSending(host, drafts);

    const dialog = createFormDialog(host, elements.taskDialog, {
      // What was typed stays in the draft.
      guard: false,
      read() {
        // Checked before the body is built, so a form opened for one account or city is not sent
        // under another. The fields stay as they are.
        if (!drafts.isCurrent()) throw new Error("Аккаунт или город изменился. Поля сохранены в форме");
        const draft = readDraft();
        // With no list of targets loaded the catalogue is empty. No picked person is then known,
        // and the task is refused with the problem of the assignees field.
        return { draft, body: taskCreateBody(draft, assignees.targets ?? []) };
      },
      async send({ draft, body }) {
        // Read before the wait, so the message speaks of the files the form held when it was sent,
        // whatever happens to them during sending.
        const hasFiles = drafts.files.length > 0;
        const outcome = await send(draft, body);
        const waits = hasFiles ? SAVED_WITH_FILES : SAVED;
        // Not awaited: the outcome goes back to the form at once, and the message about the ending
        // follows when it is known.
        if (outcome.kind === "queued") void tellEnding(host, outcome.key, { done: "Задача создана", waits });
        return outcome;
      },
      success: false,
    });

    /** Work without a network needs the saved copy, which a route change can have kept from being written. */
    async function readAssignees(): Promise<void> {
      await picker.begin();
      // Asked after the picker has begun, when its own loading has had the chance to save a copy.
      // Without a network a reload is not tried.
      const isSaved = await globalThis.TarkelOfflineReads?.getSaved(ASSIGNEES);
      if (!isSaved && navigator.onLine) await assignees.reload();
    }

    async function attachDrafts(own: object): Promise<void> {
      await readAssignees();
      // The people are read first, because applyDraft looks up names in that list. If the dialog
      // was opened again meanwhile, `opening` is another object and this late call does nothing.
      if (own === opening) await drafts.attach();
    }

    // Returns whether the form is open, and callers that fill it must stop on false. The state is
    // emptied before drafts are attached, so nothing of the last task shows through while they
    // load.
    function open(isShort: boolean): boolean {
      if (!canManageTasks(host) || !dialog.open()) return false;
      // A fresh object equals no earlier one, so work begun for an earlier opening can tell after
      // its wait that it is out of date.
      opening = {};
      choosePeople([]);
      choosePriority("normal");
      checklist.set([]);
      drafts.begin(host.city.code());
      elements.taskAdvancedToggle.hidden = !isShort;
      fold(isShort);
      templates.render();
      void templates.load();
      void attachDrafts(opening);
      return true;
    }

    async function preselect(id: string | number): Promise<void> {
      const own = opening;
      // A failed load ends the matter only if there is no earlier list to fall back on.
      if (!(await assignees.load()) && !assignees.targets) return;
      // During the wait the user may have reopened the form, sent it or picked someone. Their own
      // choice is not replaced.
      if (own !== opening || isSending() || picked.length) return;
      const target = assignees.targets?.find((each) => isSameId(each.id, id));
      if (!target) return host.toast("Задачи можно поручать только админ-составу", "warn");
      choosePeople([target]);
      drafts.prefilled();
    }

    async function openTaskDialogWith(prefill: TaskPrefill): Promise<void> {
      if (!open(false)) return;
      const { title = "", descr = "", priority: chosen = "normal", need_photo = false } = prefill;
      const texts = (prefill.checklist ?? []).map((item) => (typeof item === "string" ? item : item.text));
      // Cut first, then tested: an item whose first CHECK_TEXT_LIMIT characters are all blank is
      // left out, though text may follow them.
      const items = texts.map((text) => text.slice(0, CHECK_TEXT_LIMIT)).filter((text) => text.trim());
      fill({ title, descr, priority: chosen, need_photo, checklist: items });
      drafts.prefilled();
      if (prefill.assignee?.id) await preselect(prefill.assignee.id);
    }

    /** The refused one goes once the device has all of it as a draft. */
    async function openRefusedTask(entry: OutboxEntry): Promise<void> {
      if (!open(false)) return;
      const own = opening;
      const { draft, people, files } = sentTask(entry.body);
      // The draft made from the body has no people in it, since their names need the list of
      // targets, which is loaded below. A due date that has passed comes back empty.
      applyDraft(draft);
      drafts.claim();
      await assignees.load();
      // Leaving here keeps the refused entry in the queue, as the discard at the end is not
      // reached.
      if (own !== opening) return;
      choosePeople((assignees.targets ?? []).filter(people));
      drafts.save();
      await drafts.changeFiles(() => files);
      // Must stay last. If storing the files throws, the entry is still in the queue and its
      // content is not lost.
      await globalThis.TarkelPWA?.discardRejected(entry);
    }

    async function addFiles(chosen: readonly File[]): Promise<void> {
      try {
        await drafts.changeFiles(withNewFiles(chosen));
      } catch (error) {
        host.toast(errorMessage(error, "Не удалось сохранить вложения"), "error");
      }
    }

    bindFileIntake(host, elements.taskDialog, { limits: {}, take: addFiles, isAllowed: () => !isSending() });
    bindActions(host, elements.taskDialog, {
      click: {
        "tsk-prio"(chosen) {
          // Goes through parseDraft to turn the button's text into a known priority; an unknown
          // one becomes "normal". The absent lists are read as empty, so this does not throw.
          choosePriority(parseDraft({ priority: chosen }).priority);
          drafts.save();
        },
        "tsk-picked-del"(id) {
          choosePeople(picked.filter((each) => !isSameId(each.id, id)));
          drafts.save();
          // The pressed button disappears with its chip, so the focus is moved to the picker for
          // those who work by keyboard.
          picker.focus();
        },
        "tsk-advanced": () => fold(!elements.taskAdvanced.hidden),
        "tsk-attach-add": async () => addFiles(await chooseFiles(PICKER, elements.taskDialog)),
        "tsk-pending-att-del": (place) =>
          drafts.changeFiles((files) => files.filter((_, index) => index !== Number(place))),
        "tsk-tpl"(id) {
          const template = templates.find(id);
          if (!template) return;
          fill({ ...template, checklist: template.checklist.map(({ text }) => text) });
          host.toast(`Шаблон подставлен: ${template.title}`, "info");
          drafts.save();
        },
        "tsk-tpl-del": (id) => templates.remove(id),
        "tsk-tpl-save": () =>
          templates.save({
            title: elements.taskTitle.value,
            descr: elements.taskDescr.value,
            priority,
            need_photo: elements.taskNeedPhoto.checked,
            checklist: checklist.items().map(({ text }) => text),
          }),
      },
    });

    return {
      // Only the "workspace" mode starts with the additional fields folded and shows the button
      // that unfolds them.
      openTaskDialog: (mode) => void open(mode === "workspace"),
      openTaskDialogWith,
      openRefusedTask,
    };
  },
});
