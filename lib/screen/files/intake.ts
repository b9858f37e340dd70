/**
 * Files that a person chooses, drops or pastes, within limits.
 *
 *   const intake = bindFileIntake(host, dialog, { limits: RECEIPT_LIMITS, take: (files) => uploads.add(files) });
 *   bindActions(host, dialog, { click: { "receipts-add": () => intake.choose() } });
 *
 * No file vanishes without a word: whatever is left out is named in a toast.
 */
import type { Host } from "../../../contracts/host";
import { namedScreenshots, pastedPictures, TEXT_FIELD } from "../../dom/clipboard";
import { closest, isRendered } from "../../dom/dom";
import { MODAL_DIALOG } from "../../dom/modal-dialog";
import { holdForm } from "./making";

export interface FileLimits {
  /** Media types, or families such as "image/*". Without it any file is taken. */
  types?: readonly [types: readonly string[], problem: string];
  size?: readonly [bytes: number, problem: string];
  /** At a time. */
  count?: readonly [files: number, problem: string];
}

export const MEGABYTE = 1024 * 1024;

/** The proof of a payment or of a change. */
export const PROOF_LIMITS = {
  types: [["image/png", "image/jpeg", "application/pdf"], "Только PNG, JPG или PDF"],
  size: [20 * MEGABYTE, "Файл больше 20 МБ"],
} as const satisfies FileLimits;

/** Why the file cannot be taken, or the empty text. Some phones name no type: the server judges such a file. */
export function flawOf({ type, size }: Blob, { types, size: sizeLimit }: FileLimits): string {
  const fits = (allowed: string) => (allowed.endsWith("/*") ? type.startsWith(allowed.slice(0, -1)) : type === allowed);
  if (types && type && !types[0].some(fits)) return types[1];
  return sizeLimit && size > sizeLimit[0] ? sizeLimit[1] : "";
}

export function sortFiles(files: readonly File[], limits: FileLimits): { taken: File[]; problems: string[] } {
  const sound = files.filter((file) => !flawOf(file, limits));
  const taken = sound.slice(0, limits.count?.[0]);
  const problems = [...files.map((file) => flawOf(file, limits)), taken.length < sound.length && limits.count?.[1]];
  return { taken, problems: [...new Set(problems.flatMap((problem) => problem || []))] };
}

/** Opens the device's picker; only during a click. Empty when the person cancels. The limits are not applied. */
export function chooseFiles({ types, count }: FileLimits = {}, within: Element = document.body): Promise<File[]> {
  const input = Object.assign(document.createElement("input"), { type: "file", hidden: true });
  input.accept = types?.[0].join() ?? "";
  input.multiple = count?.[0] !== 1;
  // Some web views lose the choice of an input that is not in the page.
  within.append(input);
  return new Promise((resolve) => {
    input.onchange = input.oncancel = (event) => {
      event.stopPropagation();
      resolve([...(input.files ?? [])]);
      input.remove();
    };
    input.click();
  });
}

interface IntakeOptions {
  limits: FileLimits;
  /** `place` is the matching element that the files were meant for, or the root. Its form is not saved before this is done. */
  take(files: File[], place: HTMLElement): unknown;
  /** A selector, where each cell or card takes files of its own. A paste goes to the one last pointed at. */
  places?: string;
  isAllowed?(): boolean;
}

const DROP_MARK = "is-drop-target";

function isInFront(root: HTMLElement): boolean {
  const dialog = root.closest("dialog");
  const focused = document.activeElement?.closest("dialog[open]");
  if (!isRendered(root)) return false;
  return dialog ? !focused || focused === dialog : !document.querySelector(MODAL_DIALOG);
}

