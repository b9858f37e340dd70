/*
 * Drives the quiz, the search, the board and the certificate through a mounted cabinet, pressing
 * elements by their `data-` marks and reading the text of the body. The test server's `switches`
 * refuse, cut or hold chosen replies and list the requests made, so a test can check both what is
 * shown and what was sent. Results arrive later than the press, hence the polling before most
 * checks. The last test needs no cabinet and reads the markup of `boardHtml` directly.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { globals } from "../../../lib/globals";
import { academyOf } from "../../../server/academy/academy";
import { mountCabinet } from "../../portal/cabinet.fixture";
import { boardHtml } from "./board";

const ANSWER = "/api/academy/quiz/answer";
/**
 * Line breaks of the templates must not matter to the expected texts. `\s` also matches a no-break
 * space, so a number grouped with one still compares as «1 500».
 */
const plain = (text = "") => text.replace(/\s+/g, " ").trim();
const body = () => document.getElementById("academyBody") as HTMLElement;
const shown = () => plain(body().textContent ?? "");
/**
 * An absent element is passed over silently and a disabled button ignores the click, so a press
 * alone proves nothing; the check after it has to.
 */
const press = (selector: string) => document.querySelector<HTMLElement>(`#academyView ${selector}`)?.click();

async function openAcademy(tab: "path" | "knowledge" | "quiz" | "board") {
  const mounted = await mountCabinet("checks");
  vi.stubGlobal("TarkelPortalHomeBeta", { isEnabled: () => false });
  onTestFinished(() => void vi.unstubAllGlobals());
  await globals.setPortalTab("academy");
  // The tab is pressed only after the path has been drawn, otherwise the press could find no tab
  // and do nothing.
  await expect.poll(shown).toContain("Чек-лист перед сменой");
  press(`[data-acad-tab="${tab}"]`);
  const { questions } = academyOf(mounted.server.world);

  /** The question that is open, once there is one. */
  async function question() {
    // An enabled option means that the question is neither sent nor judged. The foot lies outside
    // `[data-key]`, so its «Ещё вопрос» button does not end the wait too early.
    const place = await vi.waitUntil(() =>
      body().querySelector<HTMLElement>(".acad-quiz [data-key]:has(button:enabled)"),
    );
    // The right answers are taken from the server's own questions by the id on the page, so the
    // order in which questions come does not matter.
    return vi.waitUntil(() => questions.find(({ id }) => id === place.dataset.key));
  }
  async function answer(isRight: boolean): Promise<void> {
    const { correct, options, qtype } = await question();
    // The first option that is not right: with `correct` [0, 2] it is 1.
    const wrong = options.findIndex((_option, place) => !correct.includes(place));
    // In a question with several answers, what was picked before a failure still is.
    for (const place of isRight ? correct : [wrong]) press(`[data-acad-quiz-opt="${place}"]:not([aria-checked=true])`);
    // Only a question with several answers has a submit button; for the others the pick itself has
    // to send the answer.
    if (qtype === "multi") press("[data-acad-quiz-submit]");
  }
  return { ...mounted, question, answer };
}

function typeQuery(query: string): HTMLInputElement {
  const field = body().querySelector<HTMLInputElement>("[data-acad-search]") as HTMLInputElement;
  field.focus();
  // One event for each letter, as in real typing: «свет» sends «с», «св», «све», «свет».
  for (const length of Array.from(query).keys()) {
    field.value = query.slice(0, length + 1);
    field.dispatchEvent(new InputEvent("input", { bubbles: true }));
  }
  return field;
}

