/*
 * Gives a new world its onboarding template and the first marks of progress against it. The two
 * are joined by step id alone, which is the step's place in the list.
 */
import type { OnboardingTemplateStep } from "../../contracts/onboarding";
import { DAY_MS } from "../../lib/durations";
import type { World } from "../ground/world";
import type { Progress } from "./records";

const SEEDED_STEPS = [
  "Подписать договор",
  "Выдать камеру и форму",
  "Подключить бота для чеков",
  "Пройти вводный инструктаж",
  "Отработать первую смену с наставником",
];

export function seedTemplate(): OnboardingTemplateStep[] {
  // Ids count from "1", so seedProgress's marks belong to the first two steps; reordering the list
  // would move them to other steps.
  return SEEDED_STEPS.map((step, place) => ({ id: String(place + 1), step, active: true }));
}

/** The default city's interns have begun. */
export function seedProgress({ cities, startedAt }: World): Progress[] {
  return (cities[0]?.employees ?? [])
    .filter(({ status }) => status === "intern")
    .flatMap(({ id: employeeId }) => [
      { employeeId, stepId: "1", doneAt: startedAt - 4 * DAY_MS, note: "" },
      { employeeId, stepId: "2", doneAt: startedAt - 3 * DAY_MS, note: "Sony A58, жилет размера S" },
    ]);
}
