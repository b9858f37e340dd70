// A new task from what the device holds: it asks the server nothing, and works where the app has started without it.
import type { SignedInProfile } from "../../../contracts/profile";
import type { TaskAssigneeTarget } from "../../../contracts/tasks";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { asRecord, errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { bindFileIntake, chooseFiles } from "../../../lib/screen/files/intake";
import { followWrite } from "../../../lib/screen/follow";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { fieldOf, fieldsOf } from "../../../lib/screen/form-fields";
import { ASSIGNEES, parseTargets } from "../../../lib/screen/task-assignees";
import { PICKER } from "../core/files";
import { isSameId } from "../core/rules";
import { parseDraft, priorityOf, type TaskDraft, taskCreateBody } from "./body";
import { createTaskDrafts } from "./drafts";
import { attachmentsHtml, withNewFiles } from "./files";
import { createSending, SAVED } from "./sending";
import "../../../lib/screen/look/editor.css";
import "./create.css";

/**
 * Milliseconds between two looks at whether an opening is still valid. A change may be noticed a
 * quarter of a second late, so the submit asks again for itself.
 */
const WATCH_MS = 250;
const STRANGERS = "Исполнители черновика изменились. Выберите их заново перед сохранением";

/**
 * One call of openOfflineTask. It is the subject of the dialog and is changed in place; work that
 * has waited compares it with `dialog.subject` to learn whether it still counts.
 */
interface Opening {
  city: string;
  /** The account, its rights and every choice of a city are as they were. */
  isValid(): boolean;
  /**
   * Goes from loading to ready, and from either to ended. Nothing leads back, so a form that has
   * ended needs a new opening. Without a usable catalogue it stays at loading.
   */
  stage: "loading" | "ready" | "ended";
  catalogue: readonly TaskAssigneeTarget[];
  /** The draft names somebody whom the catalogue lacks. */
  hasStrangers: boolean;
  over: AbortController;
}

export default defineEntry({
  offers: ["openOfflineTask"],
  mount(host) {
    const elements = findElements({
      offlineTaskDialog: "dialog",
      offlineTaskForm: "form",
      offlineTaskFields: "element",
      offlineTaskPeople: "element",
      offlineTaskFiles: "element",
      offlineTaskState: "element",
      offlineTaskSubmit: "button",
    });
    const form = elements.offlineTaskForm;
    const device = globalThis.TarkelPWA;
    const say = (text: string): void => void paintText(elements.offlineTaskState, text);
    const textOf = (name: string) => fieldOf(form, name).value;

    // People are looked up in the catalogue, which gives the city to each ticked id; before it is
    // there, the list is empty. Empty lines of the checklist stay in the draft: "a", an empty line
    // and "b" become ["a","","b"].
    function readDraft(): TaskDraft {
      const fields = fieldsOf(form);
      const chosen = fields.list("assignees");
      const people = dialog.subject?.catalogue.filter(({ id }) => chosen.includes(id)) ?? [];
      return {
        title: textOf("title"),
        descr: textOf("descr"),
        due_date: textOf("due_date"),
        due_time: textOf("due_time"),
        priority: priorityOf(textOf("priority")),
        need_photo: fields.checked("need_photo") ? "1" : "0",
        assignees: JSON.stringify(people.map(({ id, city }) => ({ id, city }))),
        checklist: JSON.stringify(textOf("checklist").split("\n")),
      };
    }

    // Parsing comes before the first assignment, so a draft it throws at leaves the form as it
    // was. What remains in `texts` is written to fields by name: a new key there needs a form
    // field called the same.
    function applyDraft(fields: Readonly<Record<string, unknown>>): void {
      const opening = dialog.subject;
      if (!opening) return;
      const { assignees, checklist, need_photo, ...texts } = parseDraft(fields);
      for (const [name, value] of Object.entries(texts)) fieldOf(form, name).value = value;
      fieldOf(form, "checklist").value = checklist.join("\n");
      setChecked("need_photo", () => need_photo);
      setChecked("assignees", (id) => assignees.some((each) => isSameId(each.id, id)));
      // Id and city must both match, while the boxes are ticked by id alone. If the draft names 7
      // of city A and the catalogue has 7 of city B, the box is ticked and the submit is still
      // refused.
      opening.hasStrangers = assignees.some(
        ({ id, city }) => !opening.catalogue.some((target) => isSameId(target.id, id) && target.city === city),
      );
      say(opening.hasStrangers ? STRANGERS : "Каталог сохранён на телефоне; это не подтверждение текущих прав сервера");
    }

    function setChecked(name: string, isChecked: (value: string) => boolean): void {
      for (const box of form.querySelectorAll<HTMLInputElement>(`[name="${name}"]`)) box.checked = isChecked(box.value);
    }

    function renderFiles(): void {
      elements.offlineTaskFiles.hidden = !drafts.files.length;
      patch(elements.offlineTaskFiles, attachmentsHtml(drafts.files));
    }

    // These callbacks use `dialog`, a constant declared further down. That works because
    // createTaskDrafts calls none of them while it sets itself up.
    const drafts = createTaskDrafts(host, form, {
      place: elements.offlineTaskFields,
      read: readDraft,
      apply: applyDraft,
      isValid: () => dialog.subject?.isValid() ?? false,
      // An ended form counts as sending, which keeps later input from being stored as a draft of a
      // task already queued, and other drafts from being chosen into it.
      isSending: () => dialog.isSending() || dialog.subject?.stage === "ended",
      filesChanged: renderFiles,
    });
    const send = createSending(host, drafts);

    function lock(isSending = dialog.isSending()): void {
      const stage = dialog.subject?.stage ?? "loading";
      elements.offlineTaskFields.toggleAttribute("disabled", isSending || stage === "ended");
      elements.offlineTaskSubmit.disabled = isSending || stage !== "ready";
    }

    function end(opening: Opening): void {
      opening.stage = "ended";
      lock();
    }

    const dialog = createFormDialog<Opening, { draft: TaskDraft; body: ReturnType<typeof taskCreateBody> }>(
      host,
      elements.offlineTaskDialog,
      {
        // What was typed stays in the draft.
        guard: false,
        read(_, { hasStrangers, catalogue }) {
          if (!drafts.isCurrent() || hasStrangers)
            throw new Error("Аккаунт, город или исполнители изменились. Проверьте форму");
          const draft = readDraft();
          return { draft, body: taskCreateBody(draft, catalogue) };
        },
        // Only a queued task ends the form here; after another outcome the stage stays as it was,
        // and the form can be sent again. With ended set, a later lock(false) keeps the form
        // closed.
        async send({ draft, body }, opening) {
          const outcome = await send(draft, body);
          if (outcome.kind !== "queued") return outcome;
          opening.stage = "ended";
          say(SAVED);
          const heard = (write: { state: string; message?: string }) => {
            if (write.state === "confirmed") say("Сохранено на сервере");
            if (write.state === "refused") say(write.message ?? "");
          };
          // The signal is the opening's own: the shared `over` may belong to a later opening by
          // the time the send comes back.
          followWrite(host, outcome.key, heard, opening.over.signal);
          return outcome;
        },
        onSending: (isSending) => lock(isSending),
        success: false,
        staysOpen: () => true,
        closed: () => over.abort(),
      },
    );
    let over = new AbortController();

    // Ending is final: a city changed and changed back leaves the form locked if a look fell in
    // between. During a send nothing is decided; a look after it does that.
    function watch(opening: Opening): void {
      if (opening.stage === "ended" || dialog.isSending() || opening.isValid()) return;
      end(opening);
      say("Аккаунт или город изменился. Черновик остаётся на телефоне; откройте форму заново");
    }

    // The order matters: the catalogue is set, then the boxes are painted, and only then may a
    // draft be restored, which ticks those boxes and compares its people with that catalogue. The
    // button opens last.
    async function fillCatalogue(opening: Opening, profile: SignedInProfile): Promise<void> {
      if (!opening.isValid()) return say("Нет действующего локального доступа к этому городу");
      const saved = asRecord(await globalThis.TarkelOfflineReads?.getSaved(ASSIGNEES));
      if (!drafts.isCurrent() || dialog.subject !== opening) return;
      opening.catalogue = parseTargets(saved.targets).filter(
        ({ id, city }) => id && city === opening.city && device?.canWriteCity(profile, city),
      );
      if (!opening.catalogue.length)
        return say("Каталог исполнителей не сохранён. Сначала откройте задачи с интернетом");
      const people = opening.catalogue.map(
        ({ id, name }) =>
          html`<label class="choice" data-key="${id}"><input class="check" type="checkbox" name="assignees" value="${id}">${typed(name || id)}</label>`,
      );
      patch(elements.offlineTaskPeople, html`${people}`);
      await drafts.attach();
      // The dialog may have been closed, opened anew or ended meanwhile. Trouble with listing the
      // drafts does not reject `attach`, so the form then gets ready without them.
      if (!drafts.isCurrent() || dialog.subject !== opening || opening.stage === "ended") return;
      opening.stage = "ready";
      lock();
      if (!opening.hasStrangers) say("Каталог сохранён на телефоне; перед отправкой сервер заново проверит права");
    }

    async function openOfflineTask({ profile, city }: { profile: SignedInProfile; city: string }) {
      dialog.close();
      const fence = device?.accessFence();
      const appCity = host.city.code();
      const chooser = document.querySelector<HTMLSelectElement>("#hiringOfflineWorkspace [name=city]");
      const chosen = chooser?.value;
      over = new AbortController();
      const opening: Opening = {
        city,
        stage: "loading",
        catalogue: [],
        hasStrangers: false,
        over,
        // Compares with what was noted at the opening. Without the device object the first two
        // tests give undefined, and the form is never valid. A city chooser that was absent or has
        // left the page does not count.
        isValid: () =>
          fence?.holds() === true &&
          device?.canWriteCity(profile, city) === true &&
          host.city.code() === appCity &&
          (!chooser?.isConnected || chooser.value === chosen),
      };
      patch(elements.offlineTaskPeople, html``);
      // The subject must be there before `begin`, which reads the form and asks isValid through it
      // to decide whether the draft chooser shows.
      dialog.open(opening);
      drafts.begin(city);
      lock();
      say("Загружаем сохранённый каталог…");
      const timer = setInterval(() => watch(opening), WATCH_MS);
      over.signal.addEventListener("abort", () => clearInterval(timer));
      void fillCatalogue(opening, profile).catch((error) => say(errorMessage(error)));
      return elements.offlineTaskDialog;
    }

    // The promise is handed over unawaited, so this change takes its place in the line of draft
    // writes at once. The text counts what the form holds now, not what was added.
    async function addFiles(chosen: readonly File[]): Promise<void> {
      try {
        await drafts.changeFiles(withNewFiles(chosen));
        say(`Сохранено вложений: ${drafts.files.length}`);
      } catch (error) {
        say(errorMessage(error, "Не удалось сохранить вложения"));
      }
    }

    bindFileIntake(host, elements.offlineTaskDialog, {
      limits: {},
      take: addFiles,
      isAllowed: () => dialog.subject?.stage !== "ended" && !dialog.isSending(),
    });
    bindActions(host, elements.offlineTaskDialog, {
      click: {
        "tsk-attach-add": async () => addFiles(await chooseFiles(PICKER, elements.offlineTaskDialog)),
        "tsk-pending-att-del": (place) =>
          drafts.changeFiles((files) => files.filter((_, index) => index !== Number(place))),
      },
    });
    // Touching any box answers the warning about changed people. Restoring a draft sets `checked`
    // by script, which fires no change event, so it cannot clear the flag it is about to set.
    elements.offlineTaskPeople.addEventListener(
      "change",
      () => {
        if (dialog.subject) dialog.subject.hasStrangers = false;
      },
      { signal: host.signal },
    );

    return { openOfflineTask };
  },
});

declare global {
  interface Globals {
    /** For the workspace of a start without a network, with its saved identity and chosen city. */
    openOfflineTask?(given: { profile: SignedInProfile; city: string }): Promise<HTMLDialogElement>;
  }
}
