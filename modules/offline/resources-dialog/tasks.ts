/*
 * Draws the saved tasks of the offline dialog and turns presses on them into queued commands.
 * refresh merges the stored tasks, the waiting outbox entries and the typed drafts into a map of
 * cards, and paint redraws the whole section from that map. A press goes from act to send, which
 * reads the form inside the visit's queue and passes the result to commandTask; ticks use send
 * too, one after another. Each card holds the state that the person opened beside the latest one
 * read, and commands are built on the former with the actions of the latter.
 */
import type { EffectiveTask, TaskAction } from "../../../contracts/offline-resources";
import type { OutboxEntry } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { closest } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { isUntouched, takeAsDrawn } from "../../../lib/dom/patch-fields";
import { asText, errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { demandFinished, type Fields, fieldsOf, isField } from "../../../lib/screen/form-fields";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { TASK_HAS_MOVED } from "../resources/admission";
import { asList, must } from "../resources/forms";
import { commandTask, uploadTask } from "../resources/task-commands";
import { listTasks, taskCatalog } from "../resources/task-view";
import { composeChecklist } from "./checklist";
import { createDrafts, restore } from "./drafts";
import { extraFieldsOf, permits, type TaskCard, taskCardHtml } from "./task-card";
import { type Contents, demandCurrent, type Visit } from "./visit";

/** What a command says beside its name. The first refusal ends the reading. */
type Read = (card: TaskCard, fields: Fields, form: HTMLFormElement) => object | Promise<object>;

const PICTURE = /^image\//;

export function createTasks(visit: Visit, place: HTMLElement): Contents {
  const { host } = visit;
  // Keyed by task id, in the order of insertion, which is also the order on the screen: a task
  // that is first seen by a later refresh lands at the end.
  const cards = new Map<number, TaskCard>();
  /** A file that was queued once is never queued again, however often its command fails. */
  const aliases = new WeakMap<File, string>();
  // Asked for until one refresh has come through, then reused for as long as this dialog lives.
  let catalog: Reply | undefined;
  let refreshes = 0;
  // The tail of the chain of ticks. Every new tick is hung onto it.
  let ticking = Promise.resolve();

  const elementOf = ({ opened }: TaskCard) => place.querySelector<HTMLElement>(`[data-saved-task="${opened.id}"]`);
  // Outside a card the id is undefined, Number makes it NaN, no card has that key, and so the
  // answer is undefined.
  const cardOf = (element: Element) =>
    cards.get(Number(element.closest<HTMLElement>("[data-saved-task]")?.dataset.savedTask));

  // Only an edit form carries a basis, the state it was opened with. refresh puts it back as
  // `opened`, so that a restored edit still goes out against what the person saw, not against what
  // came later.
  const drafts = createDrafts(visit, "tasks", place, (form) => {
    const card = cardOf(form);
    const basis = form.dataset.taskForm === "edit" ? card?.opened : undefined;
    return card && { record: String(card.opened.id), basis, isQueued: (file) => aliases.has(file) };
  });

  function paint(): void {
    const context = {
      isBusy: visit.isBusy(),
      isWritable: visit.writable(),
      catalog,
      placeOf: visit.placeOf,
    };
    const all = [...cards.values()].map((card) => taskCardHtml(card, context));
    const title = "Сохранённых записей пока нет. Откройте раздел при наличии связи.";
    patch(place, all.length ? html`${all}` : emptyHtml({ icon: "cloud-off", title }));
  }

  // A tick that is under way or has failed counts as a change. A card whose forms are not built
  // has no controls, and `every` on an empty list is true, so it follows the latest state.
  function isUnchanged(card: TaskCard): boolean {
    const controls = [...(elementOf(card)?.querySelectorAll("form :is(input, select, textarea)") ?? [])];
    return !card.ticks.size && controls.filter(isField).every(isUntouched);
  }

  async function refresh(outbox: readonly OutboxEntry[]): Promise<void> {
    refreshes += 1;
    const refresh = refreshes;
    // Drafts are read only while there are no cards. Later the forms on the screen hold what was
    // typed, and an older draft must not overwrite it.
    const reads = [listTasks(), catalog ?? taskCatalog(), cards.size ? [] : drafts.read()] as const;
    const [tasks, people, typed] = await Promise.all(reads);
    // Of overlapping refreshes only the last may write. If the first took number 1 and a second
    // began meanwhile, the counter stands at 2, and the first drops its result here.
    if (!visit.current() || refresh !== refreshes) return;
    catalog = people;
    for (const latest of tasks) {
      const waiting = outbox.filter(({ status, meta }) => status === "pending" && meta.taskId === latest.id);
      const card = cards.get(latest.id);
      // A known card moves its opened state up only when nothing waits and nothing was touched.
      // Otherwise the last argument is false, which Object.assign ignores, and the person's basis
      // stays.
      if (!card) cards.set(latest.id, { opened: latest, latest, waiting, ticks: new Map(), isOpen: false });
      else Object.assign(card, { latest, waiting }, !waiting.length && isUnchanged(card) && { opened: latest });
    }
    // The oldest comes last, and its state of the task counts.
    for (const { record, basis } of typed) {
      const card = cards.get(Number(record));
      if (card) Object.assign(card, { isOpen: true }, basis && { opened: basis });
    }
    // Painting has to come between the two loops: the first marks cards as open, painting builds
    // their forms, and only then has restore something to fill.
    paint();
    for (const draft of typed) {
      const card = cards.get(Number(draft.record));
      if (card) restore(elementOf(card), draft);
    }
  }

  /** As it stands now, with everything that waits: another command may have been queued since the last painting. */
  async function present({ latest }: TaskCard): Promise<EffectiveTask> {
    return (await listTasks()).find(({ id }) => id === latest.id) ?? latest;
  }

  /** The state that the person saw, with what may follow by now. */
  const subjectOf = ({ opened, latest }: TaskCard) => ({ ...opened, offlineActions: latest.offlineActions });

  // The alias is remembered only after the upload was queued, so a failed upload can be tried
  // again. A client key "abc" gives "local-abc", and delivery cuts the prefix off again to find
  // the upload.
  async function aliasOf(card: TaskCard, file: File): Promise<string> {
    const known = aliases.get(file);
    if (known) return known;
    must(permits(card, "upload"), "Прикрепление недоступно");
    const { clientKey } = await uploadTask(subjectOf(card), file);
    aliases.set(file, `local-${clientKey}`);
    return `local-${clientKey}`;
  }

  // Not each form has a file field, and namedItem may answer null or a list of nodes. Both give an
  // empty array.
  function filesIn(form: HTMLFormElement): File[] {
    const field = form.elements.namedItem("files");
    return field instanceof HTMLInputElement ? [...(field.files ?? [])] : [];
  }

  async function photoIds(card: TaskCard, form: HTMLFormElement): Promise<string[]> {
    // Begins with the ids that wait already, also those from before a reload. The set keeps a file
    // from being named twice.
    const ids = new Set(asList((await present(card)).pendingPhotoIds).map(asText));
    demandCurrent(visit);
    for (const file of filesIn(form)) {
      ids.add(await aliasOf(card, file));
      // Kept after each file and before the visit is checked, so that the draft learns which files
      // are queued even if the dialog has closed or a later file fails.
      drafts.keepAll(form);
      demandCurrent(visit);
    }
    return [...ids];
  }

  const reason: Read = (_, fields) => ({ comment: fields.text("comment", "Добавьте причину в комментарий") });

  // "check" is left out because ticks have their own way through storeTick. act looks names up
  // among these keys, so whatever is missing here cannot be sent from a form.
  const reads: Readonly<Record<Exclude<TaskAction, "check">, Read>> = {
    take: () => ({}),
    comment: (_, fields) => ({ comment: fields.text("comment", "Введите комментарий") }),
    async attach(card, _, form) {
      // Files that were queued before a reload still wait for their command.
      must(filesIn(form).length || asList(card.latest.pendingPhotoIds).length, "Выберите файл или фото");
      return { photo_ids: await photoIds(card, form) };
    },
    async submit(card, fields, form) {
      const files = filesIn(form);
      // A waiting id says nothing here about its type, so one is enough. The demand comes before
      // photoIds, so that a refusal leaves no file queued.
      const hasPicture = files.some(({ type }) => PICTURE.test(type)) || asList(card.latest.pendingPhotoIds).length;
      must(!card.latest.need_photo || hasPicture, "Приложи хотя бы одно фото");
      return { photo_ids: await photoIds(card, form), comment: fields.text("comment") };
    },
    done: (_, fields) => ({ comment: fields.text("comment") }),
    return: reason,
    cancel: reason,
    reassign: (_, fields) => ({
      assignee_employee_id: fields.text("assignee", "Выберите сохранённого исполнителя"),
    }),
    async edit(card, fields) {
      const title = fields.text("title", "Введите название");
      // Composed against the task as it is now, not as opened: ticks queued meanwhile are part of
      // the present checklist.
      const checklist = composeChecklist(fields.exact("checklist"), (await present(card)).checklist ?? []);
      const extra = extraFieldsOf(card.opened).map((name) => [
        name,
        name === "need_photo" ? fields.checked(name) : fields.exact(name),
      ]);
      return { title, descr: fields.exact("descr"), checklist, ...Object.fromEntries(extra) };
    },
  };

  /** At once, for the dialog may be closed by now: what was sent must not come back as a draft. */
  function settle(action: TaskAction, form: HTMLFormElement): void {
    // Only what the command has carried is emptied: attach clears the files and leaves a
    // half-written comment, done clears the comment, submit clears both, take neither.
    const emptied = [
      action !== "take" && action !== "attach" && "comment",
      /^(attach|submit)$/.test(action) && "files",
    ];
    for (const field of [...form.elements].filter(isField)) {
      if (form.dataset.taskForm !== "work") takeAsDrawn(field);
      else if (emptied.includes(field.name)) field.value = "";
    }
    drafts.keepAll(form);
  }

  async function send(
    card: TaskCard,
    action: TaskAction,
    read: () => object | Promise<object>,
    stored?: () => void,
  ): Promise<boolean> {
    let hasMoved = false;
    // The form is read inside the queued work, so that a refused field is reported in the same way
    // as a failed write.
    const isStored = await visit.queue(async () => {
      const fields = await read();
      demandCurrent(visit);
      // The error is thrown on after the flag is set, since queue must still see the failure and
      // tell the person.
      await commandTask(subjectOf(card), action, fields).catch((error) => {
        hasMoved = errorMessage(error) === TASK_HAS_MOVED;
        throw error;
      });
      stored?.();
    });
    // While entries wait, the opened state stays as it is, by the same rule as in refresh.
    if (hasMoved && !card.waiting.length && visit.current()) {
      // The person has been told, and the next press has seen the task as it is by now.
      card.opened = card.latest;
      paint();
      drafts.keepAll(elementOf(card) ?? place);
    }
    return isStored;
  }

  async function act(name: string, button: HTMLElement): Promise<void> {
    const card = cardOf(button);
    const form = button.closest("form");
    const action = (Object.keys(reads) as (keyof typeof reads)[]).find((known) => known === name);
    if (!card || !form || !action) return;
    const read = () => {
      // The button is no submit, which a half typed date or time would hold up.
      demandFinished(form);
      return reads[action](card, fieldsOf(form), form);
    };
    await send(card, action, read, () => settle(action, form));
  }

  async function storeTick(card: TaskCard, index: number, done: boolean): Promise<void> {
    const isStored = await send(card, "check", () => ({ index, done }));
    // Only the newest wish for a box is settled. If it was ticked and unticked quickly, the first
    // store ends with true while the map says false, so the entry is left for the second store to
    // clear.
    if (card.ticks.get(index)?.done === done) {
      if (isStored) card.ticks.delete(index);
      else card.ticks.set(index, { done, isFailed: true });
    }
    if (visit.current()) paint();
  }

  /** Somebody goes down the list faster than the device stores. */
  function tick(place: string, box: HTMLInputElement): void {
    const card = cardOf(box);
    const { checked: done } = box;
    if (!card) return;
    // Noted before anything is stored, so that a repaint shows the box as the person left it. The
    // store waits its turn, because the visit allows one write at a time.
    card.ticks.set(Number(place), { done, isFailed: false });
    ticking = ticking.then(() => storeTick(card, Number(place), done));
  }

  bindActions(
    host,
    place,
    {
      click: { "task-act": act },
      change: { "task-check": (index, box) => box instanceof HTMLInputElement && tick(index, box) },
    },
    visit.signal,
  );
  // Enter in a field of one line.
  place.addEventListener("submit", (event) => event.preventDefault(), { signal: visit.signal });
  // What a card holds is built when it is first opened: a city has many tasks.
  place.addEventListener(
    "toggle",
    (event) => {
      const element = closest(event, "[data-saved-task]");
      // The toggle event does not bubble, so it is caught on the way down. There it also arrives
      // from elements inside a card, and only the card's own counts.
      const card = element === event.target && element ? cardOf(element) : undefined;
      if (!card || card.isOpen) return;
      // Never set back, so closing a card keeps its forms and what was typed in them, and later
      // toggles end at the check above.
      card.isOpen = true;
      paint();
    },
    { capture: true, signal: visit.signal },
  );

  return { refresh, paint };
}
