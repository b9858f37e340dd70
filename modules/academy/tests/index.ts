// The views "test" and "result". Only the server scores.
import type { AcademyTestRead, AcademyTestResult } from "../../../contracts/academy";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { errorMessage } from "../../../lib/parse";
import type { Academy, AcademyScreen } from "../frame/screen";
import { type Attempt, draftScope, readDraft, saveDraft, testSignature } from "./draft";
import { academyTestHtml, isAnswered } from "./markup";
import { isQueueable, waitingKeyOf } from "./queue";
import { academyResultHtml } from "./result";
import { createStepper } from "./stepper";
import { addressOf, createSubmissions, NOT_KEPT } from "./submissions";
import "./tests.css";

/**
 * Merges this screen's fields into the shared learner state, which is where the functions below
 * keep the attempt between paints.
 */
declare module "../frame/state" {
  interface LearnerState {
    /** The test that is asked for; `test` is what has been read of it. */
    testId?: string;
    /** Absent where this attempt keeps no draft. */
    testSignature?: string;
    testMessage?: string;
    /** The key of its submission in the outbox. */
    testWaiting?: string;
    /**
     * Keeps the test beside its result, because showResult needs its moduleId and start() clears
     * `test`.
     */
    testResult?: { result: AcademyTestResult; read: AcademyTestRead };
  }
}

/**
 * What open() hands to show(). It comes in three shapes: the test alone where no draft scope
 * exists, the test with its signature and whatever was kept, or the test with the problem that
 * prevented keeping.
 */
interface Opened {
  read: AcademyTestRead;
  signature?: string;
  draft?: Attempt;
  /** The key of a submission that waits on the device: another attempt beside it would count twice. */
  waiting?: string;
  /** Why this attempt keeps no draft. */
  problem?: string;
}

const RESTORED = "Ответы восстановлены на этом устройстве. Проверка выполняется только сервером.";
/**
 * start() passes these on with the new testId. With `test` undefined, the view "test" reads the
 * test again instead of repainting the former attempt.
 */
const FRESH_ATTEMPT = {
  test: undefined,
  testAnswers: undefined,
  testStep: undefined,
  testSignature: undefined,
  testMessage: undefined,
  testWaiting: undefined,
};

/**
 * The view "test" loads through open() and show(), which fill the shared state; paintTest draws
 * from that state. A click handled by the stepper changes it and comes back through changed(),
 * which saves and repaints. Submissions get the same save, message and repaint functions, so both
 * work on one attempt.
 */
