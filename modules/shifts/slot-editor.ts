import type { Host } from "../../contracts/host";
import type { ShiftSlot } from "../../contracts/shifts";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { paint, paintText } from "../../lib/dom/paint";
import { WEEKDAYS_SHORT, weekdayIndex } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import { cityFacts } from "../../lib/domain/city";
import { isQuickStatus } from "../../lib/domain/offline-catalogue";
import { byName } from "../../lib/domain/people";
import { telHref, validatePhone, waPhone } from "../../lib/domain/phone";
import { employeesCalled, onlyOneCalled } from "../../lib/domain/roster";
import { employeeBooked, SHIFT_STATUS_MAP, SHIFT_STATUSES, SHIFT_TIMES } from "../../lib/domain/shift-board";
import { globals } from "../../lib/globals";
import { asRecord, asText } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { tellDone } from "../../lib/screen/ending";
import { createFormDialog } from "../../lib/screen/form-dialog";
import { type Fields, fieldOf } from "../../lib/screen/form-fields";
import { offerDraft } from "../../lib/screen/offered-draft";
import { isFailed, refusal, report } from "../../lib/screen/outcome";
import { readPhone } from "../../lib/screen/phone-field";
import { replaceRefused } from "../../lib/screen/refused-writes";
import type { Board } from "./context";
import { createDayMark } from "./day-mark";
import { createFormReceipt } from "./form-receipt";
import { dayDotMonth, slotsAt, type Week, weekEntityKey } from "./week";
import { notLoaded } from "./writes";

interface Editing {
  date: string;
  time: string;
  /** Absent for a new record. The baseline is the one that the person has seen, not that of a later read. */
  saved?: { id: string; baseline: unknown };
  /** In place of the booking by now: the one that a refused edit stood on. */
  stoodOn?: Record<string, unknown>;
}

const FIELD_NAMES = ["name", "phone", "status", "slot_time"] as const;

const savedOf = (slot: ShiftSlot | undefined) => slot && { id: slot.id, baseline: slot._offlineCurrent };
const CHANGED = "Изменения сохранены";
const optionHtml = (value: string, label = value) => html`<option value="${value}">${label}</option>`;

function readSlot(fields: Fields, { state, city }: Host, isPhoneTyped: boolean) {
  const name = fields.text("name", "Укажи имя");
  const phone = readPhone(fields, state.cities, city.code(), {
    stored: isPhoneTyped ? undefined : fields.text("phone"),
  });
  return { name, phone, status: fields.text("status"), slot_time: fields.text("slot_time") };
}

/** One that waits is on no board yet, so a colleague's equal one is easily booked again. Namesakes are for the server to judge. */
function isBooked(week: Week, date: string, { name, phone, slot_time }: ReturnType<typeof readSlot>): boolean {
  return slotsAt(week.slots, date, slot_time).some(
    (slot) => nameKey(slot.name) === nameKey(name) && waPhone(slot.phone) === waPhone(phone),
  );
}

