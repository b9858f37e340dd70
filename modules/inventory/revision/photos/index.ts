// The photos of a stock-take: the month's gallery, or the proof of one line.
import type {
  InventoryBinary,
  InventoryRevision,
  InventoryRevisionLine,
  RevisionPhotosReply,
} from "../../../../contracts/inventory";
import type { Reply } from "../../../../contracts/reply";
import { dotted } from "../../../../lib/dom/dotted";
import { findElements } from "../../../../lib/dom/elements";
import { html, typed } from "../../../../lib/dom/html";
import { paint, paintText } from "../../../../lib/dom/paint";
import { patch } from "../../../../lib/dom/patch";
import { monthLabelRu } from "../../../../lib/domain/calendar";
import { globals } from "../../../../lib/globals";
import { withQuery } from "../../../../lib/net/api";
import { asText, errorMessage } from "../../../../lib/parse";
import { bindActions } from "../../../../lib/screen/actions";
import { tellEnding } from "../../../../lib/screen/ending";
import { downloadFile } from "../../../../lib/screen/files/download";
import { bindFileIntake } from "../../../../lib/screen/files/intake";
import { createModal } from "../../../../lib/screen/modal";
import { isFailed, report } from "../../../../lib/screen/outcome";
import { createRead } from "../../../../lib/screen/read";
import type { Inventory, Part } from "../../context";
import { createCopies, showCopy } from "../../frame/device-copies";
import {
  dropUploadDraft,
  newUploadDraft,
  readUploadDraft,
  saveUploadDraft,
  type Target,
  type UploadDraft,
} from "./upload-draft";
import { galleryHtml, PHOTOS_PATH } from "./view";

/**
 * One opening of the dialog. Each call of open makes a new object, so after an await a comparison
 * by identity tells whether the same opening is still on screen. Only rest and isUploading change
 * later.
 */
interface Opened extends Target {
  /** Of the line; empty for the gallery. */
  name: string;
  isReadOnly: boolean;
  /** An upload that was cut short. */
  rest?: UploadDraft;
  /**
   * Raised before the first await of upload, so a second upload into the same opening is turned
   * away.
   */
  isUploading: boolean;
  /**
   * Taken from host.capture() at the opening and asked again before each write.
   */
  isCurrent(): boolean;
}

/**
 * What a line passes to open. Its isReadOnly can only lock: a missing right to write or a finished
 * revision locks the dialog whatever it says.
 */
interface LinePhotos {
  revision: InventoryRevision;
  line: InventoryRevisionLine;
  isReadOnly: boolean;
}

const CAPTION = "Добавить фото склада";

/**
 * One dialog serves both the gallery and single lines, and its functions share the variable
 * opened. Opening fills it, loads the month's list and looks for an unfinished upload; uploading
 * and deleting then start from confirmedList, which insists on both the opening and the list.
 */
