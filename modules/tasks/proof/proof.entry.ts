// A task that asks for a photo is handed in with at least one.
import type { TaskRecord } from "../../../contracts/tasks";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { readDurable, restoreDurable, writeDurable } from "../../../lib/durable-storage";
import { globals } from "../../../lib/globals";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { bindFileIntake } from "../../../lib/screen/files/intake";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { tasksOf } from "../core";
import { shrinkForTask } from "../core/files";
import { PROOF_LIMIT } from "../core/rules";
import "./proof.css";

/**
 * One photo in the dialog. `address` is an object URL that holds memory until `show` revokes it.
 */
interface Shot {
  file: File;
  address: string;
  /** Once it is uploaded or queued, so that a second attempt sends it no second time. */
  id?: string;
}

const COMMENTS = "tarkel:task-proof:";

/**
 * Files keep their name; a bare blob from the device's store gets one, with its type kept.
 */
const shotOf = (file: Blob): Shot => ({
  file: file instanceof File ? file : new File([file], "photo.jpg", { type: file.type }),
  address: URL.createObjectURL(file),
});

export default defineEntry({
  offers: ["openTaskSubmitDialog"],
  mount(host) {
    const tasks = tasksOf(host);
    const elements = findElements({
      taskSubmitDialog: "dialog",
      taskSubmitHint: "element",
      taskShots: "element",
      taskShotAttach: "button",
      taskSubmitComment: "textarea",
    });
    // Replaced as a whole and never changed in place, which is how `show` can tell what was
    // dropped.
    let shots: Shot[] = [];
    let opened: TaskRecord | undefined;
    /** The device's copies are read and written one after another. */
    let line: Promise<unknown> = Promise.resolve();

    function renderTaskShots(): void {
      elements.taskShots.hidden = !shots.length;
      // Only the button is blocked here. Pasted photos do not come through it, so `tskAddShots`
      // checks the limit too.
      elements.taskShotAttach.disabled = shots.length >= PROOF_LIMIT;
      // The mark is the photo's place in the present list. Taking out the second of three moves
      // the third up, and the repaint numbers it again.
      const remove = (place: number) =>
        iconButtonHtml({ label: "Убрать", icon: "x", isSmall: true, marks: { "data-tsk-shot-del": place } });
      patch(
        elements.taskShots,
        html`${shots.map(
          ({ address }, place) =>
            html`<figure data-key="${address}"><img src="${address}" alt="фото ${place + 1}">${remove(place)}</figure>`,
        )}`,
      );
    }

    function show(next: Shot[]): void {
      // Compared by object, so the photos that stay must be passed on as the same shots, or their
      // pictures would lose their address.
      for (const shot of shots) if (!next.includes(shot)) URL.revokeObjectURL(shot.address);
      shots = next;
      renderTaskShots();
    }

    // Kept apart by acting person and task: a ref of "m7" and task 12 give
    // "tarkel:task-proof:m7:12".
    const commentKey = ({ id }: TaskRecord) => `${COMMENTS}${globalThis.TarkelPWA?.actingRef() ?? ""}:${id}`;

    // Reads when `files` is left out and writes when it is given; an empty list is therefore a
    // write that leaves nothing.
    async function storedFiles({ id }: TaskRecord, files?: File[]): Promise<readonly Blob[]> {
      const resources = await globals.offlineResources();
      return (await resources?.taskDraftFiles(`task-proof:${id}`, files)) ?? [];
    }

    /** A phone that opens its camera may end the page meanwhile. What the device cannot store stays in the dialog. */
    function store(task: TaskRecord): void {
      // Evaluated when its turn in the line comes, not when it was queued, so it stores the newest
      // list. Once the dialog is closed `opened` is unset and the list is empty, which is how
      // `forget` clears the copy.
      const held = () => (opened?.id === task.id ? shots.map(({ file }) => file) : []);
      // A failed write is swallowed here, or every later step of the line would be skipped.
      line = line.then(() => storedFiles(task, held())).catch(() => undefined);
    }

    function keep(next: Shot[]): void {
      show(next);
      if (opened) store(opened);
    }

    async function restore(task: TaskRecord): Promise<void> {
      // Photos that cannot be read count as none, so the comment still comes back. Its storage has
      // to be restored before `readDurable` below is asked.
      const [files] = await Promise.all([storedFiles(task).catch(() => []), restoreDurable(COMMENTS)]);
      // The dialog was closed or given another task while the device was reading.
      if (opened !== task) return;
      // Whatever has been typed meanwhile wins over the stored text.
      elements.taskSubmitComment.value ||= readDurable(commentKey(task)) ?? "";
      // Stored photos go first and those added during the read follow: two stored and one new make
      // three in that order, cut at the limit.
      show([...files.map(shotOf), ...shots].slice(0, PROOF_LIMIT));
    }

    /** It was handed in, or the person has thrown it away. */
    function forget(): void {
      // `opened` is unset before `store` is called, since only then does `held` give the empty
      // list.
      const task = opened;
      opened = undefined;
      show([]);
      if (!task) return;
      store(task);
      writeDurable(commentKey(task), null);
    }

    async function tskAddShots(files: readonly File[]): Promise<void> {
      const { subject } = dialog;
      // One after another, so that the limit is checked against the list as it has grown. A photo
      // that cannot be processed is reported, and the next one still gets its turn.
      for (const given of files) {
        if (shots.length >= PROOF_LIMIT) {
          host.toast(`Максимум ${PROOF_LIMIT} фото`, "info");
          break;
        }
        try {
          const file = await shrinkForTask(given);
          // The dialog was closed meanwhile, or serves another task.
          if (dialog.subject !== subject) return;
          keep([...shots, shotOf(file)]);
        } catch (error) {
          host.toast(errorMessage(error, "Не удалось обработать фото"), "error");
        }
      }
    }

    const dialog = createFormDialog(host, elements.taskSubmitDialog, {
      fill(task: TaskRecord) {
        paintText(elements.taskSubmitHint, task.title);
        opened = task;
        show([]);
        // Queued behind earlier writes, so a copy that is just being cleared for the same task is
        // not read back.
        line = line.then(() => restore(task));
      },
      // A single photo is enough to raise the guard; a comment alone is not.
      guard: () => shots.length > 0,
      read(fields) {
        if (!shots.length) throw new Error("Приложи хотя бы одно фото");
        return fields.text("comment");
      },
      async send(comment, { id }) {
        // Waits for a restore that is still under way, so photos coming back from the device are
        // not left out.
        await line;
        // The task as it is now: its state may have moved since the dialog was opened.
        const present = () => tasks.find(id);
        const photo_ids: string[] = [];
        for (const shot of shots) {
          // After a failure at the third photo, a new attempt finds ids on the first two and
          // begins at the third. Going one by one keeps the ids in the order shown.
          shot.id ??= await tasks.files.upload(shot.file, present());
          photo_ids.push(shot.id);
        }
        // Looked up once more, because uploads take time and the task may be gone by now.
        const task = present();
        if (!task) throw new Error("Задача больше недоступна");
        // An empty comment adds no field at all.
        return tasks.writes.act(task, "submit", { photo_ids, ...(comment && { comment }) });
      },
      success: false,
      done: (outcome) => tasks.writes.tell(outcome, "Сдано на проверку 📸"),
      closed: forget,
    });

    const intake = bindFileIntake(host, elements.taskSubmitDialog, {
      limits: { types: [["image/*"], "Подходят только фото"] },
      take: tskAddShots,
      // While sending, the loop above walks a fixed list, and a photo added then would be left
      // behind.
      isAllowed: () => !dialog.isSending(),
    });
    bindActions(host, elements.taskSubmitDialog, {
      click: {
        "tsk-shot-add": () => intake.choose(),
        "tsk-shot-del": (place) => keep(shots.filter((_, index) => index !== Number(place))),
      },
    });

    // An emptied field removes the stored copy instead of keeping an empty text.
    elements.taskSubmitComment.addEventListener(
      "input",
      ({ target }) => opened && writeDurable(commentKey(opened), (target as HTMLTextAreaElement).value || null),
      { signal: host.signal },
    );

    return { openTaskSubmitDialog: (task) => dialog.open(task) };
  },
});
