// What to look over before a shift. The ticks are this device's alone, and stay until they are taken off.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { asRecord } from "../../../lib/parse";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";

const KEY = "tkc_acad_checklist";

/**
 * Ticks are stored by position in this list, so moving or inserting a line would hand a saved tick
 * to a different text.
 */
const ACAD_CHECKLIST = [
  "Аккумуляторы заряжены, запасной с собой",
  "Карта памяти вставлена, на ней есть место",
  "Объектив и экран камеры чистые",
  "Пауэрбанк и провод в сумке",
  "Телефон заряжен, кабинет открывается",
  "Бейдж на месте, одежда опрятная",
];

const ticks = () => asRecord(readStoredJson(KEY));

/** An entry of an older, longer list does not count. */
function countText(record = ticks()): string {
  // Walks the list, not the record: with 0 and 9 ticked and 1 set to false the text is "1/6".
  return `${ACAD_CHECKLIST.filter((_text, index) => record[index] === true).length}/${ACAD_CHECKLIST.length}`;
}

export function checklistHtml(isQuiet: boolean): Html {
  const record = ticks();
  // Decides only whether the fold starts open; ticking the last line later does not close it.
  const isDone = ACAD_CHECKLIST.every((_text, index) => record[index] === true);
  return html`<details class="panel acad-fold"${!isQuiet && !isDone && html` open`}>
    <summary><span>Чек-лист перед сменой</span><span class="caption" data-acad-checked>${countText(record)}</span>${icon("chevron-down", "fold-mark")}</summary>
    <div class="acad-fold-body">${ACAD_CHECKLIST.map(
      (text, index) =>
        html`<label class="choice"><input class="check" type="checkbox" data-acad-checklist="${index}"${record[index] === true && html` checked`}>${text}</label>`,
    )}</div>
  </details>`;
}

export function tickChecklist(index: string, box: HTMLInputElement): void {
  // Storage is read again before each write, so the other ticks are kept. An unticked box is
  // stored as `false`, not removed.
  const record = { ...ticks(), [index]: box.checked };
  writeStoredJson(KEY, record);
  // Only the counter's text changes, which leaves the fold and the focus as they are.
  const count = box.closest("details")?.querySelector("[data-acad-checked]");
  if (count) count.textContent = countText(record);
}
