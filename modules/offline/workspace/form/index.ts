import { warnOnFailure } from "../../../../lib/async";
import { html } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { paintStatus, paintText } from "../../../../lib/dom/paint";
import { errorMessage } from "../../../../lib/parse";
import { clearProblem, isField, showProblem } from "../../../../lib/screen/form-fields";
import type { Desk, Section } from "../desk";
import { captureAccess } from "../saved-dialog";
import { fieldsHtml, fileFieldHtml, valuesOf } from "./controls";
import type { FormDesign, OpenForm } from "./design";
import { beginWith, begunAgain, type Fate, type FormDraft, readDraft } from "./draft";
import { fileLine } from "./files";
import { engine, enqueue, isBehindOwn, newKey, prepare } from "./proposal";

const FATES = {
  queued: "Предложение сохранено · результат смотрите в очереди",
  confirmed: "Сервер подтвердил изменение",
  removed: "Нужна сверка · исходное предложение сохранено",
};

const REFUSED = FATES.removed;

async function fateOf(desk: Desk, clientKey: string): Promise<Fate> {
  const { pending, confirmed } = await desk.rows();
  const isIt = ({ body }: { body: { clientKey?: unknown } }) => body.clientKey === clientKey;
  if (pending.some(isIt)) return "queued";
  return confirmed.some(isIt) ? "confirmed" : "removed";
}

const REREAD_MS = 5000;

interface Place {
  desk: Desk;
  block: HTMLElement;
  section: Section;
  design: FormDesign;
}

/** One form in its open block. What is typed is on the device before it is sent anywhere. */
function mountForm(place: Place, begun: FormDraft, fate?: Fate): void {
  const { desk, block, section, design } = place;
  const { fields = [], files: fileRule, key } = design;
  let draft = begun;
  let writes: Promise<unknown> = Promise.resolve();
  let isSending = false;

  const form = Object.assign(document.createElement("form"), { className: "form offline-form", noValidate: true });
  form.innerHTML = html`${fieldsHtml(fields, draft)}${fileRule && fileFieldHtml(fileRule)}
    <p class="note" data-file-line></p>
    <p class="note" role="status"></p>
    <div class="toolbar"><button class="btn btn-main" type="submit"></button></div>`.markup;
  const submit = form.querySelector("button");
  const status = form.querySelector("[role=status]");
  function say(text: string, isProblem = false, isNews = true): void {
    paintStatus(status, text, isNews);
    status?.classList.toggle("tone-bad", isProblem);
  }

  function sayFiles(isKept: boolean): void {
    if (fileRule) paintText(form.querySelector("[data-file-line]"), fileLine(fileRule, draft.files, isKept));
  }

  function showState(): void {
    // What is typed while it is being stored would be shown as sent.
    for (const control of [...form.elements].filter(isField)) control.disabled = draft.isPending || isSending;
    paintText(submit, draft.isPending ? "В очереди" : "Сохранить для отправки");
    submit?.toggleAttribute("disabled", draft.isPending || isSending || !desk.writable());
  }

  const store = () => engine().saveDraft(key, draft, section.expiresAt);

  /** From another tab, which shows the same draft. Sent from both, a payout would be paid twice. */
  async function isSentElsewhere(): Promise<boolean> {
    const { clientKey } = readDraft(await engine().getDraft(key)) ?? {};
    return clientKey !== undefined && (await fateOf(desk, clientKey)) !== "removed";
  }

  async function storeEdit(edit: FormDraft): Promise<void> {
    if (!desk.writable()) return;
    try {
      if (await isSentElsewhere()) return desk.render();
      await engine().saveDraft(key, edit, section.expiresAt);
      if (desk.current() && draft === edit) say("Черновик сохранён на устройстве", false, false);
    } catch (error) {
      if (desk.current()) say(`${errorMessage(error)} · ввод остаётся в форме`, true);
    }
  }

  /** An edit makes another proposal of it: key and prepared body go. */
  function edited(files = draft.files): void {
    const { start, current } = draft;
    const edit = { fields: valuesOf(form, fields), start, files, current };
    draft = edit;
    writes = writes.then(() => storeEdit(edit));
  }

  function chosen({ target }: Event): void {
    if (!fileRule || !(target instanceof HTMLInputElement) || target.type !== "file") return;
    const files = [...(target.files ?? [])];
    const [limit = Number.POSITIVE_INFINITY, problem = ""] = fileRule.limit ?? [];
    if (files.some(({ size }) => size > limit)) {
      target.value = "";
      say(problem, true);
      return;
    }
    edited(files);
    sayFiles(false);
  }

  /** Whoever closes the workspace right after the press has still made the proposal. */
  async function send(): Promise<void> {
    const mayGoOn = captureAccess();
    draft = { ...draft, clientKey: draft.clientKey ?? newKey(design.operation) };
    await writes;
    if (await isSentElsewhere()) return desk.render();
    if (await isBehindOwn(desk, section, design, draft.current)) throw new Error(design.waitsForOwn?.[1]);
    await store();
    draft = { ...draft, ...(await prepare(design, draft)) };
    if (!mayGoOn()) return;
    await store();
    if (!mayGoOn()) return;
    const clientKey = await enqueue(design, section, draft);
    draft = { ...draft, clientKey, isPending: true };
    // The key alone already tells a later form that the proposal is in the outbox.
    warnOnFailure("[offline] a queued form was not marked as such", store);
    if (!desk.current()) return;
    desk.waiting.set(clientKey, openForm);
    say("Сохранено в очереди · ждёт подтверждения сервера");
  }

  async function submitted(event: Event): Promise<void> {
    event.preventDefault();
    if (isSending || draft.isPending || !desk.writable()) return;
    clearProblem(form);
    const empty = [...form.elements].filter(isField).find((field) => field.required && !field.value.trim());
    if (empty) return showProblem(form, "Заполни это поле", empty.name);
    isSending = true;
    showState();
    try {
      await send();
    } catch (error) {
      if (desk.current()) say(`${errorMessage(error)} · исходная форма сохранена`, true);
    }
    isSending = false;
    if (!desk.current()) return;
    showState();
    desk.queueChanged();
  }

  /** Empty, and on what the server has made of the last one: a payout that still stood there would be made twice. */
  async function startNext(next: HTMLButtonElement): Promise<void> {
    // A second press would draw the form at once, and the end of the first one again, while a sum is typed into it.
    next.disabled = true;
    try {
      await engine().saveDraft(key, null, section.expiresAt);
      await hasReadAnew(desk, section, draft.clientKey);
      if (desk.current()) desk.render();
    } catch (error) {
      next.disabled = false;
      desk.message(errorMessage(error));
    }
  }

  const openForm: OpenForm = {
    confirm(text = "Сервер подтвердил изменение. Обновите сохранённый раздел.") {
      say(text);
      paintText(submit, "Сервер подтвердил");
      if (form.querySelector("[data-next]")) return;
      const next = Object.assign(document.createElement("button"), { type: "button", className: "btn" });
      next.textContent = "Новая правка";
      next.toggleAttribute("data-next");
      next.addEventListener("click", () => void startNext(next));
      submit?.after(next);
    },
    refuse: () => say(REFUSED, true),
    reopen: desk.render,
  };

  form.addEventListener("input", ({ target }) => {
    if (!(target instanceof HTMLInputElement) || target.type !== "file") edited();
  });
  form.addEventListener("change", chosen);
  form.addEventListener("submit", submitted);
  sayFiles(true);
  showState();
  if (fate) say(FATES[fate], fate === "removed");
  if (fate === "confirmed") openForm.confirm(FATES.confirmed);
  if (fate === "queued" && draft.clientKey) desk.waiting.set(draft.clientKey, openForm);
  block.append(form);
}

