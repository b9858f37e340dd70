/*
 * Pins down the interview lists around one fixed day in one fixed zone: which controls a viewer
 * without recruiter rights is offered, which meetings fall into which scope and in what order, how
 * a countdown is worded, where long lists are cut, and which reminders are due. Records go through
 * the same parsers as real replies. The countdown and reminder tests pass the moment in as
 * milliseconds instead of reading a clock.
 */
import { expect, test } from "vitest";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { parseInterview, parseLead } from "../reads/records";
import { dueCallbacks, dueInterviews } from "../reminders";
import { boardItems } from "./board";
import { interviewSmsControl, legacyInterviewActionsHtml } from "./buttons";
import { classicItems } from "./classic";
import { ivbCountdown, repeatsAge, setsOf, whenText } from "./sets";

const [TODAY, ZONE] = ["2026-07-16", "Asia/Novosibirsk"];
/**
 * The offset is written out and has to agree with ZONE on TODAY: 16:00 becomes 09:00 UTC.
 */
const localTime = (time: string) => Date.parse(`${TODAY}T${time}+07:00`);
const meeting = (id: string, scheduledDate: string, time: string, status = "planned") =>
  parseInterview({ id, scheduledDate, time, status });

test("what the server would refuse is not offered", () => {
  const viewer = { isRecruiter: false, isReadOnly: false };
  const page = document.createElement("div");
  const sms = { attemptId: "a", smsConsentConfirmed: true };
  // Repaints the same element for each case and returns the labels of the enabled buttons alone,
  // so a disabled button counts as not offered.
  const offered = (fields: object) => {
    const interview = parseInterview({ id: "1", ...sms, ...fields });
    paint(page, html`${interviewSmsControl(interview, viewer)}${legacyInterviewActionsHtml(interview, viewer)}`);
    const buttons = [...page.querySelectorAll<HTMLButtonElement>(".iv-exits button, [data-hire-sms-send]")];
    return buttons.filter(({ disabled }) => !disabled).map(({ textContent }) => textContent?.trim());
  };
  // The last two cases differ only in firstExitAttendance: present but empty it brings both exit
  // buttons, absent it brings none.
  expect([
    offered({ status: "confirmed" }),
    offered({ status: "completed", firstExitAttendance: "" }),
    offered({ status: "completed" }),
  ]).toEqual([["Отправить сейчас"], ["Вышел", "Не вышел"], []]);
});

test("a day runs forward, the whole list and the overdue backward, and a cancelled meeting is in none", () => {
  const sets = setsOf(
    [
      meeting("evening", TODAY, "19:00"),
      meeting("morning", TODAY, "09:00", "no_show"),
      meeting("cancelled", TODAY, "12:00", "cancelled"),
      meeting("older", "2026-07-01", "10:00", "confirmed"),
      meeting("held", "2026-07-02", "10:00", "completed"),
      meeting("old", "2026-07-15", "10:00"),
      meeting("next", "2026-07-17", "10:00"),
    ],
    TODAY,
  );
  // Relies on the key order of the object setsOf returns: today, tomorrow, all, overdue. "held" is
  // past too, but its outcome is marked, so it is missing from the last.
  expect(Object.values(sets).map((set) => set.map(({ id }) => id).join(" "))).toEqual([
    "morning evening",
    "next",
    "next evening morning old held older",
    "old older",
  ]);
});

// 15:00:24 leaves 59.6 minutes, rounded to 60 and so worded in hours. 04:00 is exactly 720
// minutes, the last value worded as a countdown; 721 and anything negative fall back to the day.
test.each([
  ["15:15:00", "через 45 мин"],
  ["15:00:24", "через 1 ч 0 мин"],
  ["04:00:00", "через 12 ч 0 мин"],
  ["03:59:00", "сегодня"],
  ["16:05:00", "сегодня"],
])("at %s in its city a meeting at 16:00 is «%s»", (now, text) => {
  expect(whenText(ivbCountdown(meeting("1", TODAY, "16:00"), ZONE, localTime(now)), TODAY, TODAY)).toBe(text);
});

test("a comment is left out only when it is the age and nothing more", () => {
  // "250" fails because the digits are taken whole and then compared with "25".
  const comments = ["25", " 25ЛЕТ ", "25 лет, студент", "250", "26 лет"];
  expect(comments.filter((comment) => repeatsAge(parseInterview({ age: 25, comment })))).toEqual(["25", " 25ЛЕТ "]);
});

test("a long list is cut with a note, and a day's head counts all of it", () => {
  const many = Array.from({ length: 601 }, (_, place) => meeting(String(place), TODAY, "10:00"));
  const viewer = { isRecruiter: false, isReadOnly: false };
  const view = { viewer, today: TODAY, scope: "all", query: "" } as const;
  const [rows, cards] = [boardItems(many, view, new Set()), classicItems(many, view)];
  // The board adds a head and a note to its 400 rows, the classic list only a note to its 600
  // cards.
  expect([rows.length, cards.length]).toEqual([402, 601]);
  expect(rows[0]?.content.markup).toContain("601 встреча");
  expect(rows.at(-1)?.content.markup).toContain("Первые 400 из 601.");
  expect(cards.at(-1)?.content.markup).toContain("Показаны первые 600 из 601.");
});

// A meeting is due from an hour before its start and no longer at the start; a callback is due
// from its own time and still is half an hour later. The cancelled meeting, the one without a time
// and the lead with another status stay out throughout.
test.each([
  ["14:59:00", []],
  ["15:00:00", [`1|${TODAY}|16:00`]],
  ["15:30:00", [`1|${TODAY}|16:00`, `3|${TODAY} 15:30`]],
  ["16:00:00", [`3|${TODAY} 15:30`]],
])("reminders that are due at %s", (time, keys) => {
  const interviews = [meeting("1", TODAY, "16:00"), meeting("2", TODAY, "16:00", "cancelled"), meeting("5", TODAY, "")];
  const callbackAt = `${TODAY} 15:30`;
  const leads = [parseLead({ id: 3, status: "callback", callbackAt }), parseLead({ id: 4, status: "new", callbackAt })];
  const due = [...dueInterviews(interviews, ZONE, localTime(time)), ...dueCallbacks(leads, ZONE, localTime(time))];
  expect(due.map(({ key }) => key)).toEqual(keys);
});