export function bindFileIntake(
  host: Pick<Host, "toast" | "signal">,
  root: HTMLElement,
  { limits, take, places, isAllowed = () => true }: IntakeOptions,
  signal = host.signal,
) {
  let marked: HTMLElement | null = null;
  let pointedAt: HTMLElement | null = null;

  const placeOf = (event: Event) => (places ? closest(event, places) : root);

  function offer(files: readonly File[], place = root): void {
    const { taken, problems } = sortFiles(files, limits);
    if (taken.length) holdForm(place, take(taken, place));
    // After `take`, whose own toast would replace this one.
    if (problems.length) host.toast(problems.join(" · "), "error");
  }

  function mark(place: HTMLElement | null): void {
    if (place !== marked) marked?.classList.remove(DROP_MARK);
    place?.classList.add(DROP_MARK);
    marked = place;
  }

  /** A file that is dropped beside its place must not make the browser leave the page for it. */
  function onDrag(event: DragEvent): void {
    const transfer = event.dataTransfer;
    if (!transfer?.types.includes("Files") || event.defaultPrevented) return;
    event.preventDefault();
    const place = isAllowed() ? placeOf(event) : null;
    transfer.dropEffect = place ? "copy" : "none";
    mark(event.type === "drop" ? null : place);
    if (place && event.type === "drop") offer([...transfer.files], place);
  }

  function onPaste(event: ClipboardEvent): void {
    // Somebody who types in a field does not mean the place that the pointer happens to rest on.
    const isPointing = pointedAt?.isConnected && !document.activeElement?.matches(TEXT_FIELD);
    const place = placeOf(event) ?? (isPointing ? pointedAt : null);
    if (event.defaultPrevented || !place || !isAllowed() || !isInFront(root)) return;
    const documents = [...(event.clipboardData?.files ?? [])].filter(({ type }) => !type.startsWith("image/"));
    const files = [...namedScreenshots(pastedPictures(event)), ...documents];
    if (!files.length) return;
    event.preventDefault();
    offer(files, place);
  }

  function onPointer(event: Event): void {
    pointedAt = event.type === "pointerleave" ? null : (placeOf(event) ?? pointedAt);
  }

  root.addEventListener("dragover", onDrag, { signal });
  root.addEventListener("drop", onDrag, { signal });
  root.addEventListener("dragleave", () => mark(null), { signal });
  root.addEventListener("dragend", () => mark(null), { signal });
  root.addEventListener("pointerover", onPointer, { signal });
  root.addEventListener("pointerleave", onPointer, { signal });
  // On the document: a button that was disabled during an upload has dropped the focus out of the root.
  document.addEventListener("paste", onPaste, { signal, capture: true });

  return {
    /** Only during a click. */
    choose: async (place = root) => offer(await chooseFiles(limits, root.closest("dialog") ?? undefined), place),
    offer,
  };
}

/** As if the person had chosen the pictures there, so that the input's own limits and messages apply. */
export function chooseInto(input: HTMLInputElement | null | undefined, pictures: readonly File[]): void {
  if (!input || input.matches(":disabled")) return;
  const transfer = new DataTransfer();
  for (const file of input.multiple ? pictures : pictures.slice(0, 1)) transfer.items.add(file);
  input.files = transfer.files;
  input.dispatchEvent(new Event("change", { bubbles: true }));
}

interface PasteOptions {
  take(pictures: File[], place: HTMLElement): unknown;
  /** A selector, where each card takes pictures of its own. A paste goes to the one that the person is in. */
  places?: string;
  /** Of these the only one in sight is meant also by a paste outside of them. */
  alone?: string;
}

/** Pasted pictures, where nothing else is taken and nothing can be dropped. */
export function bindPastedPictures(
  { signal }: Pick<Host, "signal">,
  root: HTMLElement,
  { take, places, alone }: PasteOptions,
): void {
  function placeOf(event: Event): HTMLElement | null | undefined {
    if (!places) return root;
    const around = closest(event, places);
    if (around && root.contains(around)) return around;
    const shown = alone ? [...root.querySelectorAll<HTMLElement>(alone)].filter(isRendered) : [];
    return shown.length === 1 ? shown[0] : null;
  }

  function onPaste(event: ClipboardEvent): void {
    if (event.defaultPrevented || !isInFront(root) || globalThis.TarkelObserverMode?.isReadOnly()) return;
    const pictures = namedScreenshots(pastedPictures(event));
    const place = pictures.length > 0 && placeOf(event);
    if (!place) return;
    event.preventDefault();
    take(pictures, place);
  }

  document.addEventListener("paste", onPaste, { signal });
}
