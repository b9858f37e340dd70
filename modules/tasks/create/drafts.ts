import type { Host } from "../../../contracts/host";
import { html } from "../../../lib/dom/html";
import { paint, paintStatus } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { newClientKey } from "../../../lib/net/client-key";
import { errorMessage } from "../../../lib/parse";
import { holdForm } from "../../../lib/screen/files/making";
import { offerDraft } from "../../../lib/screen/offered-draft";
import type { TaskDraft } from "./body";
import "./drafts.css";

/**
 * The device's drafts of a form for new tasks. One key names the draft, its files and the task that is made of it, so
 * sending a form again makes no second task.
 *
 *   const drafts = createTaskDrafts(host, form, { read, apply, … });
 *   drafts.begin(city);       // the form is empty
 *   await drafts.attach();    // it is known who may be chosen: the newest draft comes back if it has a title and nobody is typing
 *   drafts.save();            // after any change
 *   await drafts.clear(sent); // the task is in the outbox
 */

const KIND = "tasks";
const UNNAMED = "Незаконченная задача";
const LOADING = "Загружаем черновики…";

interface TaskDraftOptions {
  /** The chooser and its line go to the beginning of this element. */
  place: HTMLElement;
  read(): TaskDraft;
  /** Throws at a damaged draft, before it has changed anything. */
  apply(draft: Readonly<Record<string, unknown>>): void;
  /** Whether new tasks of that city may still be written in this form. */
  isValid(city: string): boolean;
  isSending(): boolean;
  /** The attachments of the form are others now. */
  filesChanged(): void;
  /** Why no other draft may be chosen now, or the empty text. */
  refusal?(): string;
}

type FileChange = (files: readonly File[]) => readonly File[];

interface Opening {
  city: string;
  key: string;
  holds(): boolean;
  defaults: TaskDraft;
  /** The fields as they were last stored or filled in. */
  known: string;
  edits: number;
  isReady: boolean;
  isPrefilled: boolean;
  files: readonly File[];
}

const asFile = (blob: Blob) => (blob instanceof File ? blob : new File([blob], "вложение", { type: blob.type }));

