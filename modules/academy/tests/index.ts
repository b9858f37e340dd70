// The views "test" and "result". Only the server scores.
import type { AcademyTestRead, AcademyTestResult, CertificateLink } from "../../../contracts/academy";
import type { Reply } from "../../../contracts/reply";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { globals } from "../../../lib/globals";
import { asNumber, asRecords, errorMessage } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { type FollowedWrite, followWrite } from "../../../lib/screen/follow";
import { isFailed } from "../../../lib/screen/outcome";
import type { Academy, AcademyScreen } from "../frame/screen";
import { captureLearner } from "../frame/transport";
import { celebrateAcademy } from "./celebrate";
import { type Attempt, clearDraft, draftScope, readDraft, saveDraft, testSignature } from "./draft";
import { academyTestHtml, isAnswered } from "./markup";
import { discardRefused, isQueueable, queueTest, SUBMIT_PATH, WAITING_TEXT } from "./queue";
import { academyResultHtml } from "./result";
import { createStepper } from "./stepper";
import "./tests.css";

declare module "../frame/state" {
  interface LearnerState {
    /** The test that is asked for; `test` is what has been read of it. */
    testId?: string;
    /** Absent where this attempt keeps no draft. */
    testSignature?: string;
    testMessage?: string;
    /** The key of its submission in the outbox. */
    testWaiting?: string;
    /** Named by a submission that had waited. */
    testCertificates?: CertificateLink[];
    testResult?: { result: AcademyTestResult; read: AcademyTestRead };
  }
}

interface Opened {
  read: AcademyTestRead;
  signature?: string;
  draft?: Attempt;
  /** Why this attempt keeps no draft. */
  problem?: string;
}

const RESTORED = "Ответы восстановлены на этом устройстве. Проверка выполняется только сервером.";
const KEPT =
  "Ответы сохранены на устройстве. Подключитесь к интернету и нажмите «Проверить»: баллы и XP пока не начислены.";
const CHANGED =
  "Тест изменился. Ответы сохранены для прежней версии. Откройте тест заново и проверьте новые вопросы перед сдачей.";
const NOT_KEPT = "Ответы этой попытки не сохранятся на устройстве";
const FRESH_ATTEMPT = {
  test: undefined,
  testAnswers: undefined,
  testStep: undefined,
  testSignature: undefined,
  testMessage: undefined,
  testWaiting: undefined,
  testCertificates: undefined,
};

const addressOf = (id: string) => `/api/academy/test?${new URLSearchParams({ id })}`;

