/*
 * Takes the pictures out of a paste and brings them to the one place on screen that they fit.
 * `handle` collects them and `route` tries the places in a fixed order, then either feeds a file
 * input through `dispatchToInput` or calls a screen's handler. State and handlers come from the
 * bridge, a single variable that `configure` replaces as a whole. `configure` has to run before
 * `bind`, which adds no listener without a bridge. The event is cancelled only when a place was
 * found, so other pastes run their usual course.
 */
import { namedScreenshots, pastedPictures } from "../../lib/dom/clipboard";
import { isRendered } from "../../lib/dom/dom";
import { publish } from "../../lib/publish";

/** The screens' own handlers for a file input, called where the browser does not let the input be fed. */
const ALL_FILES_CALLS = {
  taskAttachFile: "taskAttachFromInput",
  taskShotFile: "taskAddShots",
  bugReportFile: "bugReportAddFiles",
  postFile: "postAddFiles",
  invAuditPhotosInput: "invAuditPhotosUpload",
} as const;
/**
 * These handlers take a single file; further pictures are dropped.
 */
const FIRST_FILE_CALLS = {
  empAvaInput: "resizeEmployeeAvatar",
  addonProductPhoto: "setAddonProductPhoto",
} as const;

/**
 * From a dialog's id to the id of its file input. A dialog listed here settles the matter: if its
 * input is missing or disabled, no other place is tried.
 */
const DIALOG_INPUTS: Readonly<Record<string, string>> = {
  taskDialog: "taskAttachFile",
  taskSubmitDialog: "taskShotFile",
  bugReportDialog: "bugReportFile",
  postDialog: "postFile",
  invAuditPhotosDialog: "invAuditPhotosInput",
  employeeDialog: "empAvaInput",
  profileDialog: "avatarInput",
};

const TASK = ":is(.tsk-card, form)[data-tsk-id]";
/**
 * Narrower than `TASK`, because it serves for guessing. A paste inside a closed card still finds
 * that card through `TASK`, but a closed card is never guessed.
 */
const OPEN_TASK = ":is(.tsk-card.is-open, form)[data-tsk-id]";

type ValueOf<Table> = Table[keyof Table];

/**
 * The handlers' names come from the two tables above, so a new entry there calls for its method
 * here, with a list or a single file depending on the table. The bridge is held as a `Partial`,
 * hence the optional calls throughout.
 */
export interface ClipboardBridge
  extends Record<ValueOf<typeof ALL_FILES_CALLS>, (files: File[]) => void>,
    Record<ValueOf<typeof FIRST_FILE_CALLS>, (file: File) => void> {
  getDocument(): Document;
  /**
   * A set `shipHoverDate` makes `route` stand back, provided that a receipt may be attached.
   */
  getState(): { route: string; portalMode: boolean; portalTab: string; shipHoverDate?: string | null };
  getElements(): { addonProductForm?: HTMLElement | null; addonProductPhoto?: HTMLInputElement | null };
  getFileConstructor(): typeof File | undefined;
  getDataTransferConstructor(): typeof DataTransfer;
  getEventConstructor(): typeof Event;
  canAttachShipmentReceipt(): boolean;
  /**
   * Takes something shaped like a change event, since there may be no real one to pass.
   */
  handleAvatarFile(change: { target: { files: File[]; value: string } }): void;
  uploadGalleryPhotos(galleryId: string, files: File[], input: HTMLInputElement): void;
  taskAttachFilesToTask(taskId: number, files: File[]): void;
  finbUploadFiles(id: string, files: File[]): void;
  uploadExpenseReceiptFile(id: string, files: File[]): void;
}

let bridge: Partial<ClipboardBridge> | undefined;

/**
 * Calling it with nothing removes the bridge but not a listener that is already bound.
 */
function configure(next?: Partial<ClipboardBridge>): boolean {
  bridge = next;
  return Boolean(next);
}

function screenshotFiles(event: ClipboardEvent): File[] {
  return namedScreenshots(pastedPictures(event), bridge?.getFileConstructor?.());
}

function callFor<Call>(table: Readonly<Record<string, Call>>, input: HTMLInputElement): Call | undefined {
  return table[input.id];
}

/**
 * The way round an input that cannot be fed: its id, or its gallery mark, picks the handler. False
 * means that the input is of no known kind, so the paste is not taken.
 */
function directUpload(input: HTMLInputElement, files: File[]): boolean {
  const [first] = files;
  if (!first || !bridge) return false;
  const withAll = callFor(ALL_FILES_CALLS, input);
  const withFirst = callFor(FIRST_FILE_CALLS, input);
  // Compared with undefined further down, so that a gallery mark with an empty value still counts.
  const { galleryUpload } = input.dataset;
  if (withAll) bridge[withAll]?.(files);
  else if (withFirst) bridge[withFirst]?.(first);
  else if (input.id === "avatarInput") bridge.handleAvatarFile?.({ target: { files, value: "" } });
  else if (galleryUpload !== undefined) bridge.uploadGalleryPhotos?.(galleryUpload, files, input);
  else return false;
  return true;
}

/** As if the person had picked the files, so that the screen's own limits, queue and messages apply. */
function dispatchToInput(input: HTMLInputElement | null | undefined, pictures: File[]): boolean {
  // `:disabled` also covers an input shut by a fieldset around it, which its own attribute would
  // not show.
  if (!input || input.matches(":disabled") || !pictures.length) return false;
  // An input for one file gets the first picture only, as a file picker would allow.
  const files = input.multiple ? pictures : pictures.slice(0, 1);
  try {
    const transfer = new (bridge?.getDataTransferConstructor?.() ?? DataTransfer)();
    for (const file of files) transfer.items.add(file);
    input.files = transfer.files;
    // Setting `files` from a script sends no event, so `change` is sent by hand. It bubbles for
    // listeners placed higher up.
    input.dispatchEvent(new (bridge?.getEventConstructor?.() ?? Event)("change", { bubbles: true }));
    return true;
  } catch {
    // Reached when the transfer cannot be built or the input refuses it. An error inside a change
    // listener does not lead here, because `dispatchEvent` reports it without throwing, so no
    // picture is sent twice.
    return directUpload(input, files);
  }
}

