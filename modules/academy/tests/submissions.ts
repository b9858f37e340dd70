// The two ways to the server's verdict: at once, or through the device's outbox.
import type { AcademyTestRead, AcademyTestResult } from "../../../contracts/academy";
import { warnOnFailure } from "../../../lib/async";
import { globals } from "../../../lib/globals";
import { errorMessage } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { type FollowedWrite, followWrite } from "../../../lib/screen/follow";
import { isFailed } from "../../../lib/screen/outcome";
import type { Academy } from "../frame/screen";
import { captureLearner } from "../frame/transport";
import { celebrateAcademy } from "./celebrate";
import { type Attempt, clearDraft, draftScope, readDraft, SUBMIT_PATH, testSignature } from "./draft";
import { discardRefused, queueTest, WAITING_TEXT } from "./queue";
import { acceptsGaps } from "./unanswered";

const KEPT =
  "Ответы сохранены на устройстве. Подключитесь к интернету и нажмите «Проверить»: баллы и XP пока не начислены.";
const CHANGED =
  "Тест изменился. Ответы сохранены для прежней версии. Откройте тест заново и проверьте новые вопросы перед сдачей.";
const CHANGED_CODE = "ACADEMY_TEST_CHANGED";
export const NOT_KEPT = "Ответы этой попытки не сохранятся на устройстве";

export const addressOf = (id: string) => `/api/academy/test?${new URLSearchParams({ id })}`;

/** The open test, as its view has it. */
interface Desk {
  say(message: string): void;
  repaint(): void;
  stopAdvance(): void;
  /** Nothing where the attempt keeps no draft. */
  save(): Promise<Attempt | undefined>;
}

export function createSubmissions(academy: Academy, desk: Desk) {
  const { state, host } = academy;
  // The key outlives a reload: what was sent without an answer brings the first answer when it is sent again.
  const command = createCommand(host, { failure: "Ошибка", keepAs: "tarkel:academy-test", keepOnDevice: true });
  let isBusy = false;

  /** A device that cannot keep the answers does not stop them from being judged. It is said once. */
  async function saveIfPossible(): Promise<Attempt | undefined> {
    try {
      return await desk.save();
    } catch (error) {
      if (!navigator.onLine) throw error;
      state.testSignature = undefined;
      host.toast(`${errorMessage(error)} · ${NOT_KEPT}`, "warn");
      return undefined;
    }
  }

  /** One submission at a time, and no answer changes under it. */
  async function send(work: (read: AcademyTestRead, isOpen: () => boolean) => Promise<void>): Promise<void> {
    const { test } = state;
    const isSame = captureLearner();
    if (!test || isBusy) return;
    desk.stopAdvance();
    isBusy = true;
    desk.repaint();
    try {
      await work(test, () => isSame() && state.test === test && state.view === "test");
    } catch (error) {
      if (isSame()) throw error;
    } finally {
      isBusy = false;
      desk.repaint();
    }
  }

  /** The row of the module that was opened last, or the tests of one module would offer each other for ever. */
  function markPassed(testId: string, scorePercent: number): void {
    const row = state.moduleData?.tests.find(({ id }) => id === testId);
    if (row) Object.assign(row, { passed: true, bestPercent: Math.max(row.bestPercent, scorePercent) });
  }

  function takeResult(testId: string, { profile, knowledge, passed, scorePercent }: AcademyTestResult): void {
    state.profile = profile;
    if (state.lp) state.lp = { ...state.lp, ...knowledge };
    if (passed) markPassed(testId, scorePercent);
    academy.refreshHeader();
    void globals.loadGamifProfile();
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
      return desk.say(KEPT);
    }

    if (!(await acceptsGaps(host, read, given, "now"))) return;
    const fresh = await academy.get<AcademyTestRead>(addressOf(testId), { fresh: true });
    const isUnchanged = (await testSignature(read)) === (await testSignature(fresh));
    if (!isOpen()) return;
    if (!isUnchanged) return desk.say(CHANGED);

    const answers = Object.fromEntries(read.questions.map(({ id }) => [id, given[id] ?? []]));
    const outcome = await command.send({
      path: globals.withPortalAs(SUBMIT_PATH),
      body: { testId, answers },
      about: testId,
    });
    if (!isSame() || outcome.kind === "ignored") return;
    if (isFailed(outcome)) {
      if (outcome.code === CHANGED_CODE && isOpen()) return desk.say(CHANGED);
      throw new Error(outcome.message);
    }
    const result = ("reply" in outcome ? outcome.reply : {}) as unknown as AcademyTestResult;
    takeResult(testId, result);
    // No later save may bring the draft back.
    if (state.test === read) state.testSignature = undefined;
    await tidyUp(read, saved, scope);
    if (isOpen()) showResult(read, result);
  }

  function showResult(read: AcademyTestRead, result: AcademyTestResult): void {
    const testResult = { result, read };
    // Whoever enters a check meanwhile is not disturbed there, and finds the result on coming back.
    if (!document.getElementById("academyBody")?.getClientRects().length) {
      Object.assign(state, { view: "result", testResult });
      return;
    }
    academy.open("result", { testResult });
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

  /** To read a draft whose answers are judged ends it. */
  async function endDraft(read: AcademyTestRead): Promise<void> {
    const scope = draftScope();
    if (scope) await readDraft(read, await testSignature(read), scope);
  }

  /** However the waiting submission ends, the test can be sent again. */
  function hear(read: AcademyTestRead, write: FollowedWrite): void {
    if (write.state === "waiting") return;
    const result = write.state === "confirmed" ? (write.reply as unknown as AcademyTestResult) : undefined;
    if (result) warnOnFailure("[academy] the draft could not be ended", () => endDraft(read));
    if (result?.passed) markPassed(read.test.id, result.scorePercent);
    if (state.test !== read || state.testWaiting !== write.key) return;
    state.testWaiting = undefined;
    if (result) {
      // No later save may bring the draft back.
      state.testSignature = undefined;
      if (state.view === "test") showResult(read, result);
    } else if (write.state === "refused" && write.entry.conflict?.code === CHANGED_CODE) desk.say(CHANGED);
    else if (write.state === "refused") desk.say(`${write.message} · Ответы остались в тесте.`);
    else desk.say("Отправка удалена. Ответы остались в тесте.");
  }

  function wait(read: AcademyTestRead, key: string): void {
    state.testWaiting = key;
    desk.say(WAITING_TEXT);
    followWrite(host, key, (write) => hear(read, write));
  }

  async function queue(read: AcademyTestRead, isOpen: () => boolean): Promise<void> {
    const scope = draftScope();
    if (!scope) return;
    const answers = state.testAnswers ?? {};
    await saveIfPossible();
    if (!isOpen() || !(await acceptsGaps(host, read, answers, "later")) || !isOpen()) return;
    const key = await queueTest(read, answers, scope);
    if (isOpen()) wait(read, key);
  }

  return {
    isBusy: () => isBusy,
    wait,
    submit,
    submitLater: () => (academy.mayWrite() ? send(queue) : undefined),
  };
}
