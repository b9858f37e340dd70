import type { Html } from "../../../contracts/html";
import type { Visit } from "../../../contracts/screen";
import { waitAtMost, warnOnFailure } from "../../../lib/async";
import { closest } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { ACCOUNT_CHANGING } from "../../../lib/net/account-change";
import { SIDE_LIMIT_MS } from "../../../lib/net/api";
import { bindActions } from "../../../lib/screen/actions";
import type { Part, Summary } from "../context";
import type { Day } from "../month/model";
import { createEdits } from "./edits";
import { asNote, createSavedNotes, isRefused, type LocalNote } from "./saved";
import "./notes.css";

export interface Notes extends Part {
  /** The day's note field, for either view. It saves itself. */
  fieldHtml(day: Day, label: string, className?: string): Html;
  /** Puts what is being typed into the outbox. What cannot go there stays a draft, so it never holds the person. */
  settle(): Promise<true>;
}

/** Not the moment between the outbox and the server, which every note passes. */
function isHeldUp(row: LocalNote): boolean {
  return "status" in row && (row.status === "failed" || row.lastError !== "" || !navigator.onLine);
}

function hintOf(row: LocalNote): string {
  if ("receipt" in row) return "Сохранено локально · ожидаем подтверждения раздела";
  if (row.conflict) return "Конфликт заметки: обе версии сохранены в очереди";
  return isRefused(row) ? row.lastError : "Сохранено на телефоне · ожидает отправки";
}

export function createNotes(summary: Summary): Notes {
  const { host, page } = summary;
  const { signal } = host;
  const { summaryNoteQueue: queue } = findElements({ summaryNoteQueue: "element" });
  const saved = createSavedNotes(summary);
  const edits = createEdits(summary, saved, load);
  let stay: Visit | undefined;
  let listed = "";
  let newestOpening = 0;
  /** Until then the fields hold the last visit's notes: whoever typed over those would meet a conflict a moment later. */
  let isOpening = false;
  /** The notes that the fields show. One that was just read may not be painted yet. */
  const painted = new Map<string, string | null>();
  /** What the focused field showed. A note that is read meanwhile does not enter it, and must not be overwritten unseen. */
  let seen: string | null = null;

  const dateAt = (event: Event) => closest(event, "[data-note]")?.dataset.note;

  async function load(): Promise<void> {
    if (!stay || stay.signal.aborted) return;
    await saved.load(stay);
    await edits.restore((date) => document.activeElement?.getAttribute("data-note") !== date);
  }

  async function open(): Promise<void> {
    const own = ++newestOpening;
    isOpening = true;
    await waitAtMost(load(), SIDE_LIMIT_MS);
    if (own !== newestOpening) return;
    isOpening = false;
    lockWhileOpening();
    const field = document.activeElement;
    if (!(field instanceof HTMLInputElement && field.dataset.note)) return summary.repaintSoon();
    summary.repaint();
    if (edits.of(field.dataset.note)) return;
    showDrawnValue(field);
    seen = painted.get(field.dataset.note) ?? null;
  }

  function fieldHtml({ date, comment }: Day, label: string, className?: string): Html {
    const [edit, note] = [edits.of(date), saved.textOf(date)];
    // It also holds back a newer one.
    const row = saved.refusedOf(date) ?? saved.localOf(date);
    const text = edit?.text ?? note ?? comment;
    const marks = {
      "data-date": date,
      "data-note": date,
      "data-note-pending": (edit && !edit.isTouched) || row ? "1" : undefined,
      "aria-label": label,
      "aria-invalid": (edit ? edit.hasFailed : row && isRefused(row)) && "true",
      // A cell shows the beginning of a long note.
      title: edit?.hint || (row ? hintOf(row) : text || undefined),
      readonly: !edits.mayWrite(),
      "data-requires-write": "shown",
    };
    painted.set(date, saved.expectedOf(date));
    const names = classes("comment-edit input input-inline", className, note !== undefined && "has-note");
    return html`<input class="${names}" type="text" value="${text}" placeholder="—" autocomplete="off" enterkeyhint="done"${marksHtml(marks)}>`;
  }

  /** By hand: in the markup it would have the whole month parsed once more at each visit. */
  function lockWhileOpening(): void {
    if (!edits.mayWrite()) return;
    for (const field of page.querySelectorAll<HTMLInputElement>("input[data-note]")) {
      if (field.readOnly !== isOpening) field.readOnly = isOpening;
    }
  }

  /** The list is drawn also while it is empty, so that its code is on the device before the network goes. */
  function paint(): void {
    lockWhileOpening();
    const rows = saved.ofCity();
    queue.toggleAttribute("hidden", !rows.some(isHeldUp));
    const content = [host.city.code(), ...rows.map(({ id }) => id)].join();
    if (content === listed || !edits.mayWrite()) return;
    listed = content;
    queue.dataset.city = host.city.code();
    warnOnFailure("[summary] the waiting notes were not listed", () =>
      globalThis.TarkelPWA?.renderWaitingActions(queue),
    );
  }

  function onKey(event: KeyboardEvent): void {
    const edit = event.key === "Enter" && !event.isComposing && edits.of(dateAt(event) ?? "");
    if (!edit) return;
    void edits.save(edit);
    // The field keeps the focus, and what is typed next goes on from this note.
    seen = asNote(edit.text);
  }

  function onFocus(event: FocusEvent): void {
    const date = dateAt(event);
    if (!date) return;
    // One that is still being saved will be the server's before what is typed next leaves.
    const edit = edits.of(date);
    seen = edit ? asNote(edit.text) : (painted.get(date) ?? null);
  }

  function onLeave(event: FocusEvent): void {
    const edit = edits.of(dateAt(event) ?? "");
    if (edit?.isTouched) void edits.save(edit);
  }

  function forget(): void {
    edits.forget();
    saved.forget();
  }

  function onInput(date: string, { value }: { value: string }): void {
    // What was refused while the field had the focus is told above the table, with the server's text.
    edits.type(date, value, saved.refusedOf(date) ? saved.expectedOf(date) : seen);
  }

  bindActions(host, page, { input: { note: onInput } });
  page.addEventListener("keydown", onKey, { signal });
  page.addEventListener("focusin", onFocus, { signal });
  page.addEventListener("focusout", onLeave, { signal });
  for (const type of ["tarkel:offline-actions-confirmed", "tarkel:offline-actions-removed"] as const) {
    addEventListener(type, ({ detail }) => detail.kind === "summary-note" && load(), { signal });
  }
  for (const type of [ACCOUNT_CHANGING, "tarkel:offline-access-paused"]) addEventListener(type, forget, { signal });
  addEventListener("storage", ({ key }) => key === ACCOUNT_CHANGING && forget(), { signal });

  return {
    fieldHtml,
    paint,
    reset(visit) {
      stay = visit;
      void visit.track(open());
    },
    load: () => saved.isRead() || load(),
    refresh: (context) => (saved.isRead() && !saved.hasUnread() ? saved.refresh(context) : load()),
    isEditing: () => edits.all().some(({ saving }) => saving),
    async settle() {
      await Promise.all(edits.all().map((edit) => (edit.isTouched ? edits.save(edit) : edit.saving)));
      return true;
    },
  };
}
