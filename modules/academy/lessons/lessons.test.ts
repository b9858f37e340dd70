/*
 * Checks lessons on two levels. Some tests draw markup from made-up data into a loose element and
 * compare its text; others walk through a mounted cabinet whose server can refuse a request or
 * lose a reply. The walks share openFirstLesson, which ends at lesson 1 of 3, and poll for what
 * they expect, because painting follows requests. The last test runs the copy panels against a
 * hand-made store, so that it can decide when a copy lapses.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { AcademyLesson, AcademyOverview, LessonMediaItem } from "../../../contracts/academy";
import type { AcademyMediaOffline, LessonMediaManifest } from "../../../contracts/stored-files";
import { globals } from "../../../lib/globals";
import { lessonTextHtml } from "../../../lib/screen/lesson-text";
import { mountCabinet } from "../../portal/cabinet.fixture";
import { academyMediaControl, academyMediaOfflineHtml, loadCopyStore } from "./copies";
import { academyModuleHtml, readingMinutes } from "./markup";
import { academyMediaHtml, isWithoutMedia } from "./media";

/**
 * Markup brings line breaks and indents along; squeezing them lets a test compare a whole screen
 * as one line.
 */
const plain = (text: string | null | undefined) => (text ?? "").replace(/\s+/g, " ").trim();
const body = () => document.getElementById("academyBody") as HTMLElement;
const shown = () => plain(document.getElementById("academyView")?.textContent);
/**
 * A missing button is passed over in silence, so a test has to wait for the screen before it
 * presses.
 */
const press = (selector: string) => body().querySelector<HTMLElement>(selector)?.click();

/**
 * The element is not in the document; a test that needs it there has to append it.
 */
function drawn(content: { markup: string } | undefined): HTMLElement {
  const place = document.createElement("div");
  place.innerHTML = content?.markup ?? "";
  return place;
}

/** Each block as its kind and its text. */
function blocksOf(text: string): string[] {
  return [...drawn(lessonTextHtml(text)).children].map((block) => {
    // A coloured block is named by its tone, any other by its tag: the class "tone-warn" gives
    // "warn", a plain paragraph "p".
    const kind = /tone-(\w+)/.exec(block.className)?.[1] ?? block.localName;
    const items = [...block.querySelectorAll("li")].map((item) => item.textContent);
    return `${kind}: ${items.length ? items.join("|") : plain(block.textContent)}`;
  });
}

test("a typed text becomes lists, headings, warnings, tips and videos, and nothing else in it is markup", () => {
  // Near misses stand beside the hits: a dash without a space, a number of three digits, a word
  // that merely begins like a warning, and a video's address inside another address all stay
  // paragraphs. Different bullets join into one list, and so do different styles of numbers.
  const cases: [text: string, blocks: string[]][] = [
    ["- один\r\n• два\n1. три\n12) четыре\n\n— пять", ["ul: один|два", "ol: три|четыре", "ul: пять"]],
    ["123. три цифры\n-без пробела", ["p: 123. три цифры", "p: -без пробела"]],
    ["ВАЖНО\nВажно: не спорь\nважность растёт", ["h3: ВАЖНО", "warn: Важно: не спорь", "p: важность растёт"]],
    ["❗️ Стой\n⚠ Жди\n💡 Покажи\nСовет. Тише", ["warn: Стой", "warn: Жди", "info: Покажи", "info: Совет. Тише"]],
    ["Порядок работы:\nСкажи так: да.\nА1", ["h3: Порядок работы", "p: Скажи так: да.", "p: А1"]],
    ["https://youtu.be/a1\nСмотри https://youtu.be/a1", ["a: Смотреть видеоyoutu.be", "p: Смотри https://youtu.be/a1"]],
    ["https://example.org/?u=youtube.com", ["p: https://example.org/?u=youtube.com"]],
    ["https://vk.com/feed\nhttps://vk.com/video-1_2", ["p: https://vk.com/feed", "a: Смотреть видеоvk.com"]],
  ];
  // The cases are compared as one table, so a failure shows each one that differs.
  expect(cases.map(([text]) => blocksOf(text))).toEqual(cases.map(([, blocks]) => blocks));
  // Typed tags come out as text, a pair of ** makes bold even around one of them, and the last **
  // without a partner stays as typed.
  const [paragraph] = drawn(lessonTextHtml("Это <b>не</b> **жирное <i>** слово **")).children;
  expect(paragraph?.innerHTML).toBe("Это &lt;b&gt;не&lt;/b&gt; <b>жирное &lt;i&gt;</b> слово **");
  // A short text still counts as a whole minute.
  expect([100, 2700].map((length) => readingMinutes("а".repeat(length)))).toEqual([1, 3]);
});

