// The files that prove one payment: list, add, delete. One dialog of the page, opened for one payment at a time.
import type { Html } from "../../contracts/html";
import type { ReceiptCollection, ReceiptFile, ReceiptsRequest, ReceiptTarget } from "../../contracts/receipts";
import { closest } from "../../lib/dom/dom";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { patch } from "../../lib/dom/patch";
import { dottedDate } from "../../lib/domain/dates";
import { parseCollection, uploadKey } from "../../lib/domain/receipts";
import { expose, globals } from "../../lib/globals";
import { accepted, readJson, sendJson, UPLOAD_LIMIT_MS, withQuery } from "../../lib/net/api";
import { newClientKey } from "../../lib/net/client-key";
import { server } from "../../lib/net/direct";
import { errorMessage } from "../../lib/parse";

const { elements, state } = globals;

/**
 * 20 971 520 bytes. A file of exactly this size still passes, as only a larger one is refused.
 */
const MAX_FILE_BYTES = 20 * 1024 * 1024;
const FILE_TYPES = ["image/png", "image/jpeg", "application/pdf"];

/** A file keeps its key through every attempt, so that a lost answer never attaches it twice. */
interface WaitingFile {
  file: File;
  clientKey: string;
  /**
   * Empty while nothing is wrong. Otherwise the flaw found on adding or the last failed attempt,
   * kept until the file gets through, is dropped or fails anew.
   */
  error: string;
}

interface Session {
  request: ReceiptsRequest;
  /**
   * Missing until the first list arrives. A later listing that fails leaves the previous one in
   * place.
   */
  listed?: ReceiptCollection;
  waiting: WaitingFile[];
  /** The running operations, one after another. */
  work: Promise<void>;
  /**
   * A count and not a flag, since operations queue up: with two of them, the end of the first
   * leaves 1 and the buttons stay disabled.
   */
  running: number;
  error: string;
}

/** By payment: files that did not get through are still there when the dialog is opened again. */
const sessions = new Map<string, Session>();
/**
 * Set on opening and kept after closing, so an operation that ends later still repaints the
 * dialog's body.
 */
let shown: Session | undefined;

/**
 * A shipment has an address of its own. The other kinds share one and are told apart by `kind`
 * among the parameters.
 */
function endpointOf({ kind, city, date }: ReceiptTarget): { path: string; params: Record<string, string> } {
  return kind === "shipment"
    ? { path: "/api/shipment-receipt", params: { city, date } }
    : { path: "/api/regional-salary-receipt", params: { city, date, kind } };
}

/**
 * The order decides: a running upload hides an error, and an error hides the check and the count.
 * An empty list is still a result and reads «Прикреплено: 0».
 */
function statusText({ error, running, listed, request }: Session): string {
  if (state.receiptUploadByKey[uploadKey(request)] === "uploading") return "Загружаем чек…";
  if (error) return error;
  if (running || !listed) return "Проверяем чеки…";
  if (listed.missing) return `Старых файлов недоступно: ${listed.missing}. Сохранённые привязки не удалены.`;
  return `Прикреплено: ${listed.items.length}`;
}

function fileHtml({ request, running }: Session, file: ReceiptFile): Html {
  const { path, params } = endpointOf(request);
  const address = withQuery(path, { ...params, fileId: file.id });
  const name = html`<span data-i18n-skip>${file.name || "Чек"}</span>`;
  const preview = file.isImage
    ? html`<img src="${address}" alt="" loading="lazy">`
    : html`<span class="chip">PDF</span>`;
  // A missing file loses its link and preview but keeps its delete button, so its entry can still
  // be removed.
  return html`<li data-key="${file.id}">
    ${file.missing ? html`<span class="muted">${name} · файл недоступен</span>` : html`<a href="${address}" target="_blank" rel="noopener"${file.isImage && html` data-receipt-photo="${file.name}"`}>${preview}${name}</a>`}
    ${request.canDelete && html`<button class="btn btn-quiet btn-icon" type="button" data-receipt-delete="${file.id}" aria-label="Удалить ${file.name || "чек"}"${running > 0 && html` disabled`}>${icon("trash-2")}</button>`}
  </li>`;
}

function waitingHtml({ running }: Session, { file, clientKey, error }: WaitingFile): Html {
  return html`<li class="is-local" data-key="${clientKey}">
    <span><span data-i18n-skip>${file.name}</span>${error && html` · <span class="tone-bad">${error}</span>`}</span>
    <button class="btn btn-quiet btn-icon" type="button" data-receipt-drop="${clientKey}" aria-label="Убрать из загрузки"${running > 0 && html` disabled`}>${icon("x")}</button>
  </li>`;
}