test("five right answers make a perfect round, however often each was pressed", async () => {
  const { server, toasts, answer } = await openAcademy("quiz");
  for (const place of [1, 2, 3, 4, 5]) {
    await answer(true);
    // These extra presses come while the answer travels, and one more follows the verdict. The
    // five requests counted at the end show that none of them sent another answer.
    press("[data-acad-quiz-opt]");
    press("[data-acad-quiz-submit]");
    await expect.poll(shown).toContain("Верно! 🎯");
    press("[data-acad-quiz-opt]");
    expect(body().querySelectorAll(".acad-round .is-right")).toHaveLength(place);
    press("[data-acad-quiz-next]");
  }
  expect(shown()).toBe("Раунд завершён 5 из 5 Идеальный раунд! 🏆 Новый раунд");
  // The whole round brings one toast, at the fifth right answer.
  expect(toasts).toEqual(["⚡ 5 подряд — огонь!"]);
  expect(server.switches.requests({ path: ANSWER })).toHaveLength(5);

  // A full round takes no sixth answer.
  press('[data-acad-tab="quiz"]');
  expect(shown()).toContain("5 из 5");
  press("[data-acad-quiz-round]");
  await answer(false);
  await expect.poll(shown).toContain("Не совсем");
  // The chip with the run is drawn from two in a row, so it must be gone once a wrong answer has
  // ended the run of five.
  expect(shown()).not.toContain("подряд");
});

test("an answer that failed can be given again, and the question can be left", async () => {
  const { server, toasts, answer, question } = await openAcademy("quiz");
  // Refused once, so the second try at the same question gets through. The toast must carry the
  // server's own words.
  server.switches.refuse({ path: ANSWER, times: 1 }, 422, { ok: false, error: "Этого вопроса больше нет" });
  const { id } = await question();
  await answer(true);
  await expect.poll(() => toasts).toEqual(["Этого вопроса больше нет"]);
  await answer(true);
  await expect.poll(shown).toContain("Верно!");
  press("[data-acad-quiz-next]");
  // The other kind of failure: the connection breaks and there is no reply at all.
  server.switches.cut({ path: ANSWER, times: 1 });
  expect((await question()).id).not.toBe(id);
  await answer(true);
  await expect.poll(() => toasts).toHaveLength(2);
  press("[data-acad-quiz-next]");
  await question();
  // The second question was left without a verdict, so the round still has only the mark of the
  // first.
  expect(body().querySelectorAll(".acad-round .is-right")).toHaveLength(1);
});

test("what arrives late never paints over what has been opened since", async () => {
  const { server, answer, toasts } = await openAcademy("quiz");
  const late = server.switches.holdReply({ path: ANSWER });
  await answer(true);
  // The request must have reached the server before the tab changes, otherwise there would be no
  // late answer to drop.
  await late.hit;
  press('[data-acad-tab="path"]');
  await expect.poll(shown).toContain("Мои сертификаты");
  const certificate = server.switches.holdReply({ path: "/api/academy/certificate" });
  press("[data-acad-certificate]");
  await certificate.hit;
  press('[data-acad-tab="knowledge"]');
  await vi.waitUntil(() => body().querySelector("[data-acad-lesson]"));
  // The tab changes before the typing pause is over, so this search must never be sent.
  typeQuery("свет");
  press('[data-acad-tab="board"]');
  late.off();
  certificate.off();
  await expect.poll(shown).toContain("Зал славы");
  // Longer than the typing pause of 280 ms, so a search that was not called off would have been
  // sent by now.
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(shown()).toMatch(/^Сезон знаний.*Зал славы/);
  // In an address «с» is written %D1%81, so the pattern finds any search that starts with it.
  expect(server.switches.requests({ path: /q=%D1/ })).toEqual([]);
  expect(toasts).toEqual([]);
});

