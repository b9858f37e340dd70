// Where a file, or the whole selection, is to lie from now on.

import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { cityTitleByCode } from "../../../lib/domain/city";
import { filesText } from "../../../lib/domain/counts";
import { withQuery } from "../../../lib/net/api";
import { createFormDialog, type FormDialog } from "../../../lib/screen/form-dialog";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import { showReadNotice } from "../../../lib/screen/read-notice";
import { pluralize } from "../../../lib/text";
import type { Drive, OfflineRecord, Part } from "../context";
import { docsBuildFolderTree, type Place, parsePlaces } from "./places";
import { presentIn } from "./present";
import { closeOnceSaved, createReceipt } from "./receipt";
import type { Road } from "./road";

/**
 * One opening of the dialog. The object may be replaced when a record turns out to have changed,
 * but the handed map stays the same one and so identifies the opening.
 */
interface Subject {
  documents: readonly OfflineRecord[];
  isSelection: boolean;
  /** Whose folders are offered; empty for all. */
  city: string;
  /** What this opening has handed on already: after a failure the rest follows. */
  handed: Map<string, string>;
}

/** No folder has this id; an empty value would be "nothing chosen". */
const ROOT = "root";

/**
 * The root's radio has the value "root", since an empty one would read as no choice, while its
 * data-move-dest is empty. data-key names the row for patching, and the depth becomes a style
 * variable.
 */
function placeHtml(value: string, name: Html, about: Html | string, depth: number): Html {
  const marks = { "data-key": value, style: `--depth:${depth}` };
  return html`<label class="docs-destination"${marksHtml(marks)}>
    <input class="check" type="radio" name="place" value="${value}" data-move-dest="${value === ROOT ? "" : value}">
    ${icon(value === ROOT ? "hard-drive" : "folder")}<span>${name} <small class="note">${about}</small></span>
  </label>`;
}

/** Every city has folders of the same names, so theirs is told where there are several. */
function placesHtml(places: readonly Place[], cityTitle: (code: string) => string): Html {
  // Common folders have an empty city, which counts as a value of its own: common folders beside
  // those of one city make two, so city titles are shown. Only depth 0 carries one; nested rows
  // stand under their parent.
  const hasCities = new Set(places.map(({ city }) => city)).size > 1;
  const rows = places.map(({ id, name, city, docCount, depth }) => {
    const files = filesText(docCount);
    const about = dotted([files, hasCities && !depth && cityTitle(city)].filter(Boolean));
    return placeHtml(id, html`<b data-i18n-skip>${name}</b>`, about, depth);
  });
  return html`${placeHtml(ROOT, html`<b>В корень диска</b>`, "верхний уровень", 0)}${rows}
    ${!rows.length && html`<p class="note" data-key="empty">Других папок пока нет — создай папку на диске.</p>`}`;
}

/**
 * Counts what has been handed on, not what was selected: two of two gives "Перемещено: 2 из 2", a
 * single file the short sentence.
 */
function movedText({ documents: { length: count }, handed }: Subject): string {
  return count > 1 ? `Перемещено: ${handed.size} из ${count}` : "Документ перемещён";
}