function dialogHtml(session: Session): Html {
  const { request, listed, waiting } = session;
  // Taken from the count of operations, queued ones included, so it holds until the last of them
  // has ended.
  const busy = session.running > 0 && html` disabled`;
  return html`<div class="dialog-head">
      <div>
        <h2 class="title">${request.kind === "shipment" ? "Чеки отправки" : "Чеки выплаты регионалу"}</h2>
        <p class="caption">${globals.currentCityTitle()} · ${dottedDate(request.date)}</p>
      </div>
      <button class="btn btn-quiet btn-icon" type="button" data-dialog-dismiss aria-label="Закрыть">${icon("x")}</button>
    </div>
    <p class="note">До 10 чеков · PNG, JPEG или PDF · до 20 МБ каждый</p>
    <p class="receipts-status${session.error && " tone-bad"}" role="status">${statusText(session)}</p>
    <ul class="receipt-files">${listed?.items.map((file) => fileHtml(session, file))}${waiting.map((entry) => waitingHtml(session, entry))}</ul>
    <div class="actions">
      <button class="btn" type="button" data-key="refresh" data-receipts-refresh${busy}>Обновить</button>
      ${request.canAttach && sendable(session).length > 0 && html`<button class="btn" type="button" data-key="retry" data-receipts-retry${busy}>Повторить оставшиеся</button>`}
      ${request.canAttach && html`<button class="btn btn-main" type="button" data-key="add" data-receipts-add${busy}>Добавить чеки</button>`}
    </div>`;
}

function repaint(): void {
  if (shown) patch(elements.receiptsDialogBody, dialogHtml(shown));
  // Each opener is told, not just the one on show: uploads of a payment whose dialog was left go
  // on and change its state.
  for (const { request } of sessions.values()) request.onChange();
}

async function list(session: Session): Promise<void> {
  const { path, params } = endpointOf(session.request);
  const reply = accepted(await readJson(server, path, params), "Не удалось проверить чеки");
  // Thrown before `listed` is replaced, so an odd reply does not wipe out the list that is already
  // known.
  if (!Array.isArray(reply.items)) throw new Error("Сервер не подтвердил список чеков. Обнови данные.");
  session.listed = parseCollection(reply);
  session.request.onListed(session.listed);
}

/** Every operation ends with a fresh list: only the server knows what an unanswered request did. */
function run(session: Session, change?: () => Promise<void>): Promise<void> {
  // Keeps the first failure only. If a deletion fails and the listing after it fails too, the
  // person reads about the deletion.
  const keepError = (error: unknown) => {
    session.error ||= errorMessage(error, "Не удалось проверить чеки");
  };
  // Counted and painted before the queue is joined, so the buttons are disabled at once even if
  // earlier work has yet to finish.
  session.running++;
  session.error = "";
  repaint();
  // Both steps catch their own failures, so one failed operation neither stops the listing after
  // it nor blocks the next in the queue. Without the chain, two operations could overlap and an
  // older list could land last.
  session.work = session.work.then(async () => {
    await change?.().catch(keepError);
    await list(session).catch(keepError);
    session.running--;
    repaint();
  });
  return session.work;
}

/**
 * The reader gives a data URL, and all up to its first comma is cut off:
 * «data:image/png;base64,AAAA» becomes «AAAA».
 */
function readBase64(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ""));
    reader.onerror = () => reject(new Error("Не удалось прочитать файл"));
    reader.readAsDataURL(file);
  });
}

/**
 * An empty text means that the file may be sent. The type is judged first, so a large file of a
 * wrong type is told about its type.
 */
function flawOf(file: File): string {
  if (!FILE_TYPES.includes(file.type)) return "Только PNG, JPG или PDF";
  return file.size > MAX_FILE_BYTES ? "Файл больше 20 МБ" : "";
}

/**
 * Judged by the file itself and not by its `error`: one that failed on the way can be sent again,
 * while one of a wrong type or size never is.
 */
function sendable({ waiting }: Session): WaitingFile[] {
  return waiting.filter(({ file }) => !flawOf(file));
}

/**
 * Files that can't be sent at all leave no mark on the payment. They only stay in the dialog's
 * list until they are dropped.
 */
function markUnsentFiles(session: Session): void {
  const key = uploadKey(session.request);
  if (sendable(session).length) state.receiptUploadByKey[key] = "error";
  else delete state.receiptUploadByKey[key];
}

async function upload(request: ReceiptsRequest, { file, clientKey }: WaitingFile): Promise<void> {
  const { path, params } = endpointOf(request);
  // The file travels as base64 within JSON, which adds a third: 20 MB make about 28 million
  // characters.
  const body = { ...params, name: file.name, type: file.type, dataBase64: await readBase64(file), clientKey };
  accepted(await sendJson(server, "POST", path, body, UPLOAD_LIMIT_MS), "Не удалось загрузить чек");
}

