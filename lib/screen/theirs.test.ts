import { expect, test } from "vitest";
import { html } from "../dom/html";
import { paint } from "../dom/paint";
import { differencesIn } from "../domain/differences";
import { createSharedFields } from "./shared-fields";
import { differencesHtml, judgeField } from "./theirs";

test.each([
  // typed, shown, the server's now, sent without an answer → what the field shows and sends, what stands beside it
  ["nothing happened", ["5", "5", "5"], { value: "5" }],
  ["only the person typed", ["7", "5", "5"], { value: "7" }],
  ["only a colleague did", ["5", "5", "6"], { value: "6", isNews: true }],
  ["both did", ["7", "5", "6"], { value: "7", theirs: "6" }],
  ["both typed the same", ["8 000", "5", "8000"], { value: "8000" }],
  ["a colleague emptied it", ["7", "5", ""], { value: "7", theirs: "" }],
  ["the person emptied it", ["", "5", "6"], { value: "", theirs: "6" }],
  ["their own save had arrived", ["9", "5", "7", "7"], { value: "9" }],
  ["it had, and they typed the old value again", ["5", "5", "7", "7"], { value: "5" }],
  ["it had, in whole units", ["81 234,56", "5", "81235", "81 234,56"], { value: "81 234,56" }],
  ["it had not, and a colleague typed", ["7", "5", "6", "7"], { value: "7", theirs: "6" }],
])("%s", (_case, [typed = "", shown, now = "", ...sent], verdict) => {
  expect(judgeField({ typed, shown, sent }, now)).toEqual(verdict);
});

const LESSON = `Приходи за полчаса до смены. ${"Проверь камеру, карту памяти и чистоту объектива. ".repeat(4)}
Поздоровайся с гостем!
Покажи три лучших кадра.`;

test.each([
  ["a short text is said whole", "Снимаем до девяти", "Снимаем до десяти", "Снимаем до девяти"],
  ["a paragraph at the end", `${LESSON}\nПопрощайся.`, LESSON, "… Попрощайся."],
  [
    "one at the end, while the person has changed the beginning",
    `${LESSON}\nПопрощайся.`,
    LESSON.replace("полчаса", "час"),
    "<del>Приходи за час до смены. </del>Приходи за полчаса до смены. … Попрощайся.",
  ],
  [
    "a paragraph that is gone",
    LESSON.replace("Поздоровайся с гостем!\n", ""),
    LESSON,
    "… <del>Поздоровайся с гостем!\n</del>… ",
  ],
  ["another text", LESSON, "Совсем другой урок.", LESSON],
])("of a long text shows what differs: %s", (_case, theirs, mine, shown) => {
  const said = document.createElement("div");
  paint(said, html`${differencesHtml(theirs, mine)}`);
  expect(said.innerHTML.replace(/<\/?span[^>]*>/g, "")).toBe(shown);
});

test("a question about two long texts says of each what the other lacks", () => {
  const theirs = `${LESSON}\nПопрощайся.`;
  const mine = LESSON.replace("полчаса", "час");
  expect([differencesIn(theirs, mine), differencesIn(mine, theirs)]).toEqual([
    "Приходи за полчаса до смены. … Попрощайся.",
    "Приходи за час до смены. …",
  ]);
});

test("a tap on the line under a switch that has followed a colleague does not switch it", () => {
  const card = document.createElement("form");
  document.body.append(card);
  paint(
    card,
    html`<label class="choice"><input class="switch" type="checkbox" name="on"><span>Рассылка</span></label>`,
  );
  const box = card.querySelector("input") ?? expect.unreachable();
  const fields = createSharedFields(card, new AbortController().signal);
  fields.begin();
  fields.meet(() => Object.assign(box, { checked: true }), { by: "Анна" });
  card.querySelector<HTMLElement>(".field-theirs")?.click();
  expect([card.textContent, box.checked]).toEqual(["РассылкаИзменено: Анна", true]);
  card.remove();
});
