/*
 * Mounts the gamification tab in a real page against an in-process server and checks what the form
 * collects, what it refuses and how saves behave beside other changes. `open` lays out the markup,
 * mounts the entry as the owner and waits for the first read; the small helpers then type and
 * press as a person would. Results are compared with the collected form, the logged requests or
 * the record that the server holds. Held and garbled replies bring about the overlaps and
 * failures.
 */
import { expect, test } from "vitest";
import { find, showPartials } from "../../../page/page.fixture";
import { factoryGamification } from "../../../server/gamification/factory";
import { gamificationOf } from "../../../server/gamification/records";
import { startInProcess } from "../../../server/in-process";
import { textOf } from "../../../tests/support/on-page";
import { paneHost } from "../settings.fixture";
import { collectGamif } from "./collect";
import gamification from "./gamification.entry";
import type { RowKind } from "./rows";

const SAVE = { method: "POST", path: "/api/gamif-config" };

/**
 * A test that has to prepare or question the server itself passes its own; the others get a fresh
 * one.
 */
async function open(server = startInProcess()) {
  await showPartials("modules/settings/gamification/gamification.html");
  find("[data-settings-pane]").hidden = false;
  const { host, showToast } = paneHost(server.connect("owner"));
  const { setupGamifAdmin } = gamification.mount(host);
  await setupGamifAdmin();
  return { ...server, showToast, setupGamifAdmin };
}

const collected = () => collectGamif(find("#gamifGrid"));
const hint = () => find("#gamifHint").textContent;
const problem = () => textOf("#gamifForm [data-form-problem]");
const save = () => find("#gamifSaveButton").click();

function fill(fields: Record<string, string>, within = "#gamifGrid"): void {
  for (const [name, value] of Object.entries(fields)) {
    const field = find<HTMLInputElement>(`${within} [data-gamif-field="${name}"]`);
    field.value = value;
    // Setting a value by script fires no event, so it is sent by hand. It must bubble, as the
    // entry listens on the grid.
    field.dispatchEvent(new Event("input", { bubbles: true }));
  }
}

function addRow(kind: RowKind, fields: Record<string, string>): void {
  find(`[data-gamif-add="${kind}"]`).click();
  // New rows are added at the end of their list, so the last child is the one just made.
  fill(fields, `[data-gamif-row="${kind}"]:last-child`);
}

test("an untouched form gives the record back, also the values that the lists lack", async () => {
  const server = startInProcess();
  const gamification = gamificationOf(server.world);
  // A rule type and memes that the choices do not offer must survive the round trip, and the quote
  // and tag in the label must come back as plain text.
  gamification.achievements.push({
    code: "old",
    label: '"><b>',
    emoji: "🏅",
    desc: "",
    rule: { type: "retired", value: 2 },
  });
  gamification.leaderboardMemes.last = { day: "", decade: "gone", month: "last-01-cry", all: "" };
  await open(server);
  expect(collected()).toEqual(gamification);
});

test("what is typed becomes the record by the rules of each row", async () => {
  await open();
  addRow("rank", { label: " Золотой  Час ", threshold: "1 500,5" });
  addRow("rank", { threshold: "9000" });
  for (const label of ["Лучший день!", "Лучший день!", "Ёлка", "!!!", ""]) addRow("achievement", { label });
  addRow("regional", { label: "Ноль", value: "0" });
  for (const [day, bonus] of [
    ["7", "77"],
    ["0", "5"],
  ] as const)
    addRow("streak", { day, bonus });
  for (const [type, value] of [
    ["round", ""],
    ["ladder", "12"],
    ["ladder", "1"],
    ["ladder", ""],
  ] as const)
    addRow("egg", { type, value });
  fill({
    milestones: "3 000, 5000 8000 12 500,-5, 0, abc",
    "emotion-record": " Ура \n\nЕщё",
    perRub: "0,125",
    freezeAllowed: "-2",
  });

  const config = collected();
  // "1 500,5" loses its blank, the comma becomes a point, and 1500.5 times 100 is 150050. The rank
  // with a threshold of 9000 has no name and is left out.
  expect(config.ranks.slice(4)).toEqual([[150_050, "золотой_час", "Золотой  Час", ""]]);
  // The second «Лучший день!» gets an underscore because its code is taken. «Ё» lies outside the
  // range а-я and is cut away, leaving «лка», and «!!!» leaves nothing, so the usual code steps
  // in. The row without a name is missing.
  expect(config.achievements.slice(-4).map(({ code }) => code)).toEqual(["лучший_день", "лучший_день_", "лка", "ach"]);
  // Role achievements have a least value of 1, so the typed 0 is raised.
  expect(config.roleAchievements.regional.at(-1)).toMatchObject({ emoji: "🏆", rule: { type: "plan_days", value: 1 } });
  // An empty number reads as 0: the round egg lifts it to 1, while a ladder takes 4 for it. Typed
  // lengths are held between 2 and 9, so 12 becomes 9 and 1 becomes 2.
  expect(config.eggs.slice(3)).toMatchObject([
    { value: 1, text: "Красивое число" },
    { min_len: 9 },
    { min_len: 2 },
    { min_len: 4 },
  ]);
  // The streak of day 0 is dropped, and the allowance of -2 is raised to 0.
  expect(config.streakRewards).toEqual({ daysXp: { 3: 30, 7: 77, 14: 250 }, freezeAllowed: 0 });
  // "12 500" is joined because a group of three digits follows the blank, while "5000 8000" is
  // split. The -5, the 0 and «abc», which reads as 0, fall out.
  expect(config).toMatchObject({
    milestones: [3000, 5000, 8000, 12_500],
    emotions: { record: ["Ура", "Ещё"] },
    xp: { perRub: 0.125 },
  });
});