export function createPhotos(inventory: Inventory) {
  const { host } = inventory;
  const elements = findElements({
    invAuditPhotosDialog: "dialog",
    invAuditPhotosTitle: "element",
    invAuditPhotosCount: "element",
    invAuditPhotosNotice: "element",
    invAuditPhotosBody: "element",
    invAuditPhotosOfflineView: "element",
    invAuditPhotosWaiting: "element",
    invAuditPhotosCaption: "element",
    invAuditPhotosInput: "input",
  });
  const { invAuditPhotosDialog: dialog, invAuditPhotosInput: chooser } = elements;
  const caption = elements.invAuditPhotosCaption;
  // Undefined while the dialog is closed.
  let opened: Opened | undefined;

  function closed(): void {
    // Goes first, so that work still under way finds its opening gone and repaint does nothing.
    opened = undefined;
    read.clear();
    paint(elements.invAuditPhotosOfflineView, html``);
  }

  const modal = createModal(host, dialog, { closed });
  const readPath = ({ city, month }: Target) => withQuery(PHOTOS_PATH, { city, month });

  function parse(reply: Reply): RevisionPhotosReply {
    const list = reply as unknown as RevisionPhotosReply;
    // A reply counts only for the city and month now open: July's list that is parsed while June
    // is open becomes an error instead of June's photos. offlineCurrent is required too, since new
    // drafts take it as their base.
    if (list.city === opened?.city && list.month === opened.month && list.offlineCurrent) return list;
    throw new Error("Не подтверждён исходный месяц ревизии");
  }

  const copies = createCopies(repaint);
  // Reads the whole month even for a single line; repaint narrows it down.
  const read = createRead<RevisionPhotosReply>(host, {
    url: () => opened && readPath(opened),
    parse,
    // The list is drawn without waiting for the search for device copies. copies was given repaint
    // as its callback.
    paint(list) {
      repaint();
      void copies.look(list?.binaryFiles);
    },
    notice: () => elements.invAuditPhotosNotice,
    failure: "Фото ревизии не загрузились",
  });

  const isHere = ({ auditId, lineId }: Pick<Target, "auditId" | "lineId">) =>
    opened !== undefined && (opened.lineId === null || (lineId === opened.lineId && auditId === opened.auditId));

  function waitingNames({ city, month }: Target): string[] {
    // Narrows the outbox to this city's photo uploads, then to the month and line on screen.
    // Entries in any state but "waiting" are not shown as waiting.
    return inventory.writes().flatMap(({ state, body }) => {
      const isOwn = body.offlineOperation === "inventory.audit_photo_upload" && body.expectedCity === city;
      const isShown = isOwn && body.month === month && isHere(body as unknown as Target);
      return isShown && state === "waiting" ? [asText(body.name)] : [];
    });
  }

  function repaint(): void {
    if (!opened) return;
    const { data: list } = read;
    const { name, month, isReadOnly, rest, isUploading } = opened;
    // The list covers the month, so the count in the header is of the filtered photos: two for a
    // line that has two, however many the month holds.
    const photos = list?.items.filter(isHere) ?? [];
    patch(
      elements.invAuditPhotosTitle,
      name ? dotted(["Фото", typed(name)]) : dotted(["Фото ревизии", monthLabelRu(month)]),
    );
    // Until a list is there, the number is left out and the body stays empty, so an unread month
    // is not presented as one without photos.
    patch(elements.invAuditPhotosCount, dotted([...(list ? [`${photos.length} фото`] : []), monthLabelRu(month)]));
    // While an upload runs, its own draft is not offered for resuming.
    const gallery = { photos, waiting: waitingNames(opened), hasRest: Boolean(rest) && !isUploading, isReadOnly };
    patch(elements.invAuditPhotosBody, list ? galleryHtml({ list, kept: copies.kept, ...gallery }) : html``);
    chooser.closest("label")?.toggleAttribute("hidden", isReadOnly);
  }

  async function findRest(): Promise<void> {
    const asked = opened;
    if (!asked || asked.isReadOnly) return;
    const rest = await readUploadDraft(asked);
    // Reading the draft takes time. If the dialog was closed or reopened, the answer belongs to
    // another opening; if an upload has begun, it calls findRest itself at its end.
    if (opened !== asked || asked.isUploading) return;
    // Also set when nothing was found, which takes the offer to resume away.
    asked.rest = rest;
    repaint();
  }

  /** Without a line, the whole stock's of the month in which the city is counted now. */
  function open(about?: LinePhotos, month = host.city.businessDate().slice(0, 7)): void {
    // Without a city nothing opens, because the read path, the draft's key and the writes are
    // built from it.
    const city = host.city.code();
    if (!city) return;
    const [revision, line] = [about?.revision, about?.line];
    const isReadOnly = !inventory.mayWrite() || about?.isReadOnly === true || revision?.status === "done";
    // A fresh object even for the same line, so that work left from an earlier opening does not
    // take this one for its own. A revision's month goes before the month argument.
    opened = {
      city,
      month: revision?.month ?? month,
      name: line?.name ?? "",
      auditId: revision?.id ?? null,
      lineId: line?.id ?? null,
      isReadOnly,
      isUploading: false,
      isCurrent: host.capture(),
    };
    // Set before the call below, which is given nothing but the element.
    Object.assign(elements.invAuditPhotosWaiting.dataset, { entityPrefix: PHOTOS_PATH, unconfirmedOnly: "", city });
    void globals.renderWaitingActions(elements.invAuditPhotosWaiting);
    // Painted before the dialog is shown, so it opens under its own title and not the previous
    // one. The list and the draft are then fetched side by side.
    repaint();
    modal.open();
    void read.load();
    void findRest();
  }

  /** What a write stands on. */
  function confirmedList(): { about: Opened; list: RevisionPhotosReply } {
    // Both are needed: the list supplies the expiry, the upload targets and the base of a write,
    // and the opening must still belong to the same account and city.
    const { data: list } = read;
    if (!opened?.isCurrent() || !list)
      throw new Error("Аккаунт, город или исходная ревизия изменились. Откройте фотографии заново");
    return { about: opened, list };
  }

  // Shared by upload and deletion, so both carry one entityKey per city and month. remove replaces
  // "only", which works because it names it after the spread.
  const command = ({ city, month }: Target) => ({
    city,
    entityKey: `inventory-audit-files:${city}:${month}`,
    readPath: readPath({ city, month } as Target),
    ...({ only: "queue" } as const),
  });

  /** What has not reached the outbox stays in the draft. Answers the last one's key. */
  async function queueAll(about: Opened, draft: UploadDraft, expiresAt: number): Promise<string> {
    // Taken from the draft, not from the opening, so a resumed upload goes where it was first
    // meant to.
    const { files, clientKeys, city, month, auditId, lineId } = draft;
    // Starts where the draft stopped: with index 1 of two files, only the second is sent.
    for (let index = draft.index; index < files.length; index++) {
      const [file, key] = [files[index], clientKeys[index]];
      if (!file || !key) break;
      // Asked again for each file, since sending the one before took time. Files already queued
      // stay queued.
      if (opened !== about || !about.isCurrent())
        throw new Error("Аккаунт или исходная ревизия изменились. Черновик сохранён");
      paintText(caption, `Сохраняю ${index + 1}/${files.length}…`);
      const name = file.name || "Фото ревизии";
      // The key was fixed with the draft. If the page dies after this call and before the index is
      // saved, the repeated send carries the same key.
      const outcome = await inventory.send({
        ...command(draft),
        operation: "inventory.audit_photo_upload",
        path: PHOTOS_PATH,
        title: name,
        key,
        body: { city, month, auditId, lineId, name, mime: file.type, data: file },
        current: draft.current,
      });
      if (outcome.kind !== "queued")
        throw new Error(isFailed(outcome) ? outcome.message : "Не удалось сохранить фото в очереди");
      // Moves on only after the outbox has the file, and is saved before the next one starts, so
      // the draft never counts a file that was not queued.
      draft.index = index + 1;
      await saveUploadDraft(draft, expiresAt);
    }
    return clientKeys.at(-1) ?? "";
  }

  /** Without files the saved draft goes on. True when nothing of it is left. */
  async function upload(files?: readonly File[]): Promise<boolean> {
    const { about, list } = confirmedList();
    if (about.isReadOnly) throw new Error("Историческая ревизия доступна только для чтения");
    // False keeps the chosen files in the chooser: take empties it only on true.
    if (about.isUploading) return false;
    about.isUploading = true;
    // What is chosen meanwhile would be taken by nobody.
    chooser.disabled = true;
    const { expiresAt } = list.offlineOperations;
    try {
      // Read from storage again and not from about.rest, which may be older or not found yet.
      let draft = await readUploadDraft(about);
      if (files?.length) {
        // A target has one draft under one key; a new one would overwrite the files still waiting
        // in the old.
        if (draft) throw new Error("Сначала продолжите сохранённую загрузку. Новые файлы остаются в поле выбора");
        // Picked one by one because newUploadDraft spreads its target into what is stored, and
        // about also holds flags and a function.
        const { city, month, auditId, lineId } = about;
        draft = await newUploadDraft(files, { city, month, auditId, lineId }, list);
        await saveUploadDraft(draft, expiresAt);
      }
      return draft !== undefined && (await send(about, draft, expiresAt));
    } finally {
      // Must be lowered before findRest, which gives up while an upload is running.
      about.isUploading = false;
      chooser.disabled = false;
      paintText(caption, CAPTION);
      await findRest();
    }
  }

  // Does not pass a failure of queueAll on: the person is told here. With index 1 before and 3 at
  // the failure, the message says 2 were queued.
  async function send(about: Opened, draft: UploadDraft, expiresAt: number): Promise<boolean> {
    const before = draft.index;
    try {
      const lastKey = await queueAll(about, draft, expiresAt);
      const waits = "Фото сохранены в очереди · результат подтвердит сервер";
      // Not awaited, since the server's answer may come long after the dialog is free again.
      void tellEnding(host, lastKey, { done: "Фото загружены", waits });
      return true;
    } catch (error) {
      const queued = draft.index - before;
      const facts = [errorMessage(error, "Ошибка"), "исходные фотографии сохранены в черновике"];
      host.toast([...facts, ...(queued ? [`в очереди ${queued}`] : [])].join(" · "), "error");
      // They are safe in the draft, and choosing them again would attach them twice.
      return true;
    }
  }

  /** Files that were refused stay chosen. */
  async function take(files: readonly File[]): Promise<void> {
    if (!files.length) return;
    try {
      if (await upload(files)) chooser.value = "";
    } catch (error) {
      host.toast(`${errorMessage(error, "Ошибка")} · файлы остаются в поле выбора`, "error");
    }
  }

  async function discard(): Promise<void> {
    const { about, list } = confirmedList();
    const question =
      "Убрать оставшиеся фотографии из черновика? Уже сохранённые в очереди операции продолжат отправку.";
    // The question can stay open for long, so the opening is compared after the answer.
    if (about.isUploading || !(await host.confirm(question, { okLabel: "Убрать черновик" })) || opened !== about)
      return;
    await dropUploadDraft(about, list.offlineOperations.expiresAt);
    await findRest();
  }

  async function remove(id: string): Promise<void> {
    const { about, list } = confirmedList();
    const photo = list.items.find((each) => each.id === id);
    const question = "Удалить фотографию? Это доказательство ревизии.";
    if (!photo || about.isReadOnly || !(await host.confirm(question, { okLabel: "Удалить", danger: true }))) return;
    // Checked again after the question, because the account, the city or the opening may have
    // changed meanwhile.
    if (opened !== about || !about.isCurrent()) return;
    const { city, month } = about;
    // A photo with its own offline base goes through the queue; one without goes straight to the
    // server.
    const outcome = await inventory.send({
      ...command(about),
      operation: "inventory.audit_photo_delete",
      path: `${PHOTOS_PATH}/${id}/delete`,
      title: photo.name,
      body: { fileId: id, city, month },
      current: photo._offlineCurrent,
      only: photo._offlineCurrent ? "queue" : "server",
    });
    report(host, outcome, "Фото удалено", "Удаление ожидает подтверждения сервера");
    // A queued deletion has not been answered yet, so there is nothing new to read.
    if (outcome.kind !== "queued") await inventory.reload();
  }

  function binaryAt(url: string): InventoryBinary {
    const file = confirmedList().list.binaryFiles.find((each) => each.url === url);
    if (!file) throw new Error("Откройте исходный список фотографий с интернетом");
    return file;
  }

  function openCopy(url: string): Promise<void> {
    const asked = opened;
    const isCurrent = () => opened === asked;
    return showCopy(elements.invAuditPhotosOfflineView, binaryAt(url), isCurrent, "Скачать сохранённое фото HEIC");
  }

  // The names match the data-invap marks set by galleryHtml, and each mark's value, an id or a
  // URL, comes as the first argument.
  bindActions(host, dialog, {
    click: {
      "invap-cta": () => chooser.click(),
      "invap-resume": () => upload(),
      "invap-discard": discard,
      "invap-del": remove,
      "invap-save": async (url) => {
        await copies.keep(binaryAt(url));
        host.toast("Фото сохранено на устройстве");
      },
      "invap-forget": async (url) => {
        await copies.drop(binaryAt(url));
        host.toast("Местная копия удалена");
      },
      "invap-open": openCopy,
      "invap-view"(url, control) {
        const name = control.getAttribute("aria-label") ?? "";
        // Without a network only a copy on the device can be opened; binaryAt throws when the list
        // does not know the URL.
        if (!navigator.onLine) return openCopy(url);
        // Few browsers show HEIC: there the file itself is of use.
        if (control.querySelector("img.is-missing")) return downloadFile(host, url, name);
        return globals.openMediaLightbox(url, name);
      },
    },
  });
  // Spread into an array, so the files stay at hand when the chooser is emptied.
  chooser.addEventListener("change", () => take([...(chooser.files ?? [])]), { signal: host.signal });
  // The same files chosen again, after they were refused, would be no change.
  chooser.addEventListener("click", () => Object.assign(chooser, { value: "" }), { signal: host.signal });
  bindFileIntake(host, dialog, {
    limits: {},
    take,
    // Compared with false, so a closed dialog, where the value is undefined, takes no files
    // either.
    isAllowed: () => opened?.isReadOnly === false && !opened.isUploading,
  });
  for (const type of ["tarkel:account-changing", "tarkel:offline-access-paused"] as const)
    addEventListener(type, () => opened && modal.close(), { signal: host.signal });

  // With nothing open there is nothing to refresh, and that counts as success.
  const part: Part = {
    paint: repaint,
    reset: modal.close,
    refresh: () => (opened ? read.reload() : true),
  };
  return { open, part };
}
