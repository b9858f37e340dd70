// The list of a city's staffing patterns, and what they do to the shown week's norm. Bookings are never touched.

import type { Html } from "../../contracts/html";
import type { Reply } from "../../contracts/reply";
import type { ShiftTemplate } from "../../contracts/shifts";
import { waitAtMost } from "../../lib/async";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { rowName } from "../../lib/dom/row-name";
import { sumOf } from "../../lib/domain/money";
import { isLeased } from "../../lib/domain/shift-replies";
import { withQuery } from "../../lib/net/api";
import { asNumber, asRecords, asText } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { tellDone } from "../../lib/screen/ending";
import { presentWrites } from "../../lib/screen/follow";
import { buttonHtml, iconButtonHtml } from "../../lib/screen/look/controls";
import { createModal } from "../../lib/screen/modal";
import { createRead } from "../../lib/screen/read";
import { pluralize } from "../../lib/text";
import type { Board } from "./context";
import { createTemplateEditor, type Templates } from "./template-editor";
import type { Week } from "./week";
import { isAbout, type ShiftCommand } from "./writes";

const cellsText = (count: number) => `${count} ${pluralize(count, "ячейка", "ячейки", "ячеек")}`;

/**
 * Opening the editor waits no longer than this for the queued edits; after it, the template is
 * taken as listed.
 */
const OUTBOX_PATIENCE_MS = 1000;

/**
 * Takes rows of the server's reply as well as a template overlaid with a queued edit. The baseline
 * is passed on unparsed, because it is later sent back and compared as it came.
 */
function parseTemplate(row: Record<string, unknown>): ShiftTemplate {
  const cells = asRecords(row.cells).map(({ weekday, slotTime, capacity }) => ({
    weekday: asNumber(weekday),
    slotTime: asText(slotTime),
    capacity: asNumber(capacity),
  }));
  return {
    id: asText(row.id),
    name: asText(row.name),
    note: asText(row.note),
    cells,
    _offlineCurrent: row._offlineCurrent,
  };
}

function cardHtml({ id, name, note, cells }: ShiftTemplate, hasWeek: boolean): Html {
  // Cells and places differ: three cells with capacities 2, 1 and 3 give 3 cells and 6 places.
  const size = `${cellsText(cells.length)} · мест: ${sumOf(cells, ({ capacity }) => capacity)}`;
  return html`<article class="shift-template" data-key="${id}" data-template="${id}"${rowName(name)}>
    <div><b data-i18n-skip>${name}</b>${note && html`<p class="caption" data-i18n-skip>${note}</p>`}<p class="note">${size}</p></div>
    <div class="toolbar">
      ${buttonHtml({ label: "Применить", icon: "calendar-check", marks: { "data-template-apply": id, "data-requires-write": true, disabled: !hasWeek } })}
      ${iconButtonHtml({ label: "Изменить шаблон", icon: "pencil", kind: "quiet", marks: { "data-template-edit": id, "data-requires-write": true } })}
      ${iconButtonHtml({ label: "Удалить", icon: "trash-2", kind: "quiet", marks: { "data-template-delete": id, "data-requires-write": true } })}
    </div>
  </article>`;
}

/**
 * Ties the list dialog, its read and the editor together. The read holds the only copy of the
 * list; paint draws it, and the actions look templates up in it by id. The editor gets the same
 * read, and open as its way back to the list after a save. Changes to the week's norm go through
 * changeNorm, while a deletion goes to writes.run directly.
 */