test("a lesson's media: another site is only ever a link, and no address can run code", () => {
  // An item is named by its working element, or by its text if it has none of these.
  const kindsOf = (media: LessonMediaItem[]) =>
    [...drawn(academyMediaHtml(media)).children].map(
      (item) =>
        item.querySelector("video, [data-acad-zoom], [data-acad-ba-range]")?.localName ?? plain(item.textContent),
    );
  const url = "/assets/academy/a";
  const far = "https://video.example/a.mp4";
  // Nine items go in and six come out: the script address, the address without a host and the
  // unknown type leave nothing behind. The video from another site comes out as text, not as a
  // player, and the markup in the photo's title does not break its button.
  expect(
    kindsOf([
      { type: "video", url },
      { type: "photo", src: url, title: '"><img src=x>' },
      { type: "ba", before: "/b", after: "/c" },
      { type: "pdf", url },
      { type: "video", url: far, title: "Ролик" },
      { type: "file", url: far, offline: { url: far } },
      { type: "link", url: "javascript:alert(1)" },
      { type: "link", url: "http://" },
      { type: "quiz", url },
    ]),
  ).toEqual([
    "video",
    "button",
    "input",
    "Открыть файл",
    "РоликДоступен с интернетом",
    "Внешний материалПлеер с интернетом · копию можно сохранить ниже",
  ]);
});

test("a module's tests say what they need, and an empty module says that it has none", () => {
  const row = { id: "1", title: "Т", passed: false, locked: false, bestPercent: 0, passPercent: 70 };
  const module = { id: "1", title: "Свет", kind: "new" };
  // Four states: untouched, tried, passed and locked. The third is locked as well, yet offers
  // another try, so having passed outweighs the lock. Once there is a best result, it takes the
  // place of the pass mark.
  const tests = [
    row,
    { ...row, bestPercent: 40 },
    { ...row, passed: true, locked: true, bestPercent: 90 },
    { ...row, locked: true },
  ];
  const rows = drawn(academyModuleHtml({ ok: true, module, lessons: [], tests })).querySelectorAll(".acad-trow");
  expect([...rows].map(({ textContent }) => plain(textContent))).toEqual([
    "Тпроходной 70%Пройти",
    "Тлучший 40%Пройти",
    "Тсдан · 90%Пересдать",
    "Тоткроется после уроковЗакрыт",
  ]);
  // The second argument holds the numbers of learners, which the call above does without. The zero
  // for completed is not mentioned in the text.
  const empty = plain(
    drawn(academyModuleHtml({ ok: true, module, lessons: [], tests: [] }, { started: 2, completed: 0 })).textContent,
  );
  expect(empty).toBe("К пути Общее Свет 2 человека начали Тесты и экзаменыТестов в этом модуле нет");
});

async function openFirstLesson(isQuiet: boolean) {
  const mounted = await mountCabinet("checks", "photographer2");
  // This switch decides between the quiet line and the celebration, so it is set before the
  // academy opens.
  vi.stubGlobal("TarkelPortalHomeBeta", { isEnabled: () => isQuiet });
  onTestFinished(() => void vi.unstubAllGlobals());
  await globals.setPortalTab("academy");
  await expect.poll(() => body().querySelector("[data-acad-module]")).toBeTruthy();
  press("[data-acad-module]");
  // Waits until the module is painted; the lesson's button does not exist before that.
  await expect.poll(shown).toContain("0/3 уроков");
  press("[data-acad-lesson]");
  await expect.poll(shown).toContain("Урок 1 из 3");
  return mounted;
}

test("whoever opens the next lesson by key is at its heading", async () => {
  await openFirstLesson(false);
  await expect.poll(() => body().querySelector("[data-acad-foot] [data-acad-lesson]")).toBeTruthy();
  // Focus and Enter instead of a click, because the test is about where the focus goes when the
  // focused button is replaced by the next lesson.
  body().querySelector<HTMLElement>("[data-acad-foot] [data-acad-lesson]")?.focus();
  await userEvent.keyboard("{Enter}");
  await expect.poll(shown).toContain("Урок 2 из 3");
  await expect.poll(() => document.activeElement).toBe(body().querySelector("h2"));
});

test("reading earns XP once, the second lesson completes the quest, and a refusal leaves the button usable", async () => {
  const { server, toasts, setOnline } = await openFirstLesson(false);
  // Asks the server, not the page, so that a read which counted but whose reply was lost can be
  // seen.
  const points = async () =>
    (await server.api("photographer2").get<AcademyOverview>("/api/academy/overview")).body.profile.points;

  // Others may speak as well.
  const says = (text: string) => expect.poll(() => toasts).toContain(text);
  setOnline(false);
  press("[data-acad-read]");
  await says("Подключитесь к интернету. Проверка и начисление XP выполняются сервером");
  setOnline(true);
  // Refused one time only, so the next press gets through to the server.
  server.switches.refuse({ path: "/api/academy/lesson/read", times: 1 }, 422, { ok: false, error: "Урок закрыт" });
  press("[data-acad-read]");
  await says("Урок закрыт");
  // The answer is lost, so it is pressed again.
  server.switches.dropReply({ path: "/api/academy/lesson/read", times: 1 });
  press("[data-acad-read]");
  await says("Нет сети — проверь подключение и повтори");
  // The lost reply had already been counted: the page reports a failure while the points stand at
  // 5.
  expect(await points()).toBe(5);
  press("[data-acad-read]");
  await expect.poll(shown).toMatch(/Пройдено Дальше/);
  // The repeated press brings the page up to date and adds no points.
  expect(await points()).toBe(5);

  press("[data-acad-foot] [data-acad-lesson]");
  await expect.poll(shown).toContain("Урок 2 из 3");
  press("[data-acad-read]");
  await says("+5 XP за урок · 🎯 Дневной квест выполнен! +10 XP");
  // The 5 from before, 5 for this lesson and 10 for the quest.
  expect(await points()).toBe(20);
  press("[data-acad-back]");
  await expect.poll(shown).toContain("2/3 уроков");
});

