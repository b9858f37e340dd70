// Books an interview: for somebody new, or for a lead, whose contacts and source the server takes over itself.
import type { LeadRecord } from "../../../contracts/hiring";
import { actingProfile } from "../../../lib/acting-profile";
import { findElements } from "../../../lib/dom/elements";
import { paint } from "../../../lib/dom/paint";
import { addDaysIso, cityDateIso, cityWallClockToMs, isCalendarDate } from "../../../lib/domain/dates";
import { isHiringOnly } from "../../../lib/domain/hiring-only";
import { formatPhone } from "../../../lib/domain/phone";
import { serverNow } from "../../../lib/net/server-clock";
import { AT_ONCE_MS } from "../../../lib/net/waited-writes";
import { asRecord, asText } from "../../../lib/parse";
import { answerTo } from "../../../lib/screen/answer";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { type Fields, fieldOf } from "../../../lib/screen/form-fields";
import { type Accepted, type Outcome, type Queued, report } from "../../../lib/screen/outcome";
import { createAttributionBlock } from "../attribution/block";
import { otherCityTitle, prepareHiringCitySelect } from "../attribution/city-select";
import type { Hiring } from "../context";
import { createDrafts } from "../drafts";
import { meetingText } from "../recruiting/candidate";
import { CITY_CLOSED, canWriteIn, interviewCities } from "../rights";
import type { Meeting } from "../writes/fields";
import { asksForSms, type NewInterview } from "../writes/interviews";
import {
  fillFields,
  fillSms,
  INVALID_DATE,
  interviewFieldsHtml,
  readInterview,
  readMeeting,
  USUAL_TIME,
} from "./fields";

/**
 * Opens one reusable form that books an interview, either from scratch or from an existing lead.
 * Opening settles city and date and remembers the account and city it was opened under; fill,
 * read, send and done then run through the form dialog with that opening. A new booking goes
 * through drafts and may be queued on the device, while a lead goes straight to its conversion.
 * The list behind is moved to the new meeting's date when the booking belongs to the city on
 * screen.
 */
interface BookingOptions {
  /** The lead that is being booked. */
  conversion?: LeadRecord;
  /** That lead as one's own mark that is under way leaves it. */
  renewed?: Promise<LeadRecord | undefined>;
  /**
   * Used only when the lead brings no city of its own; without either, the city on screen is
   * taken.
   */
  cityCode?: string;
  scheduledDate?: string;
  /** Gets the focus back when the dialog closes. */
  returnFocus?: HTMLElement;
}

declare global {
  interface Globals {
    /** From any screen. False when it was refused; the person was told. */
    openInterviewDialog(options?: BookingOptions): unknown;
  }
}

/** The list behind the dialog. */
interface BookedList {
  showsTomorrow(): boolean;
  /** Sets period, search and filter so that a meeting of that date is seen when it arrives. */
  focusCreatedInterview(date: string): void;
}

/**
 * `standing` is the account and city at the time of opening; reading the form compares it with the
 * current pair.
 */
type Opening = BookingOptions & { cityCode: string; scheduledDate: string; standing: string };
/**
 * A truthy `lead` tells the two kinds apart. A lead's booking carries only date and time, a new
 * one carries all fields and the attribution.
 */
type Booking =
  | { city: string; lead: LeadRecord; fields: Meeting }
  | (NewInterview & { lead?: undefined /** The device could not store it. */; isUnstored?: boolean });

const CONTEXT_LOST =
  "Город, аккаунт или доступ изменились. Откройте форму заново; проверьте сохранение в выбранном городе";
const WAITS = "Сохранено на телефоне. Отправится автоматически при связи";
const LEAD_WAITS = "Запись лида сохранена на телефоне. Собеседование появится после связи и проверки сервера.";
const INHERITED = ["name", "phone", "telegram", "age", "comment"];