test("a word is searched for once it is typed, and the lesson found leads back to it", async () => {
  const { server } = await openAcademy("knowledge");
  await vi.waitUntil(() => body().querySelector("[data-acad-lesson]"));
  const field = typeQuery("солнце");
  await expect.poll(shown).toMatch(/^Свет на точке ?Солнце за спиной/);
  // The search paints the field again; the focus survives only if the element is patched and not
  // replaced.
  expect(document.activeElement).toBe(field);
  // Six letters make one request, because each letter starts the pause anew.
  expect(server.switches.requests({ path: /knowledge\?q=%D1/ })).toHaveLength(1);
  press("[data-acad-lesson]");
  await expect.poll(shown).toContain("мин чтения");
  expect(shown()).not.toContain("Дальше");
  press('[data-acad-back="knowledge"]');
  await expect.poll(shown).toMatch(/^Свет на точке ?Солнце за спиной/);
  expect(body().querySelector<HTMLInputElement>("[data-acad-search]")?.value).toBe("солнце");

  typeQuery("щщщ");
  await expect.poll(shown).toBe("Ничего не найдено. Попробуй другой запрос.");
  server.switches.refuse({ path: /knowledge/, times: 1 }, 500);
  typeQuery("");
  const again = typeQuery("щ");
  await expect.poll(shown).toContain("Не удалось загрузить академию: 500");
  // The error takes the place of the list alone, so the field stays and another word can be typed.
  expect(again.isConnected).toBe(true);
});

test("an open certificate is read again once the server has accepted a test", async () => {
  const { server } = await openAcademy("path");
  await expect.poll(shown).toContain("Мои сертификаты");
  // A well-formed reply without a certificate, given once; the read after the confirmation gets
  // the server's real one.
  server.switches.refuse({ path: /certificate/, times: 1 }, 200, { ok: true, certificate: null, eligible: false });
  press("[data-acad-certificate]");
  await expect.poll(shown).toContain("Для этого курса нет выданного сертификата");
  // Imitates the page event for a test that waited on the device and has now been accepted.
  const confirm = () =>
    dispatchEvent(
      new CustomEvent("tarkel:offline-actions-confirmed", {
        detail: {
          actorRef: globalThis.TarkelPWA?.actingRef() ?? "",
          clientKey: "a",
          body: {},
          receipt: { ok: true, offlineReceipt: { operation: "academy.test.submit", clientKey: "a" } },
        },
      }),
    );
  confirm();
  await expect.poll(shown).toMatch(/Выдан: \d+ июля 2026 г\./);
  press("[data-acad-back]");
  await expect.poll(shown).toContain("Твой путь");
  const before = server.switches.requests({ path: /certificate/ }).length;
  confirm();
  // The progress request shows that the second confirmation has been acted on. Without this wait,
  // an unchanged number of certificate requests would prove nothing.
  await expect.poll(() => server.switches.requests({ path: /progress/ })).toHaveLength(2);
  expect(server.switches.requests({ path: /certificate/ })).toHaveLength(before);
});

test("the league shows ten and the learner's own place; without a hall of fame there is neither", () => {
  const person = (place: number) => ({ place, name: `№${place}`, isMe: place === 11 });
  const week = Array.from({ length: 12 }, (_unused, index) => ({ ...person(index + 1), awards: 2, weeklyXp: 5 }));
  const fame = [{ ...person(1), rankTitle: "Ученик", testsPassed: 1, points: 1500 }];
  // `me` is place 11, just past the cut of ten: it must appear as the added row, while place 12
  // must not appear at all.
  const league = { ok: true, leaders: week, me: week[10], daysLeft: 0 } as const;
  // Tags become spaces, so that texts of neighbouring elements do not run together.
  const text = (leaders: typeof fame) =>
    plain(boardHtml({ ok: true, leaders }, league).markup.replace(/<[^>]+>/g, " "));
  expect(text(fame)).toMatch(/Финал сегодня .*🥇 1 №1 2 награды за неделю 5 XP .* 10 №10 .* 11 11 №11 · ты 2 награды/);
  expect(text(fame)).not.toContain("№12");
  expect(text(fame)).toMatch(/Зал славы · за всё время .*Ученик · 1 тест 1 500 очк\.$/);
  expect(text([])).toBe("Рейтинг наполнится, как только команда начнёт учиться.");
});