/** What the server holds by now may not be on the device yet. Asked once per cause; without a network the saved copy serves. */
async function hasReadAnew({ reread }: Desk, { path }: Section, cause = path): Promise<boolean> {
  if (reread.has(cause) || !navigator.onLine) return false;
  reread.add(cause);
  const signal = AbortSignal.timeout(REREAD_MS);
  const isRead = await engine()
    .read(path, { signal })
    .then(
      ({ ok }) => ok,
      () => false,
    );
  return isRead && engine().whenReadSaved(path);
}

/** In the outbox a proposal stands without the card that its form was in. */
function namedFully(design: FormDesign, subject: string | null): FormDesign {
  return !subject || design.title.includes(subject) ? design : { ...design, title: `${design.title} · ${subject}` };
}

/**
 * Adds the collapsed block of one form. Its draft is read and its controls are built when the block is first opened:
 * a day of 500 checks has a thousand forms.
 */
export function addForm(desk: Desk, parent: Element, section: Section, design: FormDesign): void {
  const block = Object.assign(document.createElement("details"), { className: "offline-offer" });
  block.innerHTML = html`<summary>${design.title}${icon("chevron-down")}</summary>`.markup;
  let isBuilt = false;

  async function build(): Promise<void> {
    isBuilt = true;
    const draft = readDraft(await engine().getDraft(design.key));
    const fate = draft?.clientKey ? await fateOf(desk, draft.clientKey) : undefined;
    if (!desk.current()) return block.remove();
    const place = { desk, block, section, design: namedFully(design, parent.getAttribute("data-subject")) };
    const begun = beginWith(design, draft);
    if (fate && fate !== "removed") return mountForm(place, { ...begun, isPending: true }, fate);
    // A prepared proposal that never reached the outbox is sent again as it stands.
    if (!draft?.isPending) {
      const isBehind = await isBehindOwn(desk, section, design, begun.current);
      // The read that follows a confirmation may have failed.
      if (isBehind && (await hasReadAnew(desk, section))) return desk.render();
      return mountForm(place, draft && isBehind ? begunAgain(design, draft) : begun);
    }
    if (await hasReadAnew(desk, section, draft.clientKey)) return desk.render();
    mountForm(place, begunAgain(design, draft), fate);
  }

  async function show(): Promise<void> {
    if (isBuilt) return;
    try {
      await build();
    } catch (error) {
      // What is not read might be a proposal that already waits: no empty form in its place.
      isBuilt = false;
      block.open = false;
      if (desk.current()) desk.message(errorMessage(error));
    }
  }

  function toggled(): void {
    if (!block.open) return void desk.opened.delete(design.key);
    desk.opened.add(design.key);
    void show();
  }

  block.addEventListener("toggle", toggled);
  parent.append(block);
  if (!desk.opened.has(design.key)) return;
  block.open = true;
  desk.building.push(show());
}
