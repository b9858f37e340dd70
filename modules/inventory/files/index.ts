// «Файлы»: photos and papers that show a row's condition, and the photo that shows its model in all cities.
import type { InventoryBinary, ItemFilesReply } from "../../../contracts/inventory";
import type { Reply } from "../../../contracts/reply";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { tellEnding } from "../../../lib/screen/ending";
import { bindFileIntake, chooseFiles, MEGABYTE } from "../../../lib/screen/files/intake";
import { shrinkPicture } from "../../../lib/screen/files/picture";
import { createModal } from "../../../lib/screen/modal";
import { isFailed, report } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import { pluralize } from "../../../lib/text";
import type { Inventory, Part, StockRow } from "../context";
import { createCopies, showCopy } from "../frame/device-copies";
import { filePath, filesHtml, MOST_FILES, type Waiting } from "./view";
import "./files.css";

/**
 * The row the dialog stands on, with the city as it was at the moment of opening. `isCurrent`
 * comes from `host.capture()`, and writes are refused once it answers false.
 */
interface Opened {
  row: StockRow;
  city: string;
  isCurrent(): boolean;
}

const PICTURED = ["camera", "lens", "power"];
const MAX_BYTES = 20 * MEGABYTE;
const PICTURES = ["image/png", "image/jpeg"];
/** The longest side of a photo that has to be converted. */
const CONVERTED_SIDE = 4096;