export function createSlotEditor(board: Board) {
  const { host, writes } = board;
  const elements = findElements({
    shiftSlotDialog: "dialog",
    shiftSlotForm: "form",
    shiftSlotTitle: "element",
    shiftSlotWhen: "element",
    shiftSlotNames: "datalist",
    shiftSlotCall: "a",
    shiftSlotMark: "element",
    shiftSlotReceipt: "element",
    shiftSlotSave: "button",
    deleteShiftSlotButton: "button",
  });
  const field = (name: string) => fieldOf(elements.shiftSlotForm, name);
  /** What the form last knew to be on the server. */
  let stored: Partial<Record<(typeof FIELD_NAMES)[number], unknown>> = {};
  /** Whose number stands in the form, as far as the directory has given it: a typed one belongs to nobody. */
  let phoneOf = "";
  /** The booking that this form is deleting. It is on the server a moment before the form hears of it. */
  let leaving = "";

  const dayMark = createDayMark(host, elements.shiftSlotMark);
  const receipt = createFormReceipt(host, elements.shiftSlotReceipt, {
    confirmed({ key, id, baseline, body }) {
      stored = body;
      if (dialog.finish()) tellDone(host, key, CHANGED);
      else if (dialog.subject) dialog.adopt({ ...dialog.subject, saved: { id, baseline } });
    },
    async refused(change) {
      dialog.refuse("");
      const { subject } = dialog;
      const found = subject && (await presentSlot(subject));
      if (found) dialog.meet({ ...found, ...change });
    },
  });

  const dialog = createFormDialog<Editing, ReturnType<typeof readSlot>>(host, elements.shiftSlotDialog, {
    fill,
    read(fields) {
      const slot = readSlot(fields, host, !phoneOf);
      // Many a newcomer's card has no more than a first name.
      const isWhole = slot.name === stored.name || globals.findEmployeeByName(slot.name) !== null;
      const called = isWhole ? [] : employeesCalled(board.roster(), slot.name);
      const names = called.map(({ full_name }) => full_name).join(", ");
      // Booked under half a name, none of them would be expected.
      if (called.length > 1) fields.refuse(`Таких в команде несколько: ${names}. Впиши имя и фамилию`, "name");
      return slot;
    },
    send: save,
    success: false,
    present: (_failure, editing) => presentSlot(editing),
    keptAs: ({ date, time, saved }) => saved?.id ?? `new:${host.city.code()}:${date} ${time}`,
    recalled() {
      const { subject } = dialog;
      if (subject && !subject.saved)
        offerDraft(elements.shiftSlotForm.querySelector<HTMLInputElement>("[name=name]"), () => {
          if (dialog.subject === subject) dialog.refill(subject);
        });
    },
    adds: ({ saved }) => !saved,
    staysOpen: ({ kind }) => kind === "queued",
    onSending: (isSending) => paintText(elements.shiftSlotSave, isSending ? "Сохраняю…" : "Сохранить"),
    done(outcome, { isLate }, { saved }) {
      if (outcome.kind === "accepted") {
        tellDone(host, outcome.key, saved ? CHANGED : "Человек добавлен в смену");
        void board.reload();
      } else if (!saved) report(host, outcome);
      else if (!isLate) receipt.follow(outcome.key);
    },
    closed: receipt.reset,
  });

  /** The booking that a refused save was about. */
  async function presentSlot(editing: Editing) {
    const isFresh = await board.reload();
    if (!isFresh || !editing.saved || editing !== dialog.subject) return undefined;
    // One that is gone stays gone: its person may have withdrawn it, which the refusal says.
    const slot = board.slotById(editing.saved.id);
    return slot && { subject: { date: slot.slot_date, time: slot.slot_time, saved: savedOf(slot) } };
  }

  function showCallLink(): void {
    const { country } = cityFacts(host.state.cities, host.city.code());
    const href = telHref(validatePhone(field("phone").value, country).value);
    elements.shiftSlotCall.hidden = !href;
    elements.shiftSlotCall.href = href;
  }

  /** Whom the form speaks of may change with every letter. */
  function showPerson(date = dialog.subject?.date): void {
    showCallLink();
    const person = { name: field("name").value, phone: field("phone").value };
    if (date)
      dayMark.of(
        employeeBooked(board.roster(), (each) => each.full_name, person),
        date,
      );
  }

  function fill(editing: Editing): void {
    const { date, time, saved, stoodOn } = editing;
    const present = saved && board.slotById(saved.id);
    const slot = present && { ...present, ...stoodOn };
    stored = slot ?? {};
    const status = slot ? slot.status : "confirmed";
    // A request keeps its status unless another is chosen.
    const own = !SHIFT_STATUS_MAP[status] && optionHtml(status, "на подтверждении");
    paint(field("status"), html`${own}${SHIFT_STATUSES.map(({ code, label }) => optionHtml(code, label))}`);
    paint(field("slot_time"), html`${SHIFT_TIMES.map((each) => optionHtml(each))}`);
    field("name").value = slot?.name ?? "";
    field("phone").value = slot?.phone ?? "";
    phoneOf = slot?.name ?? "";
    field("status").value = status;
    field("slot_time").value = SHIFT_TIMES.includes(time) ? time : "11:00";
    paint(elements.shiftSlotWhen, html`<span>${WEEKDAYS_SHORT[weekdayIndex(date)]}</span> ${dayDotMonth(date)}`);
    paintText(elements.shiftSlotTitle, saved ? "Запись на смену" : "Новая запись");
    elements.deleteShiftSlotButton.hidden = !saved;
    showPerson(date);
  }

  /** What the person has not touched is sent as it is by now: their other window may have changed it. */
  function withUntouched(typed: ReturnType<typeof readSlot>, id: string | undefined): ReturnType<typeof readSlot> {
    const present = id === undefined ? undefined : board.slotById(id);
    const values = { ...typed };
    for (const name of FIELD_NAMES) if (present && values[name] === stored[name]) values[name] = present[name];
    return values;
  }

  async function save(typed: ReturnType<typeof readSlot>, { date, saved }: Editing) {
    if (receipt.holdsSave(dialog.isDirty())) return undefined;
    await receipt.replaceRefused();
    // The form has the status, too.
    if (saved) await replaceRefused(({ body }) => body.id === saved.id && isQuickStatus(body));
    const week = board.week();
    if (!week) return notLoaded();
    const values = withUntouched(typed, saved?.id);
    if (!saved && isBooked(week, date, values)) return refusal("Этот человек уже записан на это время");
    const weekKey = weekEntityKey(week);
    return writes.send(week, {
      path: "/api/shift-slots",
      title: values.name,
      ...(saved
        ? {
            body: { ...values, id: saved.id },
            operation: "shift.slot.update",
            current: saved.baseline,
            entityKey: `slot:${saved.id}`,
          }
        : {
            body: { ...values, slot_date: date },
            operation: "shift.slot.create",
            current: (await writes.waitingBaselineOf(weekKey)) ?? week.baseline,
            entityKey: weekKey,
          }),
    });
  }

  /** The next save takes the place of an edit that was refused before, so its text comes back first. */
  function resumeRefused(editing: Editing): void {
    const refused = editing.saved && writes.refusedEditOf(editing.saved.id);
    if (!refused) return;
    const { body, keys } = refused;
    dialog.resume({
      key: keys,
      before: { ...editing, stoodOn: asRecord(body.expectedCurrent) },
      type() {
        for (const name of FIELD_NAMES) field(name).value = asText(body[name]);
      },
      now: editing,
    });
    keys.forEach(receipt.follow);
  }

  async function deleteCurrentSlot(): Promise<void> {
    const [week, saved] = [board.week(), dialog.subject?.saved];
    if (!week || !saved || leaving === saved.id) return;
    leaving = saved.id;
    await receipt.replaceRefused();
    const outcome = await writes.send(week, {
      path: `/api/shift-slots/${encodeURIComponent(saved.id)}`,
      method: "DELETE",
      body: { id: saved.id },
      operation: "shift.slot.delete",
      current: saved.baseline,
      entityKey: `slot:${saved.id}`,
      title: "Удаление смены",
    });
    if (isFailed(outcome)) leaving = "";
    if (isFailed(outcome)) host.toast(outcome.message, "error");
    else if (outcome.kind === "queued" && dialog.subject?.saved?.id === saved.id) receipt.follow(outcome.key);
    else if (outcome.kind === "accepted") {
      closeIfAbout(saved.id);
      await board.reload();
    }
  }

  function closeIfAbout(id: string): void {
    if (dialog.subject?.saved?.id === id) dialog.close();
  }

  /** The directory's number follows the name; one that was typed is never replaced. */
  function completeFromRoster(isNamed: boolean): void {
    const [name, phone] = [field("name"), field("phone")];
    const called = isNamed ? onlyOneCalled(board.roster(), name.value) : null;
    const employee = globals.findEmployeeByName(name.value) ?? called;
    const given = globals.findEmployeeByName(phoneOf)?.phone;
    if (isNamed && employee) name.value = employee.full_name.trim() || name.value;
    // Half a name is nobody's yet, and a remark behind it names no other person.
    if (!employee && (!isNamed || nameKey(name.value).startsWith(nameKey(phoneOf)))) return;
    if (phone.value.trim() && waPhone(phone.value) !== waPhone(given ?? "")) return;
    phone.value = employee?.phone ?? "";
    phoneOf = employee?.full_name ?? "";
  }

  function followName(mendsName: boolean): void {
    completeFromRoster(mendsName);
    showPerson();
  }

  function followPhone(): void {
    phoneOf = "";
    showPerson();
  }

  writes.onEnded(({ state, body }) => {
    if (body.offlineOperation !== "shift.slot.delete") return;
    if (state === "confirmed") closeIfAbout(asText(body.id));
    leaving = "";
  });
  bindActions(host, elements.shiftSlotForm, {
    click: { "slot-delete": deleteCurrentSlot },
    input: { "slot-name": () => followName(false), "slot-phone": followPhone },
    change: { "slot-name": () => followName(true) },
  });

  return {
    /** Without an id, or with one that is gone, a new record in that cell. */
    open(date: string, time: string, id = "", status?: string): void {
      const editing = { date, time, saved: savedOf(board.slotById(id)) };
      // The last one may have been marked anew since.
      dayMark.of("", "");
      if (!board.week() || !dialog.open(editing)) return;
      receipt.reset();
      leaving = "";
      resumeRefused(editing);
      showPerson();
      if (status) field("status").value = status;
      field("name").focus();
    },
    close: dialog.close,
    paint(): void {
      const team = board.roster().filter(({ status }) => status !== "fired");
      const names = byName(team, ({ full_name }) => full_name);
      paint(
        elements.shiftSlotNames,
        html`${names.map(({ full_name }) => html`<option value="${full_name}"></option>`)}`,
      );
      // The roster may arrive after the form has opened.
      if (elements.shiftSlotDialog.open) showPerson();
    },
  };
}
