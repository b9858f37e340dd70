/*
 * Counts how many questions of a test have an answer and, when some have none, asks the user to
 * confirm.
 */
import type { AcademyTestRead } from "../../../contracts/academy";
import type { Host } from "../../../contracts/host";
import type { Answers } from "./draft";
import { isAnswered } from "./markup";

/** Asked before the answers leave, whichever way: what the server judges later counts as well. */
export async function acceptsGaps(
  host: Pick<Host, "confirm">,
  { questions }: AcademyTestRead,
  answers: Answers,
  way: "now" | "later",
): Promise<boolean> {
  const count = questions.length;
  const answered = questions.filter((question) => isAnswered(answers, question)).length;
  // A full set, or a test without questions (0 === 0), goes on without a dialog; 7 answered of 10
  // brings up the one worded for the chosen way.
  if (answered === count) return true;
  return way === "now"
    ? host.confirm(`Отвечено ${answered} из ${count}. Проверить сейчас? Неотвеченные засчитаются как неверные.`, {
        okLabel: "Проверить",
      })
    : host.confirm(`Отвечено ${answered} из ${count}. Отправить на проверку? Неотвеченные засчитаются как неверные.`, {
        okLabel: "Отправить",
      });
}