function inputOfDialog(dialog: Element): HTMLInputElement | null {
  const id = DIALOG_INPUTS[dialog.id];
  const input = id ? dialog.querySelector<HTMLInputElement>(`#${id}`) : null;
  // The profile dialog has other tabs too. The input is always hidden, so its surroundings tell.
  return id === "avatarInput" && !isRendered(input?.parentElement) ? null : input;
}

/** The card around the context or, where a guess is safe, the only one of `candidates` on screen. */
function cardFor(
  context: Element,
  selector: string,
  candidates: string | false | undefined,
  place: ParentNode = document,
): HTMLElement | null {
  // A false `candidates` turns guessing off and leaves only the card around the context.
  const shown = candidates ? [...place.querySelectorAll<HTMLElement>(candidates)].filter(isRendered) : [];
  // The surrounding card wins over a guess. With two or more candidates on screen the answer is
  // null, since picking one could file the pictures under the wrong card.
  return context.closest<HTMLElement>(selector) ?? (shown.length === 1 ? (shown[0] ?? null) : null);
}

/** Answers whether the pictures found their place. */
function route(context: Element, pictures: File[]): boolean {
  // The order of the checks below is the rule: shipment day, dialog, task, expense, gallery,
  // product form. Each place found ends the search.
  const state = bridge?.getState?.();
  // The summary screen's own listener attaches them to the day under the pointer.
  if (state?.shipHoverDate && bridge?.canAttachShipmentReceipt?.()) return false;

  // A paste can arrive at the body while a dialog is open, so the focused element's dialog is
  // asked as well.
  const dialog = context.closest("dialog[open]") ?? document.activeElement?.closest("dialog[open]");
  // `hasOwn` keeps an id that matches an inherited property, such as `toString`, from counting as
  // a listed dialog.
  if (dialog?.id && Object.hasOwn(DIALOG_INPUTS, dialog.id)) return dispatchToInput(inputOfDialog(dialog), pictures);

  const profileForm = document.getElementById("profileDialog");
  // Covers a visible profile that neither the context nor the focus lies in.
  if (!dialog && profileForm && isRendered(profileForm)) return dispatchToInput(inputOfDialog(profileForm), pictures);

  const tasksShown = state?.route === "tasks" || state?.portalMode;
  // A photographer's tasks are cards in a dialog. A manager's open one stands beside the list, and ends in a form.
  const task = cardFor(context, TASK, tasksShown && OPEN_TASK, dialog ?? document);
  // With a dialog open the guess looked only inside it, so a task card behind the dialog cannot
  // have been picked.
  if (task) {
    bridge?.taskAttachFilesToTask?.(Number(task.dataset.tskId), pictures);
    return true;
  }
  // A dialog that fits nothing above ends the search; otherwise the pictures would land on the
  // screen beneath it, out of sight.
  if (dialog) return false;

  const expense = context.closest<HTMLElement>(".finb-card[data-id], .expense-card[data-id]");
  if (expense) {
    const id = expense.dataset.id ?? "";
    // A book card may carry both classes, so `.finb-card` has to be asked first.
    if (expense.matches(".finb-card")) bridge?.finbUploadFiles?.(id, pictures);
    else bridge?.uploadExpenseReceiptFile?.(id, pictures);
    return true;
  }

  // An expired gallery's input is disabled.
  const photosShown = state?.portalMode && state.portalTab === "photos";
  // Guessing considers only galleries with an enabled input. A paste inside an expired one still
  // finds it, and `dispatchToInput` then refuses.
  const gallery = cardFor(context, ".gallery-card", photosShown && ".gallery-card:has([data-gallery-upload]:enabled)");
  if (gallery) return dispatchToInput(gallery.querySelector<HTMLInputElement>("[data-gallery-upload]"), pictures);

  const { addonProductForm, addonProductPhoto } = bridge?.getElements?.() ?? {};
  // The last resort: the product photo, only on the settings screen and while its form is visible.
  return state?.route === "settings" && isRendered(addonProductForm) && dispatchToInput(addonProductPhoto, pictures);
}

function handle(event: ClipboardEvent): void {
  // A prevented event has been dealt with by another listener, so its pictures are not taken a
  // second time.
  const pictures = event.defaultPrevented ? [] : screenshotFiles(event);
  // The target can be something other than an element, such as the document, which has no
  // `closest`; the focused element then serves as the context.
  const context = event.target instanceof Element ? event.target : (document.activeElement ?? document.body);
  if (pictures.length && route(context, pictures)) event.preventDefault();
}

/** Safe to repeat: the browser adds the same listener only once. */
function bind(): boolean {
  if (bridge) (bridge.getDocument?.() ?? document).addEventListener("paste", handle);
  return Boolean(bridge);
}

/**
 * The inner steps are handed out too, so that other code can feed an input or read a paste without
 * the listener.
 */
export const clipboardUploads = publish("TarkelClipboardUploads", {
  configure,
  bind,
  handle,
  screenshotFiles,
  dispatchToInput,
  directUpload,
});

declare global {
  // Has to be `var`: names declared with `let` or `const` do not become properties of
  // `globalThis`.
  var TarkelClipboardUploads: typeof clipboardUploads | undefined;
}
