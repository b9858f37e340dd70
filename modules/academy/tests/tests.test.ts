/*
 * Plays whole attempts in a mounted cabinet against a server in the same process, from opening a
 * test to its verdict, with lost replies, no network, changed tests and failing storage in
 * between. `prepare` sets up the server, `openTest` mounts the page on it, and the tests then
 * press buttons by their marks and poll the visible text, since most effects arrive later. The
 * last tests need no page: they call `restoreAnswers` and `testSignature` directly on a small
 * fixed test.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { AcademyOverview, AcademyTestRead } from "../../../contracts/academy";
import { globals } from "../../../lib/globals";
import { academyOf } from "../../../server/academy/academy";
import { testVersionOf } from "../../../server/academy/records";
import { type InProcessServer, startInProcess } from "../../../server/in-process";
import { mountCabinet } from "../../portal/cabinet.fixture";
import { restoreAnswers, testSignature } from "./draft";

const LOGIN = "photographer2";
const SUBMIT = "/api/academy/test/submit";
const view = () => document.getElementById("academyView") as HTMLElement;
/**
 * Runs of white space become one space, but neighbouring elements without any are joined directly.
 * That is why some expected texts have two words run together.
 */
const shown = () => (view().textContent ?? "").replace(/\s+/g, " ");
/**
 * The mark is pasted into an attribute selector: `pick` finds the first option, `pick="2"` exactly
 * the third.
 */
const button = (mark: string) => view().querySelector<HTMLButtonElement>(`[data-acad-${mark}]`);
/**
 * A button that is absent or disabled is passed over silently, so a test has to wait for it or
 * check the effect afterwards.
 */
const press = (mark: string) => button(mark)?.click();

/** A newcomer who has read the first module's lessons. */
async function prepare() {
  const server = startInProcess();
  const academy = academyOf(server.world);
  const module = academy.modules.find(({ code }) => code === "service");
  const own = server.api(LOGIN);
  for (const { id, moduleId } of academy.lessons) {
    // `wayOn` puts unread lessons first, so without this a passed test would lead to a lesson
    // instead of another test or the map.
    if (moduleId === module?.id) await own.post("/api/academy/lesson/read", { lessonId: id });
  }
  const testId = academy.tests.find(({ moduleId }) => moduleId === module?.id)?.id ?? "";
  const questions = academy.questions.filter((question) => question.testId === testId);
  const overview = async () => (await own.get<AcademyOverview>("/api/academy/overview")).body;
  return { server, academy, testId, questions, overview };
}

/**
 * Calling this again with the same server stands for a reload: the page is mounted anew, while the
 * server keeps what it has. `start` walks from the path to the test again within the same page.
 */
async function openTest(server: InProcessServer, testId: string, login = LOGIN, as = "") {
  const moduleId = academyOf(server.world).tests.find(({ id }) => id === testId)?.moduleId;
  const mounted = await mountCabinet("checks", login, { server, as });
  vi.stubGlobal("TarkelPortalHomeBeta", { isEnabled: () => true });
  onTestFinished(() => void vi.unstubAllGlobals());
  await globals.setPortalTab("academy");
  const start = async () => {
    press('tab="path"');
    await vi.waitUntil(() => button(`module="${moduleId}"`));
    press(`module="${moduleId}"`);
    await vi.waitUntil(() => button(`test="${testId}"`));
    press(`test="${testId}"`);
    await vi.waitUntil(() => button("pick"));
  };
  await start();
  return { ...mounted, start };
}

/** What the open question says, once it is answered. */
async function decide(choice: "Ok" | "Cancel"): Promise<string> {
  const dialog = await vi.waitUntil(() => document.querySelector<HTMLDialogElement>("#confirmDialog[open]"));
  const text = dialog.textContent ?? "";
  dialog.querySelector<HTMLElement>(`#confirm${choice}Btn`)?.click();
  // Waits for the dialog to close, so that the next call cannot pick up this one.
  await vi.waitUntil(() => !dialog.open);
  return text;
}

const drafts = async () => (await globalThis.TarkelPWA?.listDeviceDrafts("academy-test", "severogorsk")) ?? [];

/**
 * Picks the right options, or what `change` makes of them. The jump to each question also stops
 * the pending advance, so nothing has to wait for it. It expects an empty attempt: in a multiple
 * choice, a second press on the same option would take it away again.
 */
function answer(questions: readonly { correct: number[] }[], change = (correct: number[]) => correct): void {
  for (const [place, { correct }] of questions.entries()) {
    press(`goto-q="${place}"`);
    for (const option of change(correct)) press(`pick="${option}"`);
  }
}