export function createFiles(inventory: Inventory): Part {
  const { host } = inventory;
  const elements = findElements({
    invFilesDialog: "dialog",
    invFilesTitle: "element",
    invFilesCount: "element",
    invFilesNotice: "element",
    invFilesRefused: "element",
    invFilesBody: "element",
    invFilesOfflineView: "element",
    invFilesFoot: "element",
    invFilesAdd: "button",
  });
  const { invFilesDialog: dialog, invFilesAdd: add } = elements;
  const addCaption = add.querySelector("span");
  // Taken once, before a batch writes its progress into the same span, so that `upload` can put
  // the caption back.
  const restingCaption = addCaption?.textContent ?? "";
  // Set by `open`, emptied by `closed`. Work that goes on after an await holds its own reference
  // or compares against this one, as it may change meanwhile.
  let opened: Opened | undefined;

  function parse(reply: Reply): ItemFilesReply {
    if (Array.isArray(reply.items) && Array.isArray(reply.binaryFiles)) return reply as unknown as ItemFilesReply;
    throw new Error("Ошибка");
  }

  const copies = createCopies(repaint);
  const read = createRead<ItemFilesReply>(host, {
    url: () => opened && filePath(opened.row.id),
    parse,
    // Draws at once with the copies known so far, then asks the store about the files. `look`
    // calls `repaint` again for a copy whose state differs from the one noted.
    paint(list) {
      repaint();
      void copies.look(list?.binaryFiles);
    },
    notice: () => elements.invFilesNotice,
    skeletonLines: 2,
    failure: "Не удалось загрузить файлы",
  });

  const modal = createModal(host, dialog, {
    // `opened` goes first: a repaint that comes after it returns early and cannot draw a closed
    // row.
    closed() {
      opened = undefined;
      read.clear();
      globalThis.TarkelInventoryOfflineFiles?.revoke();
    },
  });

  function waitingOf({ row, city }: Opened): Waiting {
    // The slashes around the id matter: row 12 matches `/api/inventory/12/files` but not
    // `/api/inventory/112/files`. The city is compared too, so writes meant for another city do
    // not show up here.
    const own = inventory
      .writes()
      .filter(
        ({ state, path, body }) => state === "waiting" && body.expectedCity === city && path.includes(`/${row.id}/`),
      );
    const of = (operation: string) => own.filter(({ body }) => body.offlineOperation === `inventory.${operation}`);
    return {
      uploads: of("file_upload").map(({ body }) => asText(body.name)),
      deletions: of("file_delete").map(({ body }) => asText(body.fileId)),
      modelPhoto: of("model_photo_upload").length > 0,
    };
  }

  function repaint(): void {
    if (!opened) return;
    const { data: list } = read;
    const { id, name, category } = opened.row;
    const mayWrite = inventory.mayWrite();
    patch(elements.invFilesTitle, name ? dotted(["Файлы", typed(name)]) : html`Файлы позиции`);
    paintText(elements.invFilesCount, list ? `${list.items.length} из ${MOST_FILES}` : "—");
    elements.invFilesFoot.hidden = !mayWrite || !list;
    // The stock may have been reloaded since the dialog opened, so the photo is looked up afresh;
    // the row held from opening serves if it is no longer found.
    const { modelPhoto } = inventory.find(id) ?? opened.row;
    const isModel = PICTURED.includes(category);
    const view = { itemId: id, name, modelPhoto, waiting: waitingOf(opened), isModel, mayWrite, kept: copies.kept };
    patch(elements.invFilesBody, list ? filesHtml({ ...view, list }) : html``);
  }

  function open(row: StockRow): void {
    const city = host.city.code();
    // A new object on each opening, even for the same row; `openCopy` relies on that to tell one
    // opening from another.
    opened = { row, city, isCurrent: host.capture() };
    Object.assign(elements.invFilesRefused.dataset, {
      entityPrefix: `/api/inventory/${row.id}/`,
      unconfirmedOnly: "",
      city,
    });
    void globals.renderWaitingActions(elements.invFilesRefused);
    repaint();
    modal.open();
    void read.load();
  }

  /** What a write stands on. */
  function confirmedList(): { about: Opened; list: ItemFilesReply } {
    // Throws rather than returning nothing, so callers can go straight on. A list that is loaded
    // but lacks `offlineCurrent` may be looked at, yet no write, nor the lookup in `binaryAt`, is
    // based on it.
    const { data: list } = read;
    if (!opened?.isCurrent() || !list)
      throw new Error("Аккаунт или исходная позиция изменились. Откройте файлы заново");
    if (!list.offlineCurrent) throw new Error("Нужна актуальная сверка файлов с сервером");
    return { about: opened, list };
  }

  /** Files always go through the outbox, which keeps them until the server has them. */
  const command = ({ row, city }: Opened) =>
    ({ city, readPath: filePath(row.id), entityKey: `inventory-files:${row.id}`, only: "queue" }) as const;

  /** One after the other. What stops the batch stays in sight, with the number of those that are safe. */
  async function upload(files: readonly File[]): Promise<void> {
    const { about, list } = confirmedList();
    const fitting = files.filter(({ size }) => size <= MAX_BYTES);
    // With 45 files on the row, room is 5. Of 8 chosen files with one too big, 7 fit and 5 are
    // taken, so both notes appear. The floor of 0 matters because `slice` with a negative end
    // would take files from the front instead of none.
    const room = Math.max(0, MOST_FILES - list.items.length);
    const taken = fitting.slice(0, room);
    const notes = [
      fitting.length < files.length && `Пропущено ${files.length - fitting.length}: больше 20 МБ`,
      fitting.length > room &&
        (room ? `Добавится только ${room} — лимит ${MOST_FILES}` : `Лимит ${MOST_FILES} фото на позицию`),
    ].flatMap((note) => note || []);
    let queued = 0;
    let problem = "";
    let lastKey = "";
    add.ariaBusy = "true";
    for (const file of taken) {
      if (taken.length > 1) paintText(addCaption, `Загружаю ${queued + 1}/${taken.length}…`);
      const outcome = await inventory.send({
        ...command(about),
        operation: "inventory.file_upload",
        path: filePath(about.row.id),
        title: file.name,
        body: { name: file.name, mime: file.type, data: file },
        current: list.offlineCurrent,
      });
      // `command` asks for the queue alone, so any other outcome means this file was not put
      // there. The rest of the batch is not tried; files queued earlier stay and are counted.
      if (outcome.kind !== "queued") {
        problem = isFailed(outcome) ? outcome.message : "Ошибка загрузки";
        break;
      }
      queued++;
      lastKey = outcome.key;
    }
    add.ariaBusy = null;
    paintText(addCaption, restingCaption);
    const saved = `На устройстве сохранено ${queued} ${pluralize(queued, "файл", "файла", "файлов")} · ожидают подтверждения`;
    const told = [problem, ...notes, queued > 0 && saved].filter(Boolean).join(" · ");
    // The ending of the last key speaks for the batch, and just when nothing was refused or left
    // out. If the second of three files fails, the toast gives the reason and the count of 1
    // instead.
    if (problem || notes.length || !lastKey) host.toast(told, problem ? "error" : "warn");
    else void tellEnding(host, lastKey, { done: queued > 1 ? "Файлы загружены" : "Файл загружен", waits: told });
  }

  /** The server keeps PNG and JPEG; other pictures are converted. */
  async function pickModelPhoto(): Promise<void> {
    const { about, list } = confirmedList();
    const [chosen] = await chooseFiles({ types: [[...PICTURES, "image/webp"], ""], count: [1, ""] }, dialog);
    if (!chosen) return;
    if (!chosen.type.startsWith("image/") || chosen.type === "image/svg+xml")
      return host.toast("Фото модели должно быть PNG, JPG или WEBP", "warn");
    if (chosen.size > MAX_BYTES) return host.toast("Фото больше 20 МБ", "warn");
    const replace = Boolean(inventory.find(about.row.id)?.modelPhoto?.id);
    if (replace && !(await host.confirm("Заменить общее фото этой модели во всех городах?"))) return;
    // PNG and JPEG pass unchanged, WEBP is converted. SVG was turned away above although its type
    // starts with `image/`.
    const photo = PICTURES.includes(chosen.type) ? chosen : await shrinkPicture(chosen, { side: CONVERTED_SIDE });
    const model = list.modelOfflineCurrent;
    // Choosing, confirming and converting take time, so the row is checked a second time before
    // the write; the check at the top no longer vouches for it.
    if (!about.isCurrent() || !model) throw new Error("Аккаунт или город изменились");
    // `command(about)` is spread first so that the `entityKey` given here replaces the one for the
    // row's files.
    const outcome = await inventory.send({
      ...command(about),
      operation: "inventory.model_photo_upload",
      title: photo.name,
      current: model,
      path: `/api/inventory/${about.row.id}/model-photo`,
      entityKey: `inventory-model:${model.modelKey}:${about.row.id}`,
      body: { name: photo.name, mime: photo.type, data: photo, replace },
    });
    report(host, outcome, "Фото модели сохранено", "Фото модели сохранено на устройстве · ожидает подтверждения");
  }

  async function remove(fileId: string): Promise<void> {
    const { about, list } = confirmedList();
    const outcome = await inventory.send({
      ...command(about),
      operation: "inventory.file_delete",
      path: `${filePath(about.row.id, fileId)}/delete`,
      title: list.items.find(({ id }) => id === fileId)?.name ?? "Файл",
      body: { fileId },
      current: list.offlineCurrent,
    });
    report(host, outcome, "Файл удалён", "Удаление ожидает подтверждения сервера");
  }

  function binaryAt(url: string): InventoryBinary {
    // The address comes from a button's mark and has to equal the one in `binaryFiles` exactly;
    // the view draws the copy buttons just for addresses that do.
    const file = confirmedList().list.binaryFiles.find((each) => each.url === url);
    if (!file) throw new Error("Не подтверждена версия исходного файла. Сверьте список файлов");
    return file;
  }

  function openCopy(url: string): Promise<void> {
    // Compared by identity after the store has answered: closing the dialog or opening it again in
    // the meantime makes the answer stale, and `showCopy` revokes the copy.
    const asked = opened;
    const place = elements.invFilesOfflineView;
    return showCopy(place, binaryAt(url), () => opened === asked, "Скачать сохранённый PDF");
  }

  const intake = bindFileIntake(host, dialog, {
    limits: { types: [[...PICTURES, "application/pdf"], "Поддерживаются PNG, JPEG и PDF"] },
    isAllowed: () => inventory.mayWrite() && read.data !== undefined,
    // `upload` is async, so a throw from `confirmedList` arrives here as a rejection and turns
    // into a toast.
    take: (files) => upload(files).catch((error: Error) => host.toast(error.message, "error")),
  });

  bindActions(host, dialog, {
    click: {
      "inv-files-cta": () => intake.choose(),
      "inv-model-pick": pickModelPhoto,
      "inv-file-del": remove,
      "inv-file-save": async (url) => {
        await copies.keep(binaryAt(url));
        host.toast("Файл сохранён офлайн", "success");
      },
      "inv-file-forget": async (url) => {
        await copies.drop(binaryAt(url));
        host.toast("Офлайн-копия удалена", "info");
      },
      "inv-file-open": openCopy,
      "inv-file-view": (url, control) =>
        navigator.onLine ? globals.openMediaLightbox(url, control.getAttribute("aria-label") ?? "") : openCopy(url),
    },
  });

  return {
    in: "catalog",
    paint: repaint,
    reset: modal.close,
    refresh: () => (opened ? read.reload() : true),
    actions: { files: open },
  };
}