export function createTests(academy: Academy): AcademyScreen {
  const { state, host } = academy;
  // The stepper is created first because submissions take its stopAdvance. `changed` is a function
  // declaration and so can already be passed here.
  const stepper = createStepper(academy, changed);
  const submissions = createSubmissions(academy, { say, save, repaint: paintTest, stopAdvance: stepper.stopAdvance });

  function paintTest(): void {
    const { test: read, testAnswers: answers = {}, testStep = 0 } = state;
    // Repaints can be asked for after an await, when the learner may have left the view; they must
    // not draw over another one.
    if (!read || state.view !== "test") return;
    // The step is brought into range for drawing: with 5 questions, 7 becomes 4. With no questions
    // the upper bound is -1, and the outer max makes it 0.
    const content = academyTestHtml({
      read,
      answers,
      step: Math.max(0, Math.min(testStep, read.questions.length - 1)),
      message: state.testMessage,
      mayQueue: isQueueable(read) && !host.state.portalAs,
      isWaiting: Boolean(state.testWaiting),
      isBusy: submissions.isBusy(),
    });
    academy.paint(content, read.offlineSavedAt);
  }

  /** On a phone the header would push the question out of sight. */
  function showFromTop(): void {
    if (!matchMedia("(max-width: 760px)").matches) return;
    const behavior = gamifReduceMotion() ? "auto" : "smooth";
    document.getElementById("academyBody")?.scrollIntoView({ behavior, block: "start" });
  }

  // The message goes into the state so that later repaints keep it. Painting comes before
  // scrolling, because the element that is scrolled to may first appear with that paint.
  function say(message: string): void {
    state.testMessage = message;
    paintTest();
    document.querySelector("#academyBody .acad-said")?.scrollIntoView({ block: "nearest" });
  }

  async function open(id: string): Promise<Opened> {
    const read = await academy.get<AcademyTestRead>(addressOf(id));
    const scope = draftScope();
    if (!scope) return { read };
    // Stands outside the try on purpose of its effect: a test whose content is not sound fails the
    // whole load, whereas trouble with the draft below can still let the test open.
    const signature = await testSignature(read);
    try {
      return { read, signature, draft: await readDraft(read, signature, scope), waiting: await waitingKeyOf(read) };
    } catch (error) {
      // Without a network the draft is all there is. With one, a device that cannot keep answers can still send them.
      if (!navigator.onLine) throw error;
      // Leaving out the signature makes save() do nothing for this attempt, so a draft that did
      // not fit is not overwritten by it.
      return { read, problem: errorMessage(error) };
    }
  }

  function show({ read, signature, draft, waiting, problem }: Opened): void {
    const { answers = {}, step = 0 } = draft ?? {};
    Object.assign(state, { test: read, testSignature: signature, testAnswers: answers, testStep: step });
    // A draft that holds just a step, without answers, is restored silently.
    state.testMessage = Object.keys(answers).length ? RESTORED : undefined;
    if (problem) host.toast(`${problem} · ${NOT_KEPT}`, "warn");
    // The state is filled in above before this paint, and the waiting submission is taken up after
    // it.
    paintTest();
    if (waiting) submissions.wait(read, waiting);
    showFromTop();
  }

  function start(testId: string): unknown {
    // An advance still pending from the earlier attempt must not move the new one.
    stepper.stopAdvance();
    return academy.open("test", { ...FRESH_ATTEMPT, testId });
  }

  /** Nothing where the attempt keeps no draft. */
  async function save(): Promise<Attempt | undefined> {
    const { test, testSignature: signature, testAnswers: answers = {}, testStep: step = 0 } = state;
    const scope = draftScope();
    // The scope is asked for at each save, so a change of person since the test was opened is
    // noticed. Outside the view "test" nothing is saved, even when `leaving` calls this.
    if (!scope || !test || !signature || state.view !== "test") return undefined;
    const attempt = { testId: test.test.id, signature, answers, step };
    // The attempt is returned after the write has succeeded, so a truthy result tells mayGoBack
    // that the answers are kept.
    await saveDraft(attempt, scope);
    return attempt;
  }

  function saveQuietly(): void {
    save().catch((error) => console.warn("[academy] the answers were not kept", error));
  }

  function changed(): void {
    // Saving goes first: saveDraft turns the answers into text during this call, before the
    // repaint, and the write itself goes on in the background.
    saveQuietly();
    paintTest();
  }

  function hasAnswers(): boolean {
    return Boolean(state.test?.questions.some((question) => isAnswered(state.testAnswers ?? {}, question)));
  }

  async function mayGoBack(): Promise<boolean> {
    if (state.view !== "test" || !hasAnswers()) return true;
    stepper.stopAdvance();
    // A failed save shows its reason and yields undefined, just as an attempt without a draft
    // does. Both lead to the question below; a kept draft lets the learner go without one.
    const isKept = await save().catch((error) => void host.toast(errorMessage(error), "error"));
    return Boolean(isKept) || host.confirm("Выйти из теста? Ответы не сохранятся.", { okLabel: "Выйти", danger: true });
  }

  function showResult(): void {
    const { testResult, moduleData } = state;
    // Without a result in the state there is nothing to draw, so the learner is taken to the
    // "path" tab.
    if (!testResult) return void academy.openTab("path");
    // The module in the state may be a different one from the test's; it is passed on only when
    // the ids match.
    const module = moduleData?.module.id === testResult.read.test.moduleId ? moduleData : undefined;
    academy.paint(academyResultHtml({ ...testResult, module }));
    showFromTop();
  }

  // Wraps each of the stepper's click handlers so that presses are ignored while a submission is
  // busy and the answers stay as they were sent. The check runs at the press, not when the wrapper
  // is made.
  const whileIdle = Object.entries(stepper.click).map(([mark, press]): [string, typeof press] => [
    mark,
    (...pressed) => (submissions.isBusy() ? undefined : press(...pressed)),
  ]);

  // Going back can be held up by mayGoBack, which may ask the learner; `leaving` merely starts a
  // save and logs a failure.
  return {
    views: {
      // A test already in the state is repainted with its answers; otherwise it is loaded, and
      // show() does the painting.
      test: () => (state.test ? paintTest() : academy.load(() => open(state.testId ?? ""), show)),
      result: showResult,
    },
    actions: {
      click: {
        ...Object.fromEntries(whileIdle),
        "acad-test": start,
        // It stands where «Дальше» has stood.
        "acad-submit": () => (stepper.isMeantForLast() ? undefined : submissions.submit()),
        "acad-submit-later": submissions.submitLater,
      },
    },
    mayGoBack,
    leaving: saveQuietly,
  };
}