export function createTests(academy: Academy): AcademyScreen {
  const { state, host } = academy;
  // The key outlives a reload: what was sent without an answer brings the first answer when it is sent again.
  const submission = createCommand(host, { failure: "Ошибка", keepAs: "tarkel:academy-test" });
  const stepper = createStepper(academy, changed);
  let isBusy = false;

  function paintTest(): void {
    const { test: read, testAnswers: answers = {}, testStep = 0 } = state;
    if (!read || state.view !== "test") return;
    const content = academyTestHtml({
      read,
      answers,
      step: Math.max(0, Math.min(testStep, read.questions.length - 1)),
      message: state.testMessage,
      certificates: state.testCertificates ?? [],
      mayQueue: isQueueable(read) && !host.state.portalAs,
      isWaiting: Boolean(state.testWaiting),
      isBusy,
    });
    academy.paint(content, read.offlineSavedAt);
  }

  function showFromTop(): void {
    const behavior = gamifReduceMotion() ? "auto" : "smooth";
    document.getElementById("academyBody")?.scrollIntoView({ behavior, block: "start" });
  }

  function say(message: string): void {
    state.testMessage = message;
    paintTest();
    document.querySelector("#academyBody .acad-said")?.scrollIntoView({ block: "nearest" });
  }

  async function open(id: string): Promise<Opened> {
    const read = await academy.get<AcademyTestRead>(addressOf(id));
    const scope = draftScope();
    if (!scope) return { read };
    const signature = await testSignature(read);
    try {
      return { read, signature, draft: await readDraft(read, signature, scope) };
    } catch (error) {
      // Without a network the draft is all there is. With one, a device that cannot keep answers can still send them.
      if (!navigator.onLine) throw error;
      return { read, problem: errorMessage(error) };
    }
  }

  function show({ read, signature, draft, problem }: Opened): void {
    const { answers = {}, step = 0 } = draft ?? {};
    Object.assign(state, { test: read, testSignature: signature, testAnswers: answers, testStep: step });
    state.testMessage = Object.keys(answers).length ? RESTORED : undefined;
    if (problem) host.toast(`${problem} · ${NOT_KEPT}`, "warn");
    paintTest();
    showFromTop();
  }

  function start(testId: string): unknown {
    stepper.stopAdvance();
    return academy.open("test", { ...FRESH_ATTEMPT, testId });
  }

  /** Nothing where the attempt keeps no draft. */
  async function save(): Promise<Attempt | undefined> {
    const { test, testSignature: signature, testAnswers: answers = {}, testStep: step = 0 } = state;
    const scope = draftScope();
    if (!scope || !test || !signature || state.view !== "test") return undefined;
    const attempt = { testId: test.test.id, signature, answers, step };
    await saveDraft(attempt, scope);
    return attempt;
  }

  function saveQuietly(): void {
    save().catch((error) => console.warn("[academy] the answers were not kept", error));
  }

  function changed(): void {
    saveQuietly();
    paintTest();
  }

  /** A device that cannot keep the answers does not stop them from being judged. It is said once. */
  async function saveIfPossible(): Promise<Attempt | undefined> {
    try {
      return await save();
    } catch (error) {
      if (!navigator.onLine) throw error;
      state.testSignature = undefined;
      host.toast(`${errorMessage(error)} · ${NOT_KEPT}`, "warn");
      return undefined;
    }
  }

  function hasAnswers(): boolean {
    return Boolean(state.test?.questions.some((question) => isAnswered(state.testAnswers ?? {}, question)));
  }

  async function mayGoBack(): Promise<boolean> {
    if (state.view !== "test" || !hasAnswers()) return true;
    stepper.stopAdvance();
    const isKept = await save().catch((error) => void host.toast(errorMessage(error), "error"));
    return Boolean(isKept) || host.confirm("Выйти из теста? Ответы не сохранятся.", { okLabel: "Выйти", danger: true });
  }

  /** One submission at a time, and no answer changes under it. */
  async function send(work: (read: AcademyTestRead, isOpen: () => boolean) => Promise<void>): Promise<void> {
    const { test } = state;
    const isSame = captureLearner();
    if (!test || isBusy) return;
    stepper.stopAdvance();
    isBusy = true;
    paintTest();
    try {
      await work(test, () => isSame() && state.test === test && state.view === "test");
    } catch (error) {
      if (isSame()) throw error;
    } finally {
      isBusy = false;
      paintTest();
    }
  }

  /** The row of the module that was opened last, or the tests of one module would offer each other for ever. */
  function markPassed(testId: string, scorePercent: number): void {
    const row = state.moduleData?.tests.find(({ id }) => id === testId);
    if (row) Object.assign(row, { passed: true, bestPercent: Math.max(row.bestPercent, scorePercent) });
  }

  function takeResult(testId: string, { profile, passed, scorePercent }: AcademyTestResult): void {
    state.profile = profile;
    // The same sum. A repeated answer names the gain again, so it cannot be added.
    if (state.lp) state.lp = { ...state.lp, xp: profile.points };
    if (passed) markPassed(testId, scorePercent);
    academy.refreshHeader();
    void globals.loadGamifProfile?.();
  }

  async function check(read: AcademyTestRead, isOpen: () => boolean): Promise<void> {
    const { id: testId } = read.test;
    const isSame = captureLearner();
    const scope = draftScope();
    const given = state.testAnswers ?? {};
    const saved = await saveIfPossible();
    if (!isOpen()) return;
    if (!navigator.onLine) {
      if (!saved) throw new Error("Не удалось сохранить ответы этого аккаунта на устройстве");
      return say(KEPT);
    }

    const count = read.questions.length;
    const answered = read.questions.filter((question) => isAnswered(given, question)).length;
    const question = `Отвечено ${answered} из ${count}. Проверить сейчас? Неотвеченные засчитаются как неверные.`;
    if (answered < count && !(await host.confirm(question, { okLabel: "Проверить" }))) return;
    const fresh = await academy.get<AcademyTestRead>(addressOf(testId), { fresh: true });
    const isUnchanged = (await testSignature(read)) === (await testSignature(fresh));
    if (!isOpen()) return;
    if (!isUnchanged) return say(CHANGED);

    const answers = Object.fromEntries(read.questions.map(({ id }) => [id, given[id] ?? []]));
    const outcome = await submission.send({ path: globals.withPortalAs(SUBMIT_PATH), body: { testId, answers } });
    if (!isSame() || outcome.kind === "ignored") return;
    if (isFailed(outcome)) {
      if (outcome.code === "ACADEMY_TEST_CHANGED" && isOpen()) return say(CHANGED);
      throw new Error(outcome.message);
    }
    const result = ("reply" in outcome ? outcome.reply : {}) as unknown as AcademyTestResult;
    takeResult(testId, result);
    await tidyUp(read, saved, scope);
    if (!isOpen()) return;
    academy.open("result", { testResult: { result, read } });
    if (result.passed && !academy.isQuiet()) celebrateAcademy(host, result);
  }

  async function tidyUp(read: AcademyTestRead, saved: Attempt | undefined, scope = draftScope()): Promise<void> {
    if (!saved || !scope?.isCurrent()) return;
    try {
      await clearDraft(saved, scope);
      await discardRefused(read);
    } catch {
      if (scope.isCurrent()) host.toast("Тест проверен сервером. Не удалось очистить локальный черновик", "warn");
    }
  }

  async function submit(): Promise<void> {
    if (!academy.mayWrite()) host.toast("Просмотр как фотограф — сдача недоступна", "warn");
    else if (state.testWaiting) {
      host.toast("Исходная попытка ожидает подтверждения сервера. Ответы сохранены.", "warn");
    } else await send(check);
  }

  function endingText({ scorePercent, passed }: Reply): string {
    const certificates = passed
      ? "Сертификаты обновлены сервером при выполнении всех условий курса."
      : "Условия выдачи нового сертификата не выполнены.";
    const score = `Сервер принял тест: ${asNumber(scorePercent)}%.`;
    return [score, certificates, "Откройте тест заново для следующей попытки."].join(" ");
  }

  /** However the waiting submission ends, the test can be sent again. */
  function hear(read: AcademyTestRead, write: FollowedWrite): void {
    if (write.state === "waiting") return;
    const reply = write.state === "confirmed" ? write.reply : {};
    if (reply.passed === true) markPassed(read.test.id, asNumber(reply.scorePercent));
    if (state.test !== read || state.testWaiting !== write.key) return;
    state.testWaiting = undefined;
    state.testCertificates = asRecords(reply.certificates).flatMap(({ scope, title }) =>
      typeof scope === "string" && typeof title === "string" ? [{ scope, title }] : [],
    );
    if (write.state === "confirmed") say(endingText(reply));
    else if (write.state === "refused") say(`${write.message} · Ответы остались в тесте.`);
    else say("Отправка удалена. Ответы остались в тесте.");
  }

  async function queue(read: AcademyTestRead, isOpen: () => boolean): Promise<void> {
    const scope = draftScope();
    if (!scope) return;
    await saveIfPossible();
    if (!isOpen()) return;
    const key = await queueTest(read, state.testAnswers ?? {}, scope);
    if (!isOpen()) return;
    state.testWaiting = key;
    say(WAITING_TEXT);
    followWrite(host, key, (write) => hear(read, write));
  }

  function showResult(): void {
    const { testResult, moduleData } = state;
    if (!testResult) return void academy.openTab("path");
    const module = moduleData?.module.id === testResult.read.test.moduleId ? moduleData : undefined;
    academy.paint(academyResultHtml({ ...testResult, module }));
    showFromTop();
  }

  const whileIdle = Object.entries(stepper.click).map(([mark, press]): [string, typeof press] => [
    mark,
    (...pressed) => (isBusy ? undefined : press(...pressed)),
  ]);

  return {
    views: {
      test: () => (state.test ? paintTest() : academy.load(() => open(state.testId ?? ""), show)),
      result: showResult,
    },
    actions: {
      click: {
        ...Object.fromEntries(whileIdle),
        "acad-test": start,
        "acad-submit": submit,
        "acad-submit-later": () => (academy.mayWrite() ? send(queue) : undefined),
      },
    },
    mayGoBack,
    leaving: saveQuietly,
  };
}
