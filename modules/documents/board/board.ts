/*
 * Turns a read listing into the HTML of the card board and of the category pills above it. Folders
 * come first, then the new files, then the rest, each group under its own head; when there is
 * nothing to show, an empty state is chosen by the filters and the open folder. The functions read
 * what they need from the Look they are given and return Html without touching the page.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { groupHeadHtml } from "../../../lib/screen/look/board";
import { buttonHtml, pillsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { folderCardHtml, type Look } from "../cards";
import type { DriveAction } from "../context";
import type { Listing } from "../listing";
import { type DriveDocument, docbIsNew } from "../record";
import { docbCardHtml } from "./cards";

const collator = new Intl.Collator("ru");

export function categoriesHtml({ listing, view }: Look): Html {
  // The spread makes a new array, so neither the sort nor the push below changes the listing's own
  // categories.
  const counts = [...(listing?.categories ?? [])].sort(([one], [other]) => collator.compare(one, other));
  if (!counts.length && !view.category) return html``;
  // The chosen one stays in sight also where nothing has it.
  if (view.category && !counts.some(([name]) => name === view.category)) counts.push([view.category, 0]);
  const choices = counts.map(([name, count]) => ({
    value: name,
    label: html`<span data-i18n-skip>${name}</span>`,
    count,
  }));
  // “Все” carries the empty value, the same that view.category has when nothing is chosen. Its
  // figure is the count of all files, not the sum of the pills, so files without a category are in
  // it too.
  return pillsHtml({
    label: "Категории",
    mark: "data-docs-category",
    chosen: view.category,
    choices: [{ value: "", label: "Все", count: listing?.totals.count }, ...choices],
  });
}

function emptyBoardHtml(look: Look): Html {
  const { view } = look;
  // Gives false instead of a button when the action is not offered, so an empty state may come
  // without buttons.
  const act = (action: DriveAction, label: string) =>
    look.offers.drive(action) && buttonHtml({ label, marks: { "data-docs-drive": action } });
  // Filters are asked about before the folder: an empty result inside a folder under a search says
  // that nothing was found, not that the folder is empty. A search of spaces alone does not count.
  if (view.category || view.search.trim()) {
    return emptyHtml({ icon: "search", title: "Ничего не найдено", text: "Измени запрос или сбрось чип категории" });
  }
  if (view.folder) {
    return emptyHtml({
      icon: "folder-open",
      title: "Папка пуста",
      text: "Загрузи файлы сюда или создай вложенную папку",
      action: html`${act("upload", "Загрузить сюда")}${act("newFolder", "Новая папка")}`,
    });
  }
  return emptyHtml({
    icon: "folder",
    title: "Загрузи первый документ",
    text: "Договоры, акты и разрешения будут под рукой у всей команды — в любом городе",
    action: html`${act("upload", "Загрузить документ")}${act("newFolder", "Создать папку")}`,
  });
}

function groupHtml(look: Look, name: string, iconName: string, documents: readonly DriveDocument[]): Html {
  // A group without files leaves out its head as well.
  if (!documents.length) return html``;
  const note = html`загружено ${documents.length}`;
  return html`${groupHeadHtml({ key: name, name, note, icon: iconName })}
    <div class="docs-grid" data-key="cards ${name}">${documents.map((document) => docbCardHtml(look, document))}</div>`;
}

/**
 * The head shows how many folders match, which may be more than are loaded: 20 cards of 45 matches
 * read 45. The file groups show the loaded number instead.
 */
function foldersHtml(look: Look, { folders, matched }: Listing): Html {
  if (!folders.length) return html``;
  return html`${groupHeadHtml({ key: "folders", name: "Папки", note: matched.folders, icon: "folders" })}
    <div class="docs-folders" data-key="folders">${folders.map((folder) => folderCardHtml(look, folder))}</div>`;
}

/** In the server's order. Only the newest-first order has a group of what is new. */
export function boardHtml(look: Look): Html {
  const { listing, view } = look;
  if (!listing) return html``;
  const { documents, folders } = listing;
  if (!documents.length && !folders.length) return emptyBoardHtml(look);
  // Under another order this is empty and every file goes to the second group. By date, 5 files of
  // which 2 are new give groups of 2 and 3, and no file stands in both.
  const recent = view.sort === "date" ? documents.filter((document) => docbIsNew(document)) : [];
  const rest = documents.filter((document) => !recent.includes(document));
  return html`${foldersHtml(look, listing)}${groupHtml(look, "Недавние", "clock", recent)}${groupHtml(look, "Все документы", "folder", rest)}`;
}