export function createTemplates(board: Board) {
  const { host, writes } = board;
  const elements = findElements({
    shiftTemplatesDialog: "dialog",
    shiftTemplatesNotice: "element",
    shiftTemplatesList: "element",
    shiftTemplateNewButton: "button",
    shiftTemplateClearWeekButton: "button",
  });
  const modal = createModal(host, elements.shiftTemplatesDialog);
  const url = () => withQuery("/api/shift-templates", { city: host.city.code() });
  // The city is stored beside the list, and creating or deleting a template takes it from there,
  // not from the host.
  const read = createRead<Templates>(host, {
    url,
    parse: (reply) => ({
      city: host.city.code(),
      readPath: url(),
      isLeased: isLeased(reply),
      list: asRecords(reply.templates).map(parseTemplate),
      baseline: reply.offlineCurrent,
    }),
    paint,
    notice: () => elements.shiftTemplatesNotice,
    failure: "Шаблоны не загрузились",
  });
  const editor = createTemplateEditor(board, read, open);
  const templateOf = (id: string) => read.data?.list.find((template) => template.id === id);

  // Tells an unread list from an empty one: unread draws no rows and disables the new button,
  // empty shows the hint. Without a shown week the list can still be edited, but applying and
  // clearing are disabled, so this has to run again when the week comes or goes.
  function paint(): void {
    const list = read.data?.list;
    const hasWeek = Boolean(board.week());
    const empty = list?.length === 0 && html`<p class="empty">Шаблонов пока нет. Создай первый.</p>`;
    patch(elements.shiftTemplatesList, html`${empty}${list?.map((template) => cardHtml(template, hasWeek))}`);
    elements.shiftTemplateNewButton.toggleAttribute("disabled", !list);
    elements.shiftTemplateClearWeekButton.toggleAttribute("disabled", !hasWeek);
  }

  function open(): Promise<boolean> {
    modal.open();
    return read.reload();
  }

  /** A save carries the whole template, so one that is opened again begins with the edits that still wait here. */
  async function withOwnEdits(template: ShiftTemplate): Promise<ShiftTemplate> {
    const filter = { entityKey: `template:${template.id}`, operation: "shift.template.update" };
    // Edits stay undefined without the global or when the wait yields nothing; the listed template
    // is then used unchanged.
    const edits = globalThis.TarkelPWA && (await waitAtMost(presentWrites(host, filter), OUTBOX_PATIENCE_MS));
    // The last match wins. A confirmed edit counts only while the listed baseline equals the one
    // it was made against; once the list is read again with a new baseline, the list itself is the
    // newer source.
    const newest = edits?.findLast(
      ({ state, body }) =>
        state === "waiting" ||
        // The list may not have been read since.
        (state === "confirmed" && isCanonicallyEqual(body.expectedCurrent, template._offlineCurrent)),
    );
    // Name, note and cells come from the edit, whatever it lacks from the listed template.
    return newest ? parseTemplate({ ...template, ...newest.body }) : template;
  }

  async function edit(template?: ShiftTemplate): Promise<void> {
    const shown = template && (await withOwnEdits(template));
    // The list may have been closed during the wait for queued edits; the editor must not pop up
    // then.
    if (!modal.isOpen()) return;
    modal.close();
    editor.open(shown);
  }

  // Applying and clearing share one key per city and week, as both replace the same norm. A queued
  // change is only announced: the dialog stays open and the board is not reloaded, since the
  // server has not made the change yet.
  function changeNorm(week: Week, command: Omit<ShiftCommand, "entityKey">, success: (reply: Reply) => string) {
    return writes.run(week, { ...command, entityKey: `capacity:${week.city}:${week.monday}` }, (reply, queuedKey) => {
      tellDone(host, queuedKey, success(reply));
      if (queuedKey) return;
      modal.close();
      return board.reload();
    });
  }

  async function applyShiftTemplate(id: string): Promise<void> {
    // Both are taken before the question, so the write concerns the week and template that the
    // user was asked about, even if the board moves on meanwhile.
    const [week, template] = [board.week(), templateOf(id)];
    if (!week || !template) return;
    if (!(await host.confirm(`Применить шаблон «${template.name}» к текущей неделе? Норма недели будет заменена.`)))
      return;
    // Two baselines go along, the template's and the norm's, because the result depends on both.
    await changeNorm(
      week,
      {
        path: "/api/shift-templates/apply",
        body: { templateId: id, week: week.monday },
        operation: "shift.template.apply",
        current: { template: template._offlineCurrent, capacity: week.normBaseline },
        title: "Применение шаблона",
      },
      ({ applied }) => `Норма недели задана: ${cellsText(asNumber(applied))}`,
    );
  }

  async function clearShiftWeekCapacity(): Promise<void> {
    const week = board.week();
    // The norm's baseline is enough here, as no template takes part.
    if (!week || !(await host.confirm("Сбросить норму укомплектованности текущей недели?"))) return;
    await changeNorm(
      week,
      {
        path: "/api/shift-templates/clear-week",
        body: { week: week.monday },
        operation: "shift.template.clear-week",
        current: week.normBaseline,
        title: "Сброс нормы недели",
      },
      ({ deleted }) => `Норма недели сброшена (${asNumber(deleted)})`,
    );
  }

  async function deleteShiftTemplate(id: string): Promise<void> {
    const [source, template] = [read.data, templateOf(id)];
    // The key below is the one that the editor uses for updates of this template, so edits and
    // deletion concern the same entity.
    if (!source || !template || !(await host.confirm(`Удалить шаблон «${template.name}»?`))) return;
    await writes.run(
      source,
      {
        path: withQuery(`/api/shift-templates/${encodeURIComponent(id)}`, { city: source.city }),
        method: "DELETE",
        body: { id },
        operation: "shift.template.delete",
        current: template._offlineCurrent,
        entityKey: `template:${id}`,
        title: "Удаление шаблона",
      },
      (_reply, queuedKey) => {
        tellDone(host, queuedKey, "Шаблон удалён");
        // Only a deletion that has gone through is worth a new read; for a queued one the key is
        // returned instead.
        return queuedKey || read.reload();
      },
    );
  }

  // Queued writes end later, with the dialog perhaps long closed; their end brings the list up to
  // date.
  writes.onEnded((write) => isAbout("template", write) && read.reload());
  // The new-template action calls edit() through a wrapper, so that the action's own arguments are
  // not taken for a template.
  bindActions(host, elements.shiftTemplatesDialog, {
    click: {
      "template-new": () => edit(),
      "template-edit": (id) => templateOf(id) && edit(templateOf(id)),
      "template-apply": applyShiftTemplate,
      "template-delete": deleteShiftTemplate,
      "norm-clear": clearShiftWeekCapacity,
    },
  });

  return {
    open,
    paint,
    belongTo: read.belongTo,
    // Either dialog may be the open one, as the list closes when the editor opens.
    close(): void {
      modal.close();
      editor.close();
    },
  };
}