async function uploadWaiting(session: Session): Promise<void> {
  state.receiptUploadByKey[uploadKey(session.request)] = "uploading";
  // Goes over a list made at the start, so replacing `waiting` inside the loop skips nothing.
  // Files go one by one, and a failure is written to its own entry while the rest go on.
  for (const entry of sendable(session)) {
    repaint();
    try {
      await upload(session.request, entry);
      session.waiting = session.waiting.filter((other) => other !== entry);
    } catch (error) {
      entry.error = errorMessage(error, "Не удалось загрузить чек");
    }
  }
  markUnsentFiles(session);
}

function addFiles(files: readonly File[]): void {
  const session = shown;
  if (!session?.request.canAttach || !files.length) return;
  session.waiting.push(...files.map((file) => ({ file, clientKey: newClientKey(), error: flawOf(file) })));
  // Files added during an upload are not in that pass. They wait for this queued one, which also
  // tries again those that failed before.
  run(session, () => uploadWaiting(session));
}

async function deleteFile(session: Session, fileId: string): Promise<void> {
  const question = "Удалить чек? Это подтверждение перевода.";
  // Asked before the queue is joined: a refusal leaves no operation behind.
  if (!(await globals.askConfirm(question, { danger: true, okLabel: "Удалить" }))) return;
  const { path, params } = endpointOf(session.request);
  await run(session, async () => {
    accepted(await sendJson(server, "DELETE", path, { ...params, fileId }), "Не удалось удалить чек");
  });
}

async function openReceiptsDialog(request: ReceiptsRequest, intent: "see" | "attach" | "delete"): Promise<void> {
  const key = uploadKey(request);
  const session = sessions.get(key) ?? { request, waiting: [], work: Promise.resolve(), running: 0, error: "" };
  // A payment opened again keeps its waiting files, its list and its queue, but takes the new
  // request with its rights and callbacks.
  sessions.set(key, Object.assign(session, { request }));
  shown = session;
  const listing = run(session);
  elements.receiptsDialog?.showModal();
  // Clicked before anything is awaited, because browsers open a file picker only shortly after a
  // person's own action.
  if (intent === "attach") elements.receiptsFileInput?.click();
  await listing;
  // Of several files the person picks the one to delete in the list.
  const [only, ...others] = session.listed?.items ?? [];
  // Goes straight to the question only if the fresh list has exactly one file and the dialog was
  // not closed meanwhile.
  if (intent === "delete" && only && !others.length && elements.receiptsDialog?.open)
    await deleteFile(session, only.id);
}

function handleClick(event: Event): void {
  const session = shown;
  const marks = closest(event, "button")?.dataset;
  if (!session || !marks) return;
  // The first marks carry no value, so their presence is tested. The last two hold an id and are
  // tested by value.
  if ("receiptsAdd" in marks) elements.receiptsFileInput?.click();
  else if ("receiptsRefresh" in marks) run(session);
  else if ("receiptsRetry" in marks) run(session, () => uploadWaiting(session));
  else if (marks.receiptDelete) deleteFile(session, marks.receiptDelete);
  else if (marks.receiptDrop) {
    // Dropping asks nothing of the server, so it goes past `run` and has to update the payment's
    // mark and the page itself.
    session.waiting = session.waiting.filter(({ clientKey }) => clientKey !== marks.receiptDrop);
    markUnsentFiles(session);
    repaint();
  }
}

/** A click with a key held down still opens the photo in a tab of its own, as any PDF does. */
function showPhoto(event: MouseEvent): void {
  const link = closest<HTMLAnchorElement>(event, "[data-receipt-photo]");
  if (!link || event.ctrlKey || event.metaKey || event.shiftKey) return;
  // Keeps the link from opening its tab, as the photo is shown in the page's viewer.
  event.preventDefault();
  globals.openMediaLightbox(link.href, link.dataset.receiptPhoto);
}

/**
 * To be called once: a second call would add the unnamed listeners again, and each file dropped or
 * pasted would be attached twice.
 */
function wireReceiptsDialog(): void {
  const { receiptsDialog: dialog, receiptsFileInput: input } = elements;
  dialog?.addEventListener("click", handleClick);
  dialog?.addEventListener("click", showPhoto);
  // Without this the browser does not let the dialog be a place to drop on, and no drop event
  // comes.
  dialog?.addEventListener("dragover", (event) => event.preventDefault());
  dialog?.addEventListener("drop", (event) => {
    event.preventDefault();
    addFiles([...(event.dataTransfer?.files ?? [])]);
  });
  // On the document: a button that was disabled during an upload has dropped the focus out of the dialog.
  document.addEventListener("paste", (event) => {
    if (!dialog?.open) return;
    event.preventDefault();
    addFiles([...(event.clipboardData?.files ?? [])]);
  });
  input?.addEventListener("change", () => {
    addFiles([...(input.files ?? [])]);
    // Cleared so that choosing the same file again counts as a change. The files are copied into
    // an array first, since clearing empties the input's own list.
    input.value = "";
  });
}

expose({ openReceiptsDialog, wireReceiptsDialog });
