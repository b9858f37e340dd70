// What the season's archive and the history say alike of a final or a cancellation.

import type { DuelSideKind } from "../../../contracts/arena";
import type { DuelArchiveEntry } from "../../../contracts/arena-league";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Marks, marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { dottedDate } from "../../../lib/domain/dates";
import { buttonHtml } from "../../../lib/screen/look/controls";
import "./league.css";

/**
 * Both the label and the icon of a row come from here. The Record type makes the compiler ask for
 * an entry as soon as DuelSideKind gains a kind.
 */
export const KINDS: Readonly<Record<DuelSideKind, { word: string; icon: string }>> = {
  photo: { word: "Фотографы", icon: "camera" },
  city: { word: "Города", icon: "landmark" },
};

/**
 * An entry may come with an empty date, which is then said in words and not formatted.
 */
export function dateLabel({ date }: DuelArchiveEntry): string {
  return date ? dottedDate(date) : "Дата не указана";
}

/**
 * The shown name goes before the plain one, and a side with neither is dropped. The list can thus
 * be shorter than the participants, or empty, and callers need a title of their own for that case.
 */
export function namesOf({ participants }: DuelArchiveEntry): string[] {
  return participants.map((side) => side.displayName || side.name).filter(Boolean);
}

/**
 * The kind travels with the id, so that whoever handles the press can tell a photographers' duel
 * from a city one.
 */
export function rematchButtonHtml({ id, kind }: DuelArchiveEntry, label: string, hint?: string): Html {
  const marks = { "data-duel-rematch": id, "data-duel-kind": kind, title: hint };
  return buttonHtml({ label, icon: "repeat-2", isSmall: true, marks });
}

/**
 * Tests nothing itself: the caller must first see that the entry is settled and that canCancel is
 * set, as the history's row does.
 */
export function cancelFinalHtml({ id }: DuelArchiveEntry): Html {
  const marks = { "data-duel-cancel-final": id, "data-requires-write": true };
  return buttonHtml({ label: "Отменить финал", kind: "quiet", isSmall: true, marks });
}

/**
 * The order of `notes` matters: the first one also helps to name the right-hand part of the row,
 * so it should be the line that identifies the entry.
 */
interface EntryRow {
  key: string;
  kind: DuelSideKind;
  title: HtmlValue;
  notes: readonly HtmlValue[];
  /** On the right: a status, a sum, buttons. */
  end: HtmlValue;
  marks?: Marks;
}

export function entryRowHtml({ key, kind, title, notes, end, marks }: EntryRow): Html {
  return html`<li class="duel-entry" data-record data-key="${key}"${marksHtml(marks)}>
    <span class="duel-entry-kind">${icon(KINDS[kind].icon)}</span>
    <div class="duel-entry-text"><b>${title}</b>${notes.map((note) => html`<span class="note">${note}</span>`)}</div>
    <div class="duel-entry-end"${rowName(title, notes[0])}>${end}</div>
  </li>`;
}

/** `sum` is false where no money moved. */
export function transferHtml(sum: HtmlValue): Html {
  // Callers write `transferMinor !== 0 && …`, so a zero arrives here as false and becomes the
  // words instead of a sum of 0.
  return html`<span class="duel-entry-sum">${sum ? html`<b class="amount">${sum}</b>` : html`<span class="note">без перевода</span>`}</span>`;
}
