// One template for the network, and what each person has done of it.
import type { OnboardingChecklist, OnboardingTemplateStep } from "../../contracts/onboarding";
import { worldRecords } from "../ground/records";
import { timestamp, type World } from "../ground/world";

export interface Progress {
  employeeId: string;
  stepId: string;
  doneAt?: number;
  note: string;
}

const DAY_MS = 86_400_000;
const SEEDED_STEPS = [
  "Подписать договор",
  "Выдать камеру и форму",
  "Подключить бота для чеков",
  "Пройти вводный инструктаж",
  "Отработать первую смену с наставником",
];

export const templateOf = worldRecords((): OnboardingTemplateStep[] =>
  SEEDED_STEPS.map((step, place) => ({ id: String(place + 1), step, active: true })),
);

/** The default city's interns have begun. */
export const progressOf = worldRecords(({ cities, startedAt }): Progress[] =>
  (cities[0]?.employees ?? [])
    .filter(({ status }) => status === "intern")
    .flatMap(({ id: employeeId }) => [
      { employeeId, stepId: "1", doneAt: startedAt - 4 * DAY_MS, note: "" },
      { employeeId, stepId: "2", doneAt: startedAt - 3 * DAY_MS, note: "Sony A58, жилет размера S" },
    ]),
);

export function progressAt(world: World, employeeId: string, stepId: string): Progress | undefined {
  return progressOf(world).find((own) => own.employeeId === employeeId && own.stepId === stepId);
}

/** An archived step is listed only for those who have touched it. */
export function checklistOf(world: World, employeeId: string): OnboardingChecklist {
  const steps = templateOf(world).flatMap(({ id, step, active }) => {
    const own = progressAt(world, employeeId, id);
    const done_at = own?.doneAt ? timestamp(own.doneAt) : null;
    return active || own ? { step_id: id, step, active, done: done_at !== null, done_at, note: own?.note ?? "" } : [];
  });
  const counted = steps.filter(({ active }) => active);
  return { steps, done: counted.filter(({ done }) => done).length, total: counted.length };
}

/** A step is done if either card has it done, and both notes stay. */
export function moveProgress(world: World, fromId: string, toId: string): void {
  const all = progressOf(world);
  for (const moved of all.filter(({ employeeId }) => employeeId === fromId)) {
    const kept = progressAt(world, toId, moved.stepId);
    moved.employeeId = toId;
    if (!kept) continue;
    kept.doneAt ??= moved.doneAt;
    kept.note = [kept.note, moved.note].filter(Boolean).join(" · ");
    all.splice(all.indexOf(moved), 1);
  }
}
