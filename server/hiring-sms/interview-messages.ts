// The messages of one interview: which are due, what they say, and what its card knows of them.
import type { InterviewSms } from "../../contracts/hiring";
import type { SmsKind, SmsTemplateKind } from "../../contracts/hiring-sms";
import { cityWallClockToMs } from "../../lib/domain/dates";
import { validatePhone } from "../../lib/domain/phone";
import { fillSmsText, smsTemplate } from "../../lib/domain/sms-text";
import type { Author } from "../ground/world";
import { type InCity, type Interview, isOpen } from "../hiring/records";
import { citySmsOf, isWaiting, type Message, messagesOf, networkOf, queueMessage } from "./records";

const REMINDER_TIME = "09:00";

export const attemptIdOf = ({ id }: Interview) => `attempt-${id}`;
export const meetingOf = ({ scheduledDate, time }: Interview) => `${scheduledDate} ${time}`;
const hasValidPhone = ({ phone }: Interview) => phone !== "" && validatePhone(phone).ok;

export function takesSms(record: Interview): boolean {
  return isOpen(record) && record.smsEnabled && record.smsConsent && hasValidPhone(record);
}

function messagesAbout({ city, record }: InCity<Interview>): Message[] {
  return messagesOf(city.world).filter((each) => each.interviewId === record.id && each.meeting === meetingOf(record));
}

export function smsOf(found: InCity<Interview>): InterviewSms {
  const sms: InterviewSms = { hasValidPhone: hasValidPhone(found.record) };
  for (const { kind, state } of messagesAbout(found)) if (kind !== "test") sms[kind] = { state };
  return sms;
}

export function queueFor({ city, record }: InCity<Interview>, kind: Exclude<SmsKind, "test">): void {
  const own = citySmsOf(city);
  const { name, phone, scheduledDate: date, time } = record;
  // One sent by hand may be days ahead of the meeting, so it takes the text that names the date.
  const template = smsTemplate(kind === "manual" ? "confirmation" : kind, own, networkOf(city.world));
  const text = fillSmsText(template, { ...own, name, date, time, city: city.title });
  queueMessage({ city, kind, interviewId: record.id, meeting: meetingOf(record), candidate: name, phone, text });
}

/** False when one was waiting already. It must leave the card's baseline as it is: a command's receipt proves that. */
export function requestManualSms({ world }: Author, found: InCity<Interview>): boolean {
  if (messagesAbout(found).some((message) => message.kind === "manual" && isWaiting(message))) return false;
  queueFor(found, "manual");
  found.record.smsRequestedAt = world.now();
  return true;
}

/** Each once per meeting, and never after it has begun. Who booked after the reminder's hour needs none. */
export function dueKinds(found: InCity<Interview>): SmsTemplateKind[] {
  const { city, record } = found;
  if (!takesSms(record)) return [];
  const { confirmationEnabled, reminderEnabled, reminderMinutes } = citySmsOf(city);
  const momentAt = (time: string) => cityWallClockToMs(record.scheduledDate, time, city.timezone);
  const [now, start] = [city.world.now(), momentAt(record.time)];
  if (now >= start) return [];
  const remindAt = record.time > REMINDER_TIME ? momentAt(REMINDER_TIME) : start - reminderMinutes * 60_000;
  const isDue = {
    confirmation: confirmationEnabled,
    reminder: reminderEnabled && now >= remindAt && record.createdAt < remindAt,
  };
  const made = messagesAbout(found).filter(({ state }) => state !== "cancelled");
  return (["confirmation", "reminder"] as const).filter(
    (kind) => isDue[kind] && !made.some((message) => message.kind === kind),
  );
}