test("answers outlive a reload, an early check asks first, and a failed one lists the right answers", async () => {
  const { server, testId, questions, overview } = await prepare();
  const { points } = (await overview()).profile;
  await openTest(server, testId);
  const begun = questions.slice(0, 2);
  answer(begun);
  // Compared as text, so the order counts: the questions are answered in turn and the options
  // picked in the order of `correct`.
  const answerJson = JSON.stringify(Object.fromEntries(begun.map(({ id, correct }) => [id, correct])));
  await expect.poll(async () => (await drafts())[0]?.fields).toMatchObject({ answerJson, step: "1" });

  // The second mounting is the reload. Only what was stored on the device can bring the two
  // answers back.
  await openTest(server, testId);
  expect(shown()).toContain("Ответы восстановлены на этом устройстве. Проверка выполняется только сервером.");
  // The check button exists only on the last question, here the fourth.
  press('goto-q="3"');
  expect(button("submit")?.textContent).toBe("Проверить · 2/4");
  press("submit");
  expect(await decide("Cancel")).toContain("Отвечено 2 из 4");
  // Cancelling still has to end the running submission. A press before that would be ignored.
  await expect.poll(() => button("submit")?.ariaBusy).not.toBe("true");
  press("submit");
  await decide("Ok");
  await expect.poll(shown).toContain("Ещё чуть-чуть 2 из 4 верно · Нужно 75%.");
  expect(shown()).toContain("Верно: Спросить взрослого, который с ним");
  // Failing leaves the points as they were, and the judged draft is gone.
  expect([(await overview()).profile.points, await drafts()]).toEqual([points, []]);
});

test("a passed test whose reply was lost is shown with its reward when it is sent again, also after a reload", async () => {
  const { server, testId, questions, overview } = await prepare();
  const { points } = (await overview()).profile;
  const { toasts } = await openTest(server, testId);
  answer(questions);
  // The submission reaches the server and only its reply is lost: the points have already risen by
  // 20 when the toast appears.
  server.switches.dropReply({ path: SUBMIT, times: 1 });
  press("submit");
  await expect.poll(() => toasts).toHaveLength(1);
  expect((await overview()).profile.points).toBe(points + 20);

  await openTest(server, testId);
  // Nothing is answered again: the answers come from the draft. The repeated submission brings the
  // first verdict, so the reward is shown but the points stay at 20 more, not 40.
  press("submit");
  await expect.poll(shown).toContain("Тест сдан! 4 из 4 верно · Отличная работа +20 XP");
  expect(shown()).toContain("Сертификат полученПодход к клиенту");
  expect(shown()).toContain(`${points + 20} XP`);
  expect(await overview()).toMatchObject({ profile: { points: points + 20 }, certificates: [{ scope: "service" }] });
});

test("two tests of one module lead to each other once, and then out of the module", async () => {
  const { server, academy, testId, questions } = await prepare();
  const first = academy.tests.find(({ id }) => id === testId) as (typeof academy.tests)[number];
  const second = { ...first, id: "second", title: "Второй тест", ord: first.ord + 1 };
  const [question] = questions as [(typeof questions)[number]];
  academy.tests.push(second);
  // The copy needs an id of its own and the second test's id. It keeps the right answers of the
  // original, which is why `answer` can be given the original below.
  academy.questions.push({ ...question, id: "its-own", testId: second.id });
  await openTest(server, testId);
  answer(questions);
  press("submit");
  await expect.poll(shown).toContain("Дальше по путиВторой тест");
  press(`test="${second.id}"`);
  await expect.poll(shown).toContain("Вопрос 1 из 1");
  answer([question]);
  press("submit");
  // The first test was marked as passed in the open module, so the second does not lead back to
  // it.
  await expect.poll(shown).toContain("Модуль закрыт 🎉К следующей ступени пути");
});

