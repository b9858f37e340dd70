/*
 * Runs the dialog in which a staffing template is created or changed, as a grid of numbers by
 * weekday and time. The form dialog calls fill to show a template, readTemplate to collect the
 * values and save to send them. A subject of undefined stands for a new template; otherwise its id
 * and baseline go along with the write. An edit that is only queued keeps the dialog open, and the
 * receipt follows it until it is confirmed or refused.
 */
import type { Html } from "../../contracts/html";
import type { ShiftTemplate, ShiftTemplateCell } from "../../contracts/shifts";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { paint, paintText } from "../../lib/dom/paint";
import { WEEKDAYS_SHORT } from "../../lib/domain/calendar";
import { MAX_CAPACITY, SHIFT_TIMES } from "../../lib/domain/shift-board";
import { tellDone } from "../../lib/screen/ending";
import { createFormDialog } from "../../lib/screen/form-dialog";
import { type Fields, fieldOf } from "../../lib/screen/form-fields";
import { report } from "../../lib/screen/outcome";
import type { Read } from "../../lib/screen/read";
import type { Board } from "./context";
import { createFormReceipt } from "./form-receipt";
import type { Source } from "./week";
import { notLoaded } from "./writes";

export interface Templates extends Source {
  list: ShiftTemplate[];
  baseline: unknown;
}

/** Nothing for a new template. */
type Saved = { id: string; baseline: unknown; template?: ShiftTemplate } | undefined;

const savedOf = (template: ShiftTemplate | undefined): Saved =>
  template && { id: template.id, baseline: template._offlineCurrent, template };
const SAVED = "Шаблон сохранён";
/**
 * The grid, readTemplate and fill all find a cell by this name, so they have to build it here.
 */
const cellName = (weekday: number, time: string) => `cell-${weekday}-${time}`;

function gridHtml(): Html {
  const inputHtml = (time: string) => (day: string, weekday: number) =>
    html`<input class="input" type="number" min="0" max="${MAX_CAPACITY}" inputmode="numeric" value="0"
      name="${cellName(weekday, time)}" data-weekday="${weekday}" data-time="${time}" aria-label="${day} ${time}">`;
  return html`<b></b>${WEEKDAYS_SHORT.map((day) => html`<b>${day}</b>`)}${SHIFT_TIMES.map(
    (time) => html`<span class="note">${time}</span>${WEEKDAYS_SHORT.map(inputHtml(time))}`,
  )}`;
}

/**
 * Returns only cells above zero: "2.7" becomes 2, while an empty, zero or unreadable value leaves
 * its cell out of the list.
 */
function readTemplate(fields: Fields) {
  const name = fields.text("name", "Введи название");
  const cells = SHIFT_TIMES.flatMap((slotTime) =>
    WEEKDAYS_SHORT.flatMap((_, weekday): ShiftTemplateCell[] => {
      const capacity = Math.floor(Number(fields.text(cellName(weekday, slotTime))));
      return capacity > 0 ? [{ weekday, slotTime, capacity }] : [];
    }),
  );
  return { name, note: fields.text("note"), cells };
}

export function createTemplateEditor({ host, writes }: Board, templates: Read<Templates>, showList: () => unknown) {
  const elements = findElements({
    shiftTemplateDialog: "dialog",
    shiftTemplateForm: "form",
    shiftTemplateTitle: "element",
    shiftTemplateGrid: "element",
    shiftTemplateReceipt: "element",
  });
  const field = (name: string) => fieldOf(elements.shiftTemplateForm, name);
  const templateOf = (saved: Saved) => templates.data?.list.find(({ id }) => id === saved?.id);

  const receipt = createFormReceipt(host, elements.shiftTemplateReceipt, {
    // If the dialog does not finish, it stays with the confirmed id and baseline, so that the next
    // save builds on them.
    confirmed({ key, id, baseline }) {
      if (dialog.finish()) {
        tellDone(host, key, SAVED);
        void showList();
      } else adopt({ id, baseline });
    },
    async refused(change) {
      dialog.refuse("");
      const { subject } = dialog;
      // The dialog may have moved to another template during the reload; the subject is compared
      // again so that this refusal does not touch that one.
      if (!subject || !(await templates.reload()) || subject !== dialog.subject) return;
      const newest = savedOf(templateOf(subject));
      if (newest) dialog.meet({ subject: newest, ...change });
      // A colleague has deleted it: what is typed can still be saved, as a new one.
      else adopt(undefined);
    },
  });

  const dialog = createFormDialog<Saved, ReturnType<typeof readTemplate>>(host, elements.shiftTemplateDialog, {
    fill,
    read: readTemplate,
    send: save,
    // Gives the dialog the newest version from a fresh read. There is none for a new template,
    // after a failed reload or when the template has gone from the list.
    async present(_failure, saved) {
      const subject = saved && (await templates.reload()) ? savedOf(templateOf(saved)) : undefined;
      return subject && { subject };
    },
    success: false,
    adds: (saved) => !saved,
    staysOpen: ({ kind }) => kind === "queued",
    done(outcome, { isLate }, saved) {
      // Only an edit of a saved template is followed by its key; a queued new one is just
      // reported. A late outcome is not followed either.
      if (outcome.kind === "queued" && saved) return isLate || receipt.follow(outcome.key);
      if (outcome.kind === "queued") return report(host, outcome);
      tellDone(host, outcome.key, SAVED);
      return showList();
    },
    closed: receipt.reset,
  });

  function showTitle(saved: Saved): void {
    paintText(elements.shiftTemplateTitle, saved ? "Изменить шаблон" : "Новый шаблон");
  }

  function adopt(saved: Saved): void {
    dialog.adopt(saved);
    showTitle(saved);
  }

  function fill(saved: Saved): void {
    const { name = "", note = "", cells = [] } = saved?.template ?? {};
    // Painted anew before any cell is set: the inputs must exist for field() to find them, and
    // those without a stored cell start at 0.
    paint(elements.shiftTemplateGrid, gridHtml());
    field("name").value = name;
    field("note").value = note;
    for (const { weekday, slotTime, capacity } of cells) {
      // A stored cell whose day or time is not in the grid has no input. The next save is read
      // from the grid, so it goes without that cell.
      if (WEEKDAYS_SHORT[weekday] && SHIFT_TIMES.includes(slotTime))
        field(cellName(weekday, slotTime)).value = String(capacity);
    }
    showTitle(saved);
  }

  async function save(values: ReturnType<typeof readTemplate>, saved: Saved) {
    // While the receipt holds the save, nothing is sent and undefined is returned.
    if (receipt.holdsSave(dialog.isDirty())) return undefined;
    await receipt.replaceRefused();
    const source = templates.data;
    if (!source) return notLoaded();
    // New templates have no id yet, so they share a key for the whole city. A baseline already
    // waiting under that key goes before the one last read.
    const entityKey = `templates:${source.city}`;
    return writes.send(source, {
      path: "/api/shift-templates",
      title: values.name,
      ...(saved
        ? {
            body: { ...values, id: saved.id },
            operation: "shift.template.update",
            current: saved.baseline,
            entityKey: `template:${saved.id}`,
          }
        : {
            body: values,
            operation: "shift.template.create",
            current: (await writes.waitingBaselineOf(entityKey)) ?? source.baseline,
            entityKey,
          }),
    });
  }

  return {
    open(template?: ShiftTemplate): void {
      // When the dialog does not open, the receipt and the focus stay as they are.
      if (!dialog.open(savedOf(template))) return;
      receipt.reset();
      field("name").focus();
    },
    close: dialog.close,
  };
}