export function createMoving(drive: Drive, road: Road): Part {
  const { host } = drive;
  const elements = findElements({
    docsMoveDialog: "dialog",
    docsMoveTitle: "h2",
    docsMoveHint: "p",
    docsMoveNotice: "element",
    docsMoveList: "element",
    docsMoveConfirm: "button",
  });
  const receipt = createReceipt(host, road, {
    line: elements.docsMoveHint,
    // The refusal knows only the queue key, so the document is found by the key kept in handed.
    // Removing it there lets the next press send this file again without repeating the others.
    async refused({ key, message, entry }) {
      const { handed, documents = [] } = dialog.subject ?? {};
      const [id = ""] = [...(handed ?? [])].find(([, sent]) => sent === key) ?? [];
      handed?.delete(id);
      const before = documents.find((document) => document.id === id);
      const present = before && (await presentIn(drive, (listing) => listing.documents, before, entry.conflict));
      const { subject } = dialog;
      // The map is compared, not the subject: adopting a changed record makes a new subject with
      // the same map, while a new opening makes a new map. A refusal from an earlier opening
      // therefore ends as a toast.
      if (!subject || subject.handed !== handed) return host.toast(message, "error");
      // The next press is about the file as a colleague has left it.
      if (present && present !== "gone") {
        const documents = subject.documents.map((document) => (document.id === id ? present : document));
        dialog.adopt({ ...subject, documents });
      }
      // A changed record has been adopted above, so only "gone" still has to be passed on.
      dialog.refuse(message, present === "gone" ? present : undefined);
    },
  });

  const tree = createRead(
    { capture: host.capture, transport: drive.transport },
    {
      // The whole tree, whatever is to be moved: read with the screen, it is there without a network too.
      url: () => (drive.rights().write ? withQuery("/api/documents/folders-tree", { city: "" }) : undefined),
      parse: (reply) => docsBuildFolderTree(parsePlaces(reply.folders)),
      paint: paintPlaces,
      failure: "Не удалось загрузить папки",
      onStatus(status) {
        showReadNotice(elements.docsMoveNotice, status, {
          title: "Не удалось загрузить папки",
          lines: 3,
          retry: tree.reload,
        });
      },
    },
  );

  /** Only an administrator may take a file from a city to the common folders, or back. */
  function isOffered({ city }: Place): boolean {
    const { documents, city: scope } = dialog.subject ?? { documents: [], city: "" };
    // An empty scope admits folders of any city, and a common folder is in every scope.
    const isInScope = !scope || !city || city === scope;
    // Without the right to share, file and folder must both have a city or both have none. A file
    // of "severogorsk" is thus not offered a common folder, because one side is false and the
    // other true.
    return isInScope && (drive.rights().share || documents.every((document) => !document.city === !city));
  }

  const cityTitle = (code: string) => cityTitleByCode(host.state.cities, code);

  // The list is patched before the button looks for a checked place, so a choice that is no longer
  // offered disables the button.
  function paintPlaces(): void {
    patch(elements.docsMoveList, tree.data ? placesHtml(tree.data.filter(isOffered), cityTitle) : html``);
    elements.docsMoveConfirm.disabled = !elements.docsMoveList.querySelector(":checked");
  }

  /** One after another. What fails stops the run, and the next press goes on with the rest. */
  async function move({ documents, handed }: Subject, folderId: string): Promise<Outcome> {
    let last: Outcome = { kind: "ignored" };
    const count = documents.length;
    // The filter is taken once, before the loop. If the second of three files fails, the first is
    // already in handed, and the next press sends the remaining two.
    for (const document of documents.filter(({ id }) => !handed.has(id))) {
      if (count > 1) paintText(elements.docsMoveHint, `Сохраняем перемещение: ${handed.size + 1} из ${count}`);
      last = await road.send({
        path: `/api/documents/${document.id}/move`,
        body: { folderId, city: document.city },
        offline: drive.commandOn("document.move", document),
        title: "Перемещение документа",
        failure: "Не удалось переместить",
      });
      if (isFailed(last)) return last;
      // A queued move is remembered by its key, an accepted one by an empty string, since nothing
      // is left to wait for. An ignored one is not remembered, so it can be sent again.
      if (last.kind !== "ignored") handed.set(document.id, last.kind === "queued" ? last.key : "");
    }
    // A queued end carries the keys of the whole run, including those handed on by an earlier
    // press.
    return last.kind === "queued" ? { ...last, keys: [...handed.values()] } : last;
  }

  const dialog: FormDialog<Subject> = createFormDialog<Subject, string>(host, elements.docsMoveDialog, {
    guard: false,
    fill({ documents, isSelection }) {
      const count = documents.length;
      const many = `Переместить ${count} ${pluralize(count, "документ", "документа", "документов")}`;
      receipt.begin();
      paintText(elements.docsMoveTitle, isSelection ? many : "Переместить документ");
      paintText(elements.docsMoveHint, "Выбери папку назначения:");
    },
    read: (fields) => fields.text("place").replace(ROOT, ""),
    async send(folderId, subject) {
      // Pressing again with the same folder would queue the moves twice, so it only says that they
      // are waiting.
      if (receipt.isWaiting() && !dialog.isDirty()) {
        host.toast("Перемещение уже сохранено в очереди.", "info");
        return undefined;
      }
      if (receipt.isConfirmed() && !dialog.isDirty()) return void dialog.close();
      // Another folder was chosen since.
      if (receipt.isConfirmed() || receipt.isWaiting()) subject.handed.clear();
      // The run is passed as one function, so holdQueue covers the whole selection; without
      // TarkelPWA it is started directly.
      const run = () => move(subject, folderId);
      return drive.during(globalThis.TarkelPWA?.holdQueue(run) ?? run());
    },
    success: false,
    staysOpen: ({ kind }) => kind === "queued",
    done(outcome, { isLate }, subject) {
      if (outcome.kind === "accepted") {
        host.toast(movedText(subject), "success");
        return drive.reload();
      }
      // A late outcome has no receipt to start, as the dialog has moved on.
      if (isLate) return undefined;
      const { isSelection, handed } = subject;
      const waits = isSelection
        ? `Сохранено в очередь: ${handed.size} ${pluralize(handed.size, "документ", "документа", "документов")} — ждут подтверждения сервера.`
        : "Перемещение сохранено на устройстве — ждёт подтверждения сервера.";
      // Empty strings stand for accepted moves and are filtered out, leaving the keys that still
      // wait. The closing text is made inside the callback, so it counts handed as it is at
      // confirmation.
      return receipt.wait([...handed.values()].filter(Boolean), waits, (write) =>
        closeOnceSaved(host, dialog, movedText(subject))(write),
      );
    },
    closed: receipt.begin,
  });
  // One listener on the list serves radios that are patched in later, and the host's signal
  // removes it.
  elements.docsMoveList.addEventListener("change", paintPlaces, { signal: host.signal });

  // Does nothing for an empty selection or when the dialog does not open. Opening comes before
  // painting because the offered places depend on the dialog's subject; the tree already read is
  // shown at once, then read anew.
  function open(subject: Omit<Subject, "handed">): void {
    if (!subject.documents.length || !dialog.open({ ...subject, handed: new Map() })) return;
    paintPlaces();
    void tree.load();
  }

  return {
    open: (visit) => void tree.load(visit),
    onDocument: { move: (document) => open({ documents: [document], isSelection: false, city: document.city }) },
    onDrive: {
      // The view's city limits the folders; with no city chosen it is empty, and those of all
      // cities are in scope.
      movePicked: () => open({ documents: drive.picked.records(), isSelection: true, city: drive.view.city }),
    },
  };
}