test("answered without a network, a test waits on the device and is judged once when there is one", async () => {
  const { server, testId, questions, overview } = await prepare();
  const { setOnline, start, toasts } = await openTest(server, testId);
  // Has to come before the network goes, because the test is opened again offline.
  await globalThis.TarkelOfflineOperations?.whenReadSaved(`/api/academy/test?id=${testId}`);
  setOnline(false);
  await start();
  // The last question stays open on purpose, so that sending later has a gap to ask about.
  answer(questions.slice(0, -1));
  press(`goto-q="${questions.length - 1}"`);
  press("submit-later");
  expect(await decide("Cancel")).toContain("Отвечено 3 из 4. Отправить на проверку?");
  expect(await globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  await expect.poll(() => button("submit")?.ariaBusy).not.toBe("true");
  for (const option of questions.at(-1)?.correct ?? []) press(`pick="${option}"`);
  // Offline, a check only stores the answers and says so. Nothing is put into the outbox until the
  // later button is pressed.
  press("submit");
  await expect.poll(shown).toContain("Ответы сохранены на устройстве. Подключитесь к интернету");
  press("submit-later");
  await expect.poll(shown).toContain("Отправка сохранена · ожидает подключения и проверки сервером.");
  expect(button("submit-later")?.disabled).toBe(true);
  press("submit");
  await expect.poll(() => toasts).toContain("Исходная попытка ожидает подтверждения сервера. Ответы сохранены.");

  // Opened again, it still waits, and a second attempt is not begun.
  toasts.length = 0;
  await start();
  await expect.poll(shown).toContain("Отправка сохранена");
  press("submit");
  await expect.poll(() => toasts).toContain("Исходная попытка ожидает подтверждения сервера. Ответы сохранены.");
  expect(await globalThis.TarkelPWA?.queuedEntries()).toHaveLength(1);
  setOnline(true);
  await expect.poll(shown).toContain("Тест сдан! 4 из 4 верно · Отличная работа +20 XP");
  expect(button("certificate")?.textContent).toContain("Подход к клиенту");
  // One request in all, although the test was opened again and pressed again while it waited.
  expect(server.switches.requests({ path: SUBMIT })).toHaveLength(1);
  expect((await overview()).certificates).toHaveLength(1);
});

test("handed in through the device, a failed test shows its result too, and the next attempt begins empty", async () => {
  const { server, testId, questions } = await prepare();
  const { start } = await openTest(server, testId);
  // Picks the first option everywhere, which is not enough to pass. The wait matters on the second
  // round, since a press on a disabled button would do nothing.
  const handIn = async () => {
    answer(questions, () => [0]);
    await expect.poll(() => button("submit-later")?.disabled).toBe(false);
    press("submit-later");
  };
  await handIn();
  await expect.poll(shown).toContain("Ещё чуть-чуть");
  press(`test="${testId}"`);
  await expect.poll(shown).toContain("Вопрос 1 из 4");
  expect([shown().includes("Ответы восстановлены"), await drafts()]).toEqual([false, []]);

  // Whoever goes to their checks meanwhile finds the result on coming back.
  await handIn();
  // Not awaited, so the page turns to the checks while the submission is still under way. The
  // result is then kept in the state and shown on coming back.
  globals.setPortalTab("checks");
  await expect.poll(() => server.switches.requests({ path: SUBMIT })).toHaveLength(2);
  await globals.setPortalTab("academy");
  await expect.poll(shown).toContain("Ещё чуть-чуть");
  await start();
  expect(shown()).not.toContain("Ответы восстановлены");
});

test("a test that has changed is not judged: neither at once nor from the queue, which does not stay blocked", async () => {
  const { server, academy, testId, questions } = await prepare();
  // Raises the version on the server only. The page goes on holding the test as it was read.
  const change = () => academy.testVersions.set(testId, testVersionOf(academy, testId) + 1);
  const { setOnline, start } = await openTest(server, testId);
  answer(questions);
  change();
  press("submit");
  await expect.poll(shown).toContain("Тест изменился. Ответы сохранены для прежней версии.");
  // The test is read afresh and compared before anything is sent, so the server never gets this
  // submission.
  expect(server.switches.requests({ path: SUBMIT })).toEqual([]);

  await start();
  answer(questions);
  setOnline(false);
  press("submit-later");
  await expect.poll(shown).toContain("Отправка сохранена");
  // This time the change comes after queueing, so it is the server that refuses the entry once the
  // network is back.
  change();
  setOnline(true);
  await expect.poll(shown).toContain("Тест изменился.");
  expect(button("submit-later")?.disabled).toBe(false);
  await start();
  answer(questions);
  press("submit-later");
  await expect.poll(shown).toContain("Тест сдан!");
  // The refused entry had to give way before the new one could be queued, and the new one has left
  // after its verdict.
  expect(await globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});

test("a device that cannot keep answers says so once, and still has them judged", async () => {
  const { server, testId, questions } = await prepare();
  const fail = () => Promise.reject(new Error("Хранилище недоступно"));
  const outbox = globalThis.TarkelPWA;
  const { start, toasts } = await openTest(server, testId);
  // Only reading and saving drafts fail. The other functions are copied over, so the rest of the
  // device's storage works as before.
  vi.stubGlobal("TarkelPWA", { ...outbox, readDeviceDraft: fail, saveDeviceDraft: fail });
  await start();
  answer(questions);
  press("submit");
  await expect.poll(shown).toContain("Тест сдан!");
  // Exactly one toast, although the attempt has several picks and a check after the failure.
  expect(toasts).toEqual(["Хранилище недоступно · Ответы этой попытки не сохранятся на устройстве"]);
});

test("whoever looks at a photographer's cabinet can try a test, but leaves nothing behind", async () => {
  const { server, testId, questions } = await prepare();
  const { toasts } = await openTest(server, testId, "manager", "102");
  answer(questions);
  // The manager sees the check button with its count, but the button for sending later is not
  // drawn at all.
  expect([button("submit")?.textContent, button("submit-later")]).toEqual(["Проверить · 4/4", null]);
  press("submit");
  await expect.poll(() => toasts).toEqual(["Просмотр как фотограф — сдача недоступна"]);
  press('back="module"');
  expect(await decide("Cancel")).toContain("Выйти из теста?");
  expect(shown()).toContain("Вопрос 4 из 4");
  expect(server.switches.requests({ path: SUBMIT })).toEqual([]);
});

test("a verdict that comes after the test was left is not shown, but its points are", async () => {
  const { server, testId, questions } = await prepare();
  await openTest(server, testId);
  answer(questions);
  const held = server.switches.hold({ path: SUBMIT });
  press("submit");
  // Leaves only once the request has arrived. Otherwise the test might be left before anything was
  // sent.
  await held.hit;
  press('tab="path"');
  await expect.poll(shown).toContain("Все модули");
  held.off();
  // The verdict is still taken over for the profile and the header. Only the result screen is held
  // back, because the test is no longer open.
  await expect.poll(shown).toContain("45 XP");
  expect(shown()).toContain("Все модули");
  expect(shown()).not.toContain("Тест сдан!");
});

const QUESTIONS = [
  { id: "a", qtype: "single", text: "А?", options: ["1", "2"] },
  { id: "b", qtype: "multi", text: "Б?", options: ["1", "2", "3"] },
] as const;
const READ = {
  ok: true,
  test: { id: "7", moduleId: "3", title: "Свет", passPercent: 80, pointsAward: 20 },
  questions: QUESTIONS.map((question) => ({ ...question, options: [...question.options] })),
  offlineCurrent: { testId: "7", testVersion: 1 },
} satisfies AcademyTestRead;

// The first two rows are accepted, in any order of picks and with gaps. Text that gives no plain
// object counts as damaged. The rest are objects that do not fit the test: an unknown question,
// two picks in a single choice, place 2 among two options, a repeated pick and a place given as
// text.
test.each([
  ['{"a":[1],"b":[2,0]}', undefined],
  ["{}", undefined],
  ["", "повреждены"],
  ["null", "повреждены"],
  ["[]", "повреждены"],
  ['{"c":[0]}', "не соответствуют"],
  ['{"a":[0,1]}', "не соответствуют"],
  ['{"a":[2]}', "не соответствуют"],
  ['{"b":[1,1]}', "не соответствуют"],
  ['{"b":["1"]}', "не соответствуют"],
])("kept answers %s: %s", (text, problem) => {
  const restore = () => restoreAnswers(READ, text);
  if (problem) expect(restore).toThrow(problem);
  else expect(restore()).toEqual(JSON.parse(text));
});

test("any change of a test's content or version gives it another signature, and a malformed one has none", async () => {
  const { test: facts, questions, offlineCurrent } = READ;
  const [first, second] = questions;
  // The unchanged test is among the variants, so five distinct signatures also prove that each
  // change differs from the original.
  const variants: AcademyTestRead[] = [
    READ,
    { ...READ, test: { ...facts, passPercent: 85 } },
    { ...READ, questions: questions.toReversed() },
    { ...READ, questions: [{ ...first, options: ["1", "3"] }, second] as typeof questions },
    { ...READ, offlineCurrent: { ...offlineCurrent, testVersion: 2 } },
  ];
  const signatures = await Promise.all(variants.map(testSignature));
  expect(new Set(signatures).size).toBe(variants.length);
  // The time of saving is no part of the signature, so a copy read from the device still matches.
  expect(await testSignature({ ...READ, offlineSavedAt: 1 })).toBe(signatures[0]);
  // Two questions with the same id cannot be told apart in the answers, and such a test gets an
  // error instead of a signature.
  const twins = { ...READ, questions: [first, first] as typeof questions };
  await expect(testSignature(twins)).rejects.toThrow("Не подтверждено содержимое теста");
});
