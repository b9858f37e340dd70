// The answers to one version of a test, kept on the device until the server has judged them.
import type { AcademyTestRead } from "../../../contracts/academy";
import type { HiringDraft } from "../../../contracts/outbox";
import { isCanonicallyEqual, sha256Hex } from "../../../lib/canonical-json";
import { globals } from "../../../lib/globals";
import { asText, isCount, isRecord, parseJson } from "../../../lib/parse";

export const SUBMIT_PATH = "/api/academy/test/submit";
const KIND = "academy-test";
const DAMAGED = "Сохранённые ответы повреждены";

/** By the question's id: the picked options, counted from 0. */
export type Answers = Record<string, number[]>;

export interface Attempt {
  testId: string;
  signature: string;
  answers: Answers;
  step: number;
}

/** A photographer in the own cabinet. Nobody else's answers are kept. */
export interface DraftScope {
  city: string;
  isCurrent(): boolean;
}

/** Also answers in a cold start, for the person whom the device remembers. */
export function draftScope(): DraftScope | undefined {
  const outbox = globalThis.TarkelPWA;
  const profile = outbox?.actingProfile();
  const city = asText(profile?.city);
  // A cold start stands in for a start-up that was halted, and has no live profile.
  const { profile: live, bootHalted } = globals.state;
  const isEnding = bootHalted && Boolean(live?.role);
  if (!outbox || isEnding || !outbox.canWriteShifts(profile, city)) return undefined;
  const fence = outbox.accessFence();
  return { city, isCurrent: () => fence.holds() && outbox.actingProfile()?.city === city };
}

/** Another one for every change that could move an answer: wording, options, pass mark, or the server's version. */
export async function testSignature({ test, questions, offlineCurrent }: AcademyTestRead): Promise<string> {
  const texts = [test?.id, test?.moduleId, test?.title];
  const numbers = [test?.passPercent, test?.pointsAward];
  const isSound =
    texts.every((text) => typeof text === "string") &&
    numbers.every(Number.isFinite) &&
    Array.isArray(questions) &&
    new Set(questions.map(({ id }) => id)).size === questions.length &&
    questions.every(
      ({ id, qtype, text, options }) =>
        Array.isArray(options) && [id, qtype, text, ...options].every((part) => typeof part === "string"),
    );
  if (!isSound) throw new Error("Не подтверждено содержимое теста");
  const content = questions.map(({ id, qtype, text, options }) => [id, qtype, text, options]);
  const version = offlineCurrent?.testVersion || null;
  return sha256Hex(new TextEncoder().encode(JSON.stringify([...texts, ...numbers, content, version])));
}

/** The signature names the test too. */
const keyOf = (signature: string) => `academy:${signature}`;

function fieldsOf({ testId, signature, answers, step }: Attempt) {
  return { entityId: testId, testSignature: signature, answerJson: JSON.stringify(answers), step: String(step) };
}

export function restoreAnswers({ questions }: Pick<AcademyTestRead, "questions">, answerJson: unknown): Answers {
  const answers = parseJson(asText(answerJson));
  if (!isRecord(answers)) throw new Error(DAMAGED);
  for (const [id, picked] of Object.entries(answers)) {
    const question = questions.find((known) => known.id === id);
    const isFitting =
      question &&
      Array.isArray(picked) &&
      picked.every((option) => isCount(option) && option < question.options.length) &&
      new Set(picked).size === picked.length &&
      (picked.length <= 1 || question.qtype === "multi");
    if (!isFitting) throw new Error("Сохранённые ответы не соответствуют вопросам");
  }
  return answers as Answers;
}

function restore(read: AcademyTestRead, signature: string, { fields }: HiringDraft): Attempt {
  const testId = read.test.id;
  if (fields.entityId !== testId || fields.testSignature !== signature) {
    throw new Error("Сохранённый тест не соответствует содержимому");
  }
  const answers = restoreAnswers(read, fields.answerJson);
  const step = Number(fields.step);
  if (!isCount(step) || step > Math.max(0, read.questions.length - 1)) {
    throw new Error("Сохранённый шаг теста повреждён");
  }
  return { testId, signature, answers, step };
}

/** The same answers had waited on the device, and the server has judged them since. */
async function wasJudged({ testId, answers }: Attempt, { savedAt }: HiringDraft): Promise<boolean> {
  const { confirmed = [] } = (await globalThis.TarkelPWA?.actionsSnapshot()) ?? {};
  return confirmed.some(
    ({ path, body, savedAt: judgedAt }) =>
      path === SUBMIT_PATH &&
      body.testId === testId &&
      judgedAt >= savedAt &&
      isCanonicallyEqual(body.answers, answers),
  );
}

/**
 * Nothing where this version has not been begun, or where its answers are handed in: that ends the draft. One that does
 * not fit throws, and stays as it is.
 */
export async function readDraft(
  read: AcademyTestRead,
  signature: string,
  scope: DraftScope,
): Promise<Attempt | undefined> {
  const draft = await globalThis.TarkelPWA?.readDeviceDraft(KIND, scope.city, keyOf(signature));
  const attempt = draft && restore(read, signature, draft);
  if (!attempt || !(await wasJudged(attempt, draft))) return attempt;
  await clearDraft(attempt, scope);
  return undefined;
}

let writes: Promise<unknown> = Promise.resolve();

/** In the order of the calls, each with the answers as they are at its call. */
export function saveDraft(attempt: Attempt, scope: DraftScope): Promise<void> {
  const fields = fieldsOf(attempt);
  async function write(): Promise<void> {
    if (!scope.isCurrent()) throw new Error("Аккаунт изменился. Ответы остались на экране");
    const outbox = globalThis.TarkelPWA;
    if (!outbox) throw new Error("Сохранение ответов недоступно. Ответы остались на экране");
    await outbox.saveDeviceDraft(KIND, scope.city, fields, keyOf(attempt.signature));
    if (!scope.isCurrent()) throw new Error("Аккаунт изменился");
  }
  const saved = writes.then(write, write);
  writes = saved;
  // Whoever waits for it hears of a failure; a later write goes on all the same.
  saved.catch(() => undefined);
  return saved;
}

/** Only while the draft still holds the answers of this very attempt. */
export async function clearDraft(attempt: Attempt, { city }: DraftScope): Promise<void> {
  await globalThis.TarkelPWA?.clearDeviceDraft(KIND, city, keyOf(attempt.signature), fieldsOf(attempt));
}
