// System notifications while the application is open: an hour before an interview, and when a call back falls due.

import type { InterviewRecord, LeadRecord } from "../../contracts/hiring";
import { cityWallClockToMs } from "../../lib/domain/dates";
import { formatPhone } from "../../lib/domain/phone";
import { MINUTE_MS } from "../../lib/durations";
import { serverNow } from "../../lib/net/server-clock";
import { readStoredJson, writeStoredJson } from "../../lib/storage";
import type { Hiring, Part } from "./context";
import { isOpen } from "./interviews/sets";

const REMINDER_LEAD_MIN = 60;
const REMINDED_KEY = "tarkel-operations:reminded";
const CALLBACK_REMINDED_KEY = "tarkel-operations:callback-reminded";

interface Reminder {
  /** A new date or time makes a new key, so a moved meeting is announced again. */
  key: string;
  title: string;
  facts: string[];
}

export function dueInterviews(interviews: readonly InterviewRecord[], zone: string, now: number): Reminder[] {
  return interviews.filter(isOpen).flatMap(({ id, scheduledDate, time, name, phone }) => {
    const minutes = (cityWallClockToMs(scheduledDate, time, zone) - now) / MINUTE_MS;
    if (!(minutes > 0 && minutes <= REMINDER_LEAD_MIN)) return [];
    return {
      key: `${id}|${scheduledDate}|${time}`,
      title: "Собеседование через час",
      facts: [time, name, formatPhone(phone)],
    };
  });
}

/** A call that fell due days ago is still announced, once. */
export function dueCallbacks(leads: readonly LeadRecord[], zone: string, now: number): Reminder[] {
  return leads.flatMap(({ id, status, callbackAt, name, phone }) => {
    if (status !== "callback" || !callbackAt) return [];
    const [date = "", time = ""] = callbackAt.split(/[T ]/);
    if (!(cityWallClockToMs(date, time, zone) <= now)) return [];
    return { key: `${id}|${callbackAt}`, title: "Пора перезвонить", facts: [name, formatPhone(phone)] };
  });
}

function show({ key, title, facts }: Reminder): void {
  try {
    new Notification(globalThis.TarkelI18n?.translate(title) ?? title, {
      body: facts.filter(Boolean).join(" · "),
      tag: key,
    });
  } catch {
    // Some phones refuse a notification that the page makes itself; trying again would not help.
  }
}

/** The stored keys are read afresh, for every open tab checks by itself. */
function announce(storageKey: string, due: readonly Reminder[]): void {
  const stored = readStoredJson(storageKey);
  const reminded: unknown[] = Array.isArray(stored) ? stored : [];
  const fresh = due.filter(({ key }) => !reminded.includes(key));
  for (const reminder of fresh) show(reminder);
  if (fresh.length) writeStoredJson(storageKey, [...reminded, ...fresh.map(({ key }) => key)]);
}

/** Each list's timer starts with its first read and runs on, on any screen. The permission is never asked for here. */
export function createReminders({ host, leads, interviews }: Hiring): Part {
  const started = new Set<string>();

  function schedule(storageKey: string, due: (zone: string, now: number) => Reminder[]): void {
    if (started.has(storageKey) || !("Notification" in globalThis)) return;
    started.add(storageKey);
    const check = () =>
      Notification.permission === "granted" && announce(storageKey, due(host.city.timezone(), serverNow()));
    const timer = setInterval(check, MINUTE_MS);
    host.signal.addEventListener("abort", () => clearInterval(timer));
    check();
  }

  return {
    routes: ["interviews", "leads", "hiring"],
    paint() {
      if (interviews.data)
        schedule(REMINDED_KEY, (zone, now) => dueInterviews(interviews.data?.interviews ?? [], zone, now));
      if (leads.data) schedule(CALLBACK_REMINDED_KEY, (zone, now) => dueCallbacks(leads.data?.leads ?? [], zone, now));
    },
  };
}