test.each([
  ["rank", "Нужен хотя бы один ранг"],
  ["level", "Нужен хотя бы один уровень"],
])("without any %s nothing is sent", async (kind, words) => {
  const { switches } = await open();
  // querySelectorAll gives a fixed list, so the rows can vanish during the loop without any button
  // being skipped.
  for (const button of document.querySelectorAll<HTMLElement>(`[data-gamif-row="${kind}"] button`)) button.click();
  save();
  expect([problem(), switches.requests(SAVE)]).toEqual([words, []]);
});

// Each text could be saved as something else than was meant: "3.000" as 3, "5о0" and the emptied
// field as 0, and "1.500" as 2 after rounding.
test.each([
  ["milestones", "3.000, 5000"],
  ["perCheck", "5о0"],
  ["milestoneBonus", "1.500"],
  ["recordBonus", ""],
])("%s of «%s» are not guessed at", async (name, typed) => {
  const { switches } = await open();
  fill({ [name]: typed });
  save();
  expect(problem()).toBe("Введи число цифрами");
  expect([document.activeElement, switches.requests(SAVE)]).toEqual([find(`[data-gamif-field="${name}"]`), []]);
});

test("a refused save keeps the edits and names the row", async () => {
  const { world } = await open();
  // A readable negative number passes the form's own checks, so the refusal comes from the server.
  addRow("level", { label: "Минус", threshold: "-5" });
  save();
  await expect.poll(problem).toContain("Уровень «Минус», порог");
  expect([collected().levels.at(-1), gamificationOf(world)]).toEqual([[-5, "Минус", ""], factoryGamification()]);
});

test("the reply to a save does not overwrite what was typed since", async () => {
  const { switches, showToast } = await open();
  const slow = switches.holdReply(SAVE);
  save();
  await slow.hit;
  // Typed after the request was caught and before its reply is let go, which is the moment the
  // test is about.
  fill({ perCheck: "42" });
  slow.off();
  await expect.poll(() => showToast.mock.calls).toEqual([["Геймификация сохранена 🎮", "success"]]);
  expect([collected().xp.perCheck, hint()]).toEqual([42, "Есть несохранённые изменения"]);
});

test("opened again during a save, the editor shows what that save stored", async () => {
  const { switches, setupGamifAdmin } = await open();
  const slow = switches.hold(SAVE);
  fill({ perCheck: "42" });
  save();
  await slow.hit;
  // Not awaited yet, because the save is still held; the reopening must already be under way when
  // the reply is released.
  const reopened = setupGamifAdmin();
  slow.off();
  await reopened;
  await expect.poll(() => collected().xp.perCheck).toBe(42);
});

test("two people change the same lists, and the rows of both are there", async () => {
  const server = startInProcess();
  const { world } = await open(server);
  const held = () => gamificationOf(world).levels.map(([threshold, title]) => `${title} ${threshold}`);
  find("[data-gamif-editor-tab=progress]").click();
  const [first, second, third, ...others] = gamificationOf(world).levels;
  addRow("level", { label: "Легенда", threshold: "199000" });
  find('[data-gamif-row="level"]:nth-child(2) [data-gamif-delete]').click();
  // After the deletion the second child is the level that used to be third.
  fill({ threshold: "123" }, '[data-gamif-row="level"]:nth-child(2)');
  // The colleague adds one as well, and takes away the one whose threshold is being changed.
  const theirs = [first, second, ...others, [188_000, "Герой", "🎯"]];
  await server.api("director").post(SAVE.path, { ...gamificationOf(world), levels: theirs });
  save();
  // The first save meets the colleague's change and is not stored; pressing again sends the merged
  // rows. The deleted second level stays away, the third survives with 123 although the colleague
  // removed it, and both additions are there.
  await expect.poll(problem).toContain("Другой руководитель уже изменил эти значения");
  save();
  const kept = [first, [123, third?.[1]], ...others, [188_000, "Герой"], [199_000, "Легенда"]];
  await expect.poll(held).toEqual(kept.map((level) => `${level?.[1]} ${level?.[0]}`));
  // Whoever has saved stays where they were.
  await expect.poll(hint).toBe("Сохранено ✓");
  expect(find("[data-gamif-editor-tab][aria-selected=true]").dataset.gamifEditorTab).toBe("progress");
});

test("a failed read leaves nothing to save until a retry succeeds", async () => {
  const server = startInProcess();
  // Only one reply is spoilt, so the retry gets a proper record and the button comes alive.
  server.switches.garble({ times: 1 });
  await open(server);
  expect(find("#gamifGrid").textContent).toContain("Нет подтверждения сервера");
  expect(find<HTMLButtonElement>("#gamifSaveButton").disabled).toBe(true);
  find("[data-error-retry]").click();
  await expect.poll(() => find<HTMLButtonElement>("#gamifSaveButton").disabled).toBe(false);
});
