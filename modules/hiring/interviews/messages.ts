// The messages that a recruiter sends about an interview.
import type { InterviewRecord } from "../../../contracts/hiring";
import { formatShortDate } from "../../../lib/domain/dates";
import { type WaMessage, type WaTemplate, waMessages } from "../contacts/links";

/**
 * The stages are the interview statuses that a text suits: a planned meeting has two, a confirmed
 * one just the reminder. messagesFor supplies {дата} and {время}, the other placeholders are left
 * to waMessages, which gets the interview too.
 */
const IV_WA_TEMPLATES: readonly WaTemplate[] = [
  {
    code: "confirm",
    label: "Подтвердить встречу",
    text: "{имя}, вы записаны на собеседование: {дата}, {время}, {город}. Подтвердите, пожалуйста, что придёте",
    stages: ["planned"],
  },
  {
    code: "remind",
    label: "Напомнить о встрече",
    text: "{имя}, напоминаем о собеседовании: {дата}, {время}. Ждём вас",
    stages: ["planned", "confirmed"],
  },
  {
    code: "move",
    label: "Предложить другое время",
    text: "{имя}, встретиться не получилось. Напишите, когда вам удобно, и мы запишем вас снова",
    stages: ["no_show", "cancelled"],
  },
  {
    code: "first-shift",
    label: "Позвать на первую смену",
    text: "{имя}, спасибо за встречу. Напишите, когда вам удобно выйти на первую смену",
    stages: ["completed"],
  },
];

/**
 * A missing date or a time of mere spaces is replaced by words, so the sentence still reads: «…на
 * собеседование: назначенную дату, назначенное время».
 */
export function messagesFor(interview: InterviewRecord): WaMessage[] {
  const { scheduledDate, time } = interview;
  return waMessages(IV_WA_TEMPLATES, interview, {
    дата: scheduledDate ? formatShortDate(scheduledDate) : "назначенную дату",
    время: time.trim() || "назначенное время",
  });
}