export function createBookingDialog(hiring: Hiring, list: BookedList) {
  const { host, writes } = hiring;
  const elements = findElements({
    interviewDialog: "dialog",
    interviewForm: "form",
    interviewFields: "element",
    interviewLeadNote: "element",
    interviewSmsNote: "element",
    interviewCity: "select",
  });
  const { interviewForm: form, interviewCity: citySelect } = elements;
  // The inputs and the attribution slot exist only after this paint, so it comes before anything
  // that is handed the form.
  paint(elements.interviewFields, interviewFieldsHtml());
  const attribution = createAttributionBlock(hiring, form);
  const drafts = createDrafts(host, form, "interviews", {
    restored() {
      attribution.sync();
      dialog.markClean();
    },
  });
  const standing = () => `${actingProfile()?.id} ${host.city.code()}`;
  let returnFocus: HTMLElement | undefined;

  // Runs when a new booking opens and again on each change of city. Drafts are attached only after
  // the attribution block has been prepared for that city and reported success.
  async function offerCatalog(): Promise<void> {
    if (await attribution.prepare({ kind: "new", city: citySelect.value })) await drafts.attach();
  }

  function fill({ conversion: lead, cityCode, scheduledDate }: Opening): void {
    prepareHiringCitySelect(host, form, cityCode, Boolean(lead));
    const { timezone } = interviewCities(host).find(({ code }) => code === cityCode) ?? {};
    // In the evening today's usual hour is over: a candidate would be invited to it.
    const isOver = cityWallClockToMs(scheduledDate, USUAL_TIME, timezone) < serverNow();
    // Opened at 18:00 for today, the time stays blank and has to be typed, since 16:00 is over in
    // that city; opened for tomorrow, 16:00 is filled in.
    fillFields(form, { scheduledDate, time: isOver ? "" : USUAL_TIME });
    fillSms(form, lead ? undefined : { smsEnabledOverride: true }, isHiringOnly(actingProfile()));
    // Set in both directions, because the same form serves the next opening: a new booking has to
    // unlock what a lead had locked.
    for (const name of INHERITED) fieldOf(form, name).toggleAttribute("readonly", Boolean(lead));
    elements.interviewLeadNote.hidden = !lead;
    elements.interviewSmsNote.hidden = isHiringOnly(actingProfile());
    if (lead) {
      const { name, phone, telegram, comment } = lead;
      // Overwrites the inputs the lead supplies. The prefix is added only to a comment that
      // exists, so an empty one does not turn into a bare "Из лида".
      fillFields(form, { name, phone: formatPhone(phone), telegram, comment: comment && `Из лида · ${comment}` });
      void attribution.prepare({ kind: "inherited", record: lead });
    } else void offerCatalog();
    drafts.begin(!lead);
  }

  function read(fields: Fields, opening: Opening): Booking {
    const city = citySelect.value;
    // The form may stay open while the account, the city on screen or the rights change, so all
    // three are checked again at the moment of saving.
    if (opening.standing !== standing() || !canWriteIn(host, city)) fields.refuse(CONTEXT_LOST);
    if (opening.conversion) return { city, lead: opening.conversion, fields: readMeeting(fields) };
    return {
      city,
      fields: readInterview(fields, host, city, !isHiringOnly(actingProfile())),
      attribution: attribution.value(),
    };
  }

  // Decides whether the booking may go through the device's queue. One without an SMS request may;
  // one with it needs the city's held catalogue to report the expected contract, and otherwise it
  // is sent online only.
  const mayWait = ({ city, fields }: NewInterview) =>
    !asksForSms(fields) || hiring.catalog.held(city)?.smsCreateContract === 20;

  /** While there is a network the form stays until the answer, which may be that the candidate is booked already. */
  async function send(booking: Booking, { renewed }: Opening): Promise<Outcome> {
    // A mark on this lead may still be under way. Waiting for it makes the conversion start from
    // the lead as that mark leaves it; without a result the lead from the opening is used.
    if (booking.lead) return writes.convertLead((await renewed) ?? booking.lead, booking.fields);
    if (!mayWait(booking)) return drafts.submit((key) => writes.createInterviewOnline(booking, key));
    return drafts.submit(async (key) => {
      const outcome = await writes.createInterview(booking, key);
      // Taken from the first outcome, before `answerTo` waits for the server: an answer that
      // arrives later can be accepted too, but by then the booking had been stored on the device.
      booking.isUnstored = outcome.kind === "accepted";
      return answerTo(host, outcome, AT_ONCE_MS);
    });
  }

  // Chooses the closing message. The missing device storage is told before a repeated booking, and
  // both replace the usual summary.
  function doneText(outcome: Accepted | Queued, booking: Booking): string {
    const { lead, city } = booking;
    // Only an accepted new booking has its reply searched for matching leads. Otherwise the empty
    // object leaves both hints blank and the filter below drops them.
    const reply = outcome.kind === "accepted" && !lead ? outcome.reply : {};
    const [known, other] = [asText(asRecord(reply.lead).name), asText(reply.numberAlsoOf)];
    if (outcome.kind === "accepted") {
      if (!lead && booking.isUnstored) return "Сохранено на сервере. Оффлайн-хранилище недоступно";
      if (outcome.reply.idempotent) return "Встреча уже была записана";
    }
    // A lead's booking has no name of its own, so the lead is spread first and the new date and
    // time override whatever it held.
    const meeting = lead ? { ...lead, ...booking.fields } : booking.fields;
    const booked = `Записано: ${meetingText(meeting)}`;
    const parts = [
      known && `${known}: уже есть в лидах`,
      booked,
      other && `Тот же номер у лида: ${other}`,
      otherCityTitle(host, city),
    ];
    return parts.filter(Boolean).join(" · ");
  }

  const dialog = createFormDialog<Opening, Booking>(host, elements.interviewDialog, {
    fill,
    read,
    send,
    success: false,
    // Fetches the current lead for the form after a failure. `renewed` is cleared because the
    // fresh copy supersedes it; "gone" or no lead is passed on unchanged.
    async present(_failure, opening) {
      const lead = opening.conversion && (await hiring.presentLead(opening.conversion));
      return lead && lead !== "gone" ? { subject: { ...opening, conversion: lead, renewed: undefined } } : lead;
    },
    isKept: drafts.areKept,
    done(outcome, { values: booking }) {
      const { city, lead, fields } = booking;
      report(host, outcome, doneText(outcome, booking), lead ? LEAD_WAITS : WAITS);
      // The list shows one city, so a booking made for another must not change its period, search
      // or filter.
      if (city === host.city.code()) list.focusCreatedInterview(fields.scheduledDate);
      // A queued booking has not reached the server yet, so it announces no change here, and
      // neither does a lead's conversion.
      if (outcome.kind === "accepted" && !lead)
        void hiring.changed({ city, action: "interview-created", resources: ["interviews", "candidates"] });
    },
    closed() {
      drafts.end();
      attribution.end();
      returnFocus?.focus();
    },
  });
  citySelect.addEventListener("change", offerCatalog, { signal: host.signal });

  function refuse(message: string): false {
    host.toast(message, "error");
    return false;
  }

  // Returns false after telling the person why, before anything in the form is touched. An empty
  // city code counts as absent, and the lead's own city goes before the requested one.
  function open(options: BookingOptions = {}): boolean {
    const cityCode = options.conversion?.cityCode || options.cityCode || host.city.code();
    const city = interviewCities(host).find(({ code }) => code === cityCode);
    if (!city) return refuse(CITY_CLOSED);
    // The time zone is needed here only to work out the default date, so a caller who names a date
    // gets past this check.
    if (!options.scheduledDate && !city.timezone) return refuse("Часовой пояс города недоступен");
    // "Today" is the city's calendar day, not the device's; with tomorrow's list behind the dialog
    // one day is added.
    const scheduledDate = options.scheduledDate || addDaysIso(cityDateIso(city.timezone), list.showsTomorrow() ? 1 : 0);
    if (!isCalendarDate(scheduledDate)) return refuse(INVALID_DATE);
    returnFocus = options.returnFocus;
    return dialog.open({ ...options, cityCode, scheduledDate, standing: standing() });
  }

  return { open, close: dialog.close, isOpen: dialog.isOpen };
}
