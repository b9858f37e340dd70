// One question at a time: which is shown, and what has been picked.
import type { AcademyTestRead } from "../../../contracts/academy";
import { wasTooSoon } from "../../../lib/dom/not-taken";
import type { Actions } from "../../../lib/screen/actions";
import type { Academy } from "../frame/screen";

declare module "../frame/state" {
  interface LearnerState {
    /** The attempt that is open, as it was read. */
    test?: AcademyTestRead;
    /** By the question's id: the picked options, counted from 0. */
    testAnswers?: Record<string, number[]>;
    /** The place of the question on screen, from 0. */
    testStep?: number;
  }
}

const ADVANCE_MS = 600;

interface Stepper {
  click: NonNullable<Actions["click"]>;
  /** Before a check, and whenever the test leaves the screen. */
  stopAdvance(): void;
  /** The test has moved on by itself under the finger, which was meant for the question before. */
  isMeantForLast(): boolean;
}

/** `changed` stores the draft and repaints the test. */
export function createStepper({ state }: Pick<Academy, "state">, changed: () => unknown): Stepper {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let advancedAt = Number.NEGATIVE_INFINITY;

  const questions = () => state.test?.questions ?? [];
  const stopAdvance = () => clearTimeout(timer);
  const isMeantForLast = () => wasTooSoon(advancedAt);

  function show(step: number): void {
    stopAdvance();
    state.testStep = Math.max(0, Math.min(step, questions().length - 1));
    changed();
  }

  function advance(): void {
    if (state.view !== "test") return;
    advancedAt = performance.now();
    show((state.testStep ?? 0) + 1);
  }

  function pick(option: number): void {
    const step = state.testStep ?? 0;
    const question = questions()[step];
    if (!question || isMeantForLast()) return;
    const picked = state.testAnswers?.[question.id] ?? [];
    const isMulti = question.qtype === "multi";
    const toggled = picked.includes(option) ? picked.filter((other) => other !== option) : [...picked, option];
    state.testAnswers = { ...state.testAnswers, [question.id]: isMulti ? toggled : [option] };
    changed();
    if (isMulti || step >= questions().length - 1) return;
    stopAdvance();
    timer = setTimeout(advance, ADVANCE_MS);
  }

  return {
    stopAdvance,
    isMeantForLast,
    click: {
      "acad-pick": (option) => pick(Number(option)),
      "acad-step": (way) => !isMeantForLast() && show((state.testStep ?? 0) + (way === "next" ? 1 : -1)),
      "acad-goto-q": (place) => show(Number(place) || 0),
    },
  };
}