export function createTaskDrafts(host: Host, form: HTMLFormElement, options: TaskDraftOptions) {
  const device = globalThis.TarkelPWA;
  const box = Object.assign(document.createElement("section"), { className: "task-drafts", hidden: true });
  const chooser = Object.assign(document.createElement("select"), { className: "input" });
  const status = Object.assign(document.createElement("p"), { className: "note", role: "status" });
  paint(box, html`<label class="field"><span class="field-label">Черновики задач на телефоне</span></label>`);
  box.firstElementChild?.append(chooser);
  box.append(status);
  options.place.prepend(box);

  let opening: Opening | undefined;
  /** A draft is never read in the middle of its write, nor cleared before it. */
  let line: Promise<unknown> = Promise.resolve();
  /** The person's last choice. The chooser itself goes back to the present draft when that has been saved. */
  let chosen = "";

  const isCurrent = (own: Opening) => own === opening && own.holds() && options.isValid(own.city);
  const show = (text: string, isNews = false) => paintStatus(status, text, isNews);

  function inTurn(own: Opening, work: () => Promise<unknown>, trouble: (message: string) => string): Promise<unknown> {
    line = line
      .then(() => own.holds() && work())
      .catch((error) => isCurrent(own) && show(trouble(errorMessage(error)), true));
    return line;
  }

  function name(key: string, title = ""): void {
    const known = [...chooser.options].find(({ value }) => value === key);
    const option = known ?? new Option("", key);
    option.toggleAttribute("data-i18n-skip", title.trim() !== "");
    option.text = title.trim() || UNNAMED;
    if (!known) chooser.options[0]?.after(option);
  }

  async function storedFiles(key: string, files?: readonly File[]): Promise<readonly File[]> {
    const resources = await globals.offlineResources();
    if (!resources && files?.length) throw new Error("Вложения нельзя сохранить на устройстве");
    return (await resources?.taskDraftFiles(key, files && [...files]))?.map(asFile) ?? [];
  }

  function store(own: Opening): Promise<unknown> {
    const [key, draft] = [own.key, options.read()];
    own.known = JSON.stringify(draft);
    own.edits += 1;
    const { edits } = own;
    show("Сохраняем черновик на телефоне…");
    async function write(): Promise<void> {
      await device?.saveDeviceDraft(KIND, own.city, draft, key);
      if (!isCurrent(own)) return;
      name(key, draft.title);
      if (own.key !== key) return;
      chooser.value = key;
      // What was typed meanwhile is still on its way.
      if (own.edits === edits) show("Черновик и выбранные вложения сохранены на телефоне");
    }
    return inTurn(own, write, (message) => `Черновик не сохранён: ${message}`);
  }

  /** A press that has changed nothing makes no draft: it would take the newest one's place. */
  function save(): void {
    const own = opening;
    if (own && isCurrent(own) && !options.isSending() && JSON.stringify(options.read()) !== own.known) void store(own);
  }

  /** The form was filled in for a purpose: no draft takes its place, and it is none itself until somebody has changed it. */
  function prefilled(): void {
    const defaults = options.read();
    if (!opening || opening.edits || chooser.value) save();
    else Object.assign(opening, { defaults, known: JSON.stringify(defaults), isPrefilled: true });
  }

  async function restore(own: Opening, draft?: { clientKey: string; fields: Record<string, unknown> }): Promise<void> {
    options.apply(draft?.fields ?? own.defaults);
    own.known = JSON.stringify(options.read());
    own.key = draft?.clientKey ?? newClientKey();
    own.files = [];
    chooser.value = draft?.clientKey ?? "";
    const { key, edits } = own;
    const files = draft ? await storedFiles(key) : [];
    if (!isCurrent(own) || own.key !== key) return;
    own.files = files;
    options.filesChanged();
    if (own.edits === edits) show(draft ? `Черновик восстановлен · вложений: ${files.length}` : "", true);
  }

  function begin(city: string): void {
    const fence = device?.accessFence();
    const defaults = options.read();
    opening = {
      city,
      defaults,
      key: newClientKey(),
      known: JSON.stringify(defaults),
      edits: 0,
      isReady: false,
      isPrefilled: false,
      files: [],
      holds: () => fence?.holds() ?? false,
    };
    // It stands there from the beginning: coming later, it would push the fields down under the hand.
    box.hidden = !isCurrent(opening);
    show(LOADING);
    chooser.replaceChildren(new Option("Новая задача", ""));
    options.filesChanged();
  }

  async function attach(): Promise<void> {
    const own = opening;
    if (!own || own.isReady || !isCurrent(own) || options.isSending()) return;
    own.isReady = true;
    box.hidden = false;
    show(LOADING);
    async function list(): Promise<void> {
      const drafts = (await device?.listDeviceDrafts(KIND, own?.city ?? "")) ?? [];
      if (!own || !isCurrent(own)) return;
      for (const { clientKey, fields } of drafts.toReversed()) name(clientKey, String(fields.title ?? ""));
      if (options.isSending()) return;
      if (own.edits) void store(own);
      else if (own.isPrefilled) show("");
      else {
        const [newest] = drafts;
        // Without a title nobody sees that its people and its date are another task's: it waits to be chosen.
        const draft = String(newest?.fields.title ?? "").trim() ? newest : undefined;
        const restoring = restore(own, draft).catch((error) => show(errorMessage(error), true));
        // A template and the people, which no field holds, are chosen for the new task, too.
        const beginAnew = () => isCurrent(own) && !own.edits && void restore(own);
        offerDraft(form.querySelector<HTMLInputElement>("[name=title]"), beginAnew);
        await restoring;
      }
    }
    await inTurn(own, list, (message) => `Черновики недоступны: ${message}. Поля остаются в форме`);
  }

  async function choose(): Promise<void> {
    const own = opening;
    if (!own || !isCurrent(own) || options.isSending()) return;
    chosen = chooser.value;
    const [key, { edits }] = [chosen, own];
    const goBack = (text: string) => {
      chooser.value = [...chooser.options].some(({ value }) => value === own.key) ? own.key : "";
      show(text, true);
    };
    const refusal = options.refusal?.();
    if (refusal) return goBack(refusal);
    if (!key) return restore(own);
    async function bring(): Promise<void> {
      const draft = await device?.readDeviceDraft(KIND, own?.city ?? "", key);
      if (!own || !isCurrent(own) || options.isSending() || chosen !== key) return;
      if (own.edits !== edits) return goBack("Текущий ввод сохранён. Выберите черновик снова");
      if (!draft) return goBack("Черновик больше недоступен. Текущие поля сохранены");
      await restore(own, draft);
    }
    await inTurn(own, bring, (message) => message);
  }

  /** Stored before it shows. Rejects with the text for the person, and then nothing has changed. */
  function changeFiles(given: FileChange | Promise<FileChange>): Promise<void> {
    const own = opening;
    const { key } = own ?? {};
    const changing = line.then(async () => {
      const change = await given;
      if (!own?.holds() || !key || own.key !== key) return;
      const next = change(own.files);
      await storedFiles(key, next);
      if (own.key !== key) return;
      own.files = next;
      // Closed meanwhile, the form finds them with its draft.
      if (!isCurrent(own)) return;
      options.filesChanged();
      void store(own);
    });
    holdForm(form, changing);
    line = changing.catch(() => {});
    return changing;
  }

  /** Another window's newer draft under the same key survives. */
  async function clear(sent: TaskDraft): Promise<void> {
    const own = opening;
    if (!own) return;
    const { key, city } = own;
    async function remove(): Promise<void> {
      await device?.clearDeviceDraft(KIND, city, key, sent);
      if (own?.files.length) await storedFiles(key, []);
    }
    await inTurn(own, remove, (message) => `Задача принята; черновик не очищен: ${message}`);
  }

  chooser.addEventListener("change", () => void choose(), { signal: host.signal });
  for (const type of ["input", "change"]) {
    // Once the form's own listeners are through.
    form.addEventListener(type, (event) => event.target !== chooser && queueMicrotask(save), { signal: host.signal });
  }

  return {
    begin,
    attach,
    save,
    changeFiles,
    clear,
    prefilled,
    /** Stores what a script has filled in, as if somebody had typed it. */
    claim: () => opening && void store(opening),
    isCurrent: () => opening !== undefined && isCurrent(opening),
    get key() {
      return opening?.key ?? newClientKey();
    },
    get files(): readonly File[] {
      return opening?.files ?? [];
    },
  };
}

export type TaskDrafts = ReturnType<typeof createTaskDrafts>;