test("with the cabinet's board on, a read is one quiet line", async () => {
  const { toasts } = await openFirstLesson(true);
  press("[data-acad-read]");
  await expect.poll(shown).toContain("Урок пройден · +5 XP · Серия 1 день");
  // Neither a toast nor confetti: the line in the lesson is the whole answer.
  expect([toasts, document.querySelector(".confetti")]).toEqual([[], null]);
});

test("a copy on the device is shown until its store takes it back", async () => {
  const file = { key: "0:url", index: 0, part: "url", url: "/assets/a.jpg", title: "Свет", bytes: 2000 };
  const mediaOffline = { protocol: 1, files: [file] } as unknown as LessonMediaManifest;
  // Gathers the callbacks given to onRevoke, so the test can take a copy back when it likes.
  const takeBack: (() => void)[] = [];
  let isValid = true;
  const store = {
    manifest: (value: unknown) => value,
    observeLesson: () => {},
    has: async () => true,
    remove: async () => ({ removed: true }),
    save: () => Promise.reject(new Error("Файл недоступен. Предыдущая копия сохранена.")),
    open: async () => ({
      url: "data:,",
      mime: "image/png",
      title: "Свет",
      // Read at each call, so changing the variable later also affects handles opened before.
      valid: () => isValid,
      revoke: vi.fn(),
      onRevoke: (callback: () => void) => void takeBack.push(callback),
    }),
  } as unknown as AcademyMediaOffline;
  // Both ways to the store are replaced: the markup reads this object directly, while loading and
  // the buttons go through the function.
  vi.stubGlobal("TarkelAcademyMediaOffline", store);
  vi.stubGlobal("academyMediaOffline", async () => store);
  onTestFinished(() => void vi.unstubAllGlobals());
  // Has to come before drawing; without it the panel would offer to save a file that is already
  // there.
  await loadCopyStore({ mediaOffline });
  const place = drawn(academyMediaOfflineHtml({ mediaOffline }));
  // A copy is shown only in a viewer that is part of the document.
  document.body.append(place);
  onTestFinished(() => place.remove());
  const status = () => plain(place.querySelector("[role=status]")?.textContent);
  const viewer = place.querySelector("[data-acad-media-viewer]");
  // The same button serves for all calls: the action is passed separately, and the button merely
  // leads to its panel and is disabled during the work.
  const button = place.querySelector("button") as HTMLButtonElement;
  const offered = () =>
    [...place.querySelectorAll("button:not([hidden])")].map(({ textContent }) => plain(textContent));

  expect(offered()).toEqual(["Открыть сохранённое", "Удалить копию"]);
  await academyMediaControl({ mediaOffline }, "0:url", "save", button);
  // The failed save puts the store's message in the panel and gives the button back.
  expect([status(), button.disabled]).toEqual(["Файл недоступен. Предыдущая копия сохранена.", false]);
  await academyMediaControl({ mediaOffline }, "0:url", "open", button);
  expect([status(), viewer?.querySelector("img")?.alt]).toEqual(["Открыта проверенная копия с устройства.", "Свет"]);
  // Plays the store's part: the first callback belongs to the picture now on show.
  takeBack[0]?.();
  expect(viewer?.innerHTML).toBe("Просмотр местной копии закрыт.");
  // From here on a copy has lapsed by the time it is opened, so it must be turned away without a
  // picture.
  isValid = false;
  await academyMediaControl({ mediaOffline }, "0:url", "open", button);
  expect(viewer?.querySelector("img")).toBeNull();
  await academyMediaControl({ mediaOffline }, "0:url", "remove", button);
  // With the copy gone, the same panel offers saving again without being redrawn.
  expect(offered()).toEqual(["Сохранить на устройство"]);

  const lesson = { media: [], externalMedia: [], mediaOffline } as unknown as AcademyLesson;
  const { mediaOffline: _files, ...bare } = lesson;
  // True takes both a list of storable files and the second argument; with either one absent the
  // answer is false.
  expect([isWithoutMedia(lesson, 1), isWithoutMedia(lesson, undefined), isWithoutMedia(bare, 1)]).toEqual([
    true,
    false,
    false,
  ]);
});
