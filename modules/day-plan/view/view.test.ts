/*
 * Drives the day-plan editor in a browser: a test opens it through the fixture, types or presses
 * as a person would, then checks the text, the focus and, where saving matters, what the server
 * now holds. Tests that depend on the layout set the viewport before they open the editor. The
 * fixture's `server.switches` refuses or holds replies to produce failures and races. The last two
 * tests need no screen and feed plain values to the list helpers.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { globals } from "../../../lib/globals";
import { TEST_DATE } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import {
  COMMANDS,
  fieldOf,
  find,
  mountEditor,
  openEditor,
  press,
  SAVED,
  saysStatus,
  shows,
  textOf,
} from "../editor.fixture";
import { activePeople, normalizePoints } from "./directory";
import { listPlacement } from "./point-list";

const onLaptop = () => page.viewport(1440, 900);
const onPhone = () => page.viewport(390, 844);
const focusedName = () => document.activeElement?.getAttribute("name");
const cityField = (name: string) => find<HTMLInputElement>(`[name=${name}]`);
/**
 * Gives the labels of all elements that carry the mark, so an empty array means that none is on
 * the page.
 */
const offered = (mark: string) =>
  [...document.querySelectorAll(`[data-dp-${mark}]`)].map((one) => one.textContent?.trim());

test("totals, difference and warnings follow the keys, and the field keeps its caret through the save", async () => {
  await onLaptop();
  const { colleague } = await openEditor();
  await userEvent.fill(cityField("teamPlan"), "1 500,5");
  const field = cityField("teamPlan");
  field.setSelectionRange(2, 2);
  const { personalMinor } = (await colleague.read()).calculation.team;
  expect(textOf("output")).toBe("6 500,50 ₽");
  // The team's 1 500,50 is subtracted from the personal total. For a personal total of 20 000 that
  // leaves 18 499,50, which the template builds as 20000 − 1501 followed by ",50". This works only
  // for whole amounts above 1501. Spaces are removed so that digit grouping does not matter.
  expect(textOf("[data-dp-comparison]").replaceAll(" ", "")).toContain(`Разница−${personalMinor / 100 - 1501},50₽`);
  expect(textOf("[data-dp-guidance] summary")).toMatch(/^Низкий план/);

  await saysStatus(SAVED);
  // The focused element must be the very same node as before the save, with the text as typed and
  // the caret still at 2; a freshly rendered copy would fail here.
  expect([document.activeElement, field.value, field.selectionStart]).toEqual([field, "1 500,5", 2]);
  // One letter makes the amount unreadable, and the total becomes a dash instead of keeping its
  // last value.
  await userEvent.keyboard("x");
  expect(textOf("output")).toBe("—");
});

test("a city that counts in tenge shows no rouble sign", async () => {
  await mountScreen("day-plan", "regional2", { city: "aksai" });
  await globals.openDayPlan({ city: "aksai", date: "tomorrow" });
  expect(textOf()).toContain("План, ₸");
  expect(textOf()).not.toContain("₽");
});

test("an observer can change nothing", async () => {
  await onLaptop();
  await openEditor("observer");
  expect(textOf()).toContain("История дня · только просмотр");
  // The date field is exempt, since choosing a day changes nothing in the plan. Fields may be
  // present if disabled, but the buttons on the next line must be absent altogether: `:enabled`
  // applies to the first list only.
  const controls = ":is(input:not([name=planDate]), textarea, select, [data-dp-use-hint]):enabled";
  const buttons = "[data-dp-delete], [data-dp-replace], [data-dp-focus-add], [data-dp-calculate], [data-dp-hiring]";
  expect([...find("").querySelectorAll(`${controls}, ${buttons}`)]).toEqual([]);
});

test("a point is found by a variant of its name and chosen with the keys", async () => {
  await onLaptop();
  const { first, savedRow } = await openEditor();
  await press("point-toggle");
  // The typed word is not the point's main name, yet the list offers the main name, and that is
  // what gets saved. Enter also moves the focus on to the target.
  await userEvent.fill(fieldOf(first.id, "locationName"), "сосновый");
  await expect.poll(() => offered("point-pick")).toEqual(["Парк «Сосны»"]);
  await userEvent.keyboard("{ArrowDown}{Enter}");
  expect([fieldOf(first.id, "locationName").value, focusedName()]).toEqual(["Парк «Сосны»", "minimumTarget"]);
  await saysStatus(SAVED);
  expect((await savedRow(first)).locationName).toBe("Парк «Сосны»");
});

test("on a phone, too, a point that is typed into its opened list takes the old one's place", async () => {
  await onPhone();
  const { first } = await openEditor();
  await press(`select-row="${first.id}"`);
  const field = fieldOf(first.id, "locationName");
  await userEvent.fill(field, "Причал");
  await press(`point-toggle="${first.id}"`);
  await userEvent.click(field);
  // `keyboard` types at the caret or over a selection, whereas `fill` replaces the whole text.
  // Ending with "У моста" alone therefore shows that opening the list made way for a new name.
  await userEvent.keyboard("У моста");
  expect(field.value).toBe("У моста");
});

test("who is at work already is not moved by the plan, which leads to their shift", async () => {
  await onLaptop();
  const { server, colleague, openPlan } = await mountEditor("manager", undefined, TEST_DATE);
  const id = (await colleague.rowOf("Анна Ветрова")).row.actual.workShiftId;
  // She began where she was planned and has moved on since, which is no fault of the plan's.
  const route_points = [{ location_name: "Сквер у фонтана", starts_at: "11:30" }];
  const body = { city: "severogorsk", date: TEST_DATE, id, route_points };
  expect((await server.api("admin").post("/api/work-day/shift", body)).status).toBe(200);
  const { row } = await colleague.rowOf("Анна Ветрова");
  const point = `[data-dp-row="${row.id}"] .dp-point`;
  await openPlan();
  // The planned point is still among the shift's points, so moving on during the day raises no
  // note. The draft "Причал" below matches none of them, and the note then names where the person
  // is.
  expect(textOf(point)).not.toContain("Уже на работе");
  await userEvent.fill(fieldOf(row.id, "locationName"), "Причал");
  await userEvent.tab();
  await shows(point, "Уже на работе: Сквер у фонтана");
  await press(`move-shift="${id}"`);
  await expect.poll(() => find<HTMLDialogElement>("").open).toBe(false);
});

test("lists that failed say so and are read again", async () => {
  await onLaptop();
  const { server, openPlan, first } = await mountEditor();
  // Both lists are refused before the plan opens, so its first reading of them fails. One press on
  // the retry link after `heal` must bring back both.
  for (const path of ["/api/points", "/api/employees"]) server.switches.refuse({ path }, 500);
  await openPlan();
  await press("focus-add");
  await userEvent.tab();
  await shows("[role=alert]", "Справочник сотрудников: Сервер временно недоступен");
  await shows(`[data-dp-row="${first.id}"]`, "Повторить загрузку точек");
  server.switches.heal();
  await press("directory");
  await shows("[data-dp-slot=people]", "Кирилл Беляев");
  expect(textOf("[data-dp-slot=people]")).not.toContain(first.name);
  await expect.poll(() => offered("directory")).toEqual([]);
});

test("of two people picked quickly for a replacement only the second is previewed", async () => {
  await onLaptop();
  const { server } = await openEditor();
  await press("replace");
  await shows("[data-dp-slot=replacementPeople]", "Кирилл Беляев");
  // Only the first command's reply is held, so the second preview can overtake it. Waiting for
  // `slow.hit` makes sure that the first request is really under way before the second person is
  // picked.
  const slow = server.switches.holdReply({ ...COMMANDS, times: 1 });
  await press("replacement-person");
  await slow.hit;
  await userEvent.fill(cityField("replacementAmount"), "3000");
  await press('replacement-person="110"');
  await shows(".dp-preview", "Кирилл Беляев");
  slow.off();
  await userEvent.click(cityField("replacementReason"));
  // The late reply must not replace Беляев, and the 3000 typed for the first person must be gone,
  // since picking somebody else clears the amount.
  expect([textOf(".dp-preview"), cityField("replacementAmount").value]).toEqual([
    expect.stringContaining("Беляев"),
    "",
  ]);
});

test("on a phone «Далее» walks the city's fields in their own order and stops at a wrong one", async () => {
  await onPhone();
  await openEditor();
  await userEvent.click(find("[data-dp-city-plan] summary"));
  await userEvent.click(cityField("teamPlan"));
  await expect.element(find("[data-dp-field-prev]")).toBeDisabled();
  await press("field-next");
  await userEvent.keyboard("2x");
  await press("field-next");
  // "2x" is not a whole number, so the focus stays on the count and the status says why. Backspace
  // leaves "2", and the walk goes on to the plan and the note, where there is no next field.
  expect([focusedName(), textOf("[data-dp-status]")]).toEqual(["pdCount", "Укажите целое число ПД от 0 до 999"]);

  await userEvent.keyboard("{Backspace}");
  await press("field-next");
  expect(focusedName()).toBe("pdPlan");
  await press("field-next");
  expect(focusedName()).toBe("summaryNote");
  await expect.element(find("[data-dp-field-next]")).toBeDisabled();
});

test("on a phone a person's last field saves and opens the next person with the keyboard down", async () => {
  await onPhone();
  const { first, second, savedRow } = await openEditor();
  await press(`select-row="${first.id}"`);
  await userEvent.click(fieldOf(first.id, "plannedStartLocal"));
  // "930" is taken as 9:30, which with an end of 14:30 makes 5 hours. The three Enters then lead
  // from the start time to the target, where 7000 is typed and later read back as 700 000 minor
  // units.
  await userEvent.keyboard("930");
  expect([fieldOf(first.id, "plannedEndLocal").value, textOf("[data-dp-duration]")]).toEqual(["14:30", "5 ч"]);
  await userEvent.keyboard("{Enter}{Enter}{Enter}7000");
  expect(textOf("[data-dp-field-next]")).toBe("Сотрудник");
  await press("field-next");

  expect(textOf(".dp-row-header")).toMatch(new RegExp(`Сотрудник 2 из \\d+ ${second.name}`));
  // The focus goes to the back button and not to an input of the next person, which is what keeps
  // the on-screen keyboard down.
  expect([document.activeElement, fieldOf(first.id, "minimumTarget").checkVisibility()]).toEqual([
    find("[data-dp-roster-back]"),
    false,
  ]);
  await saysStatus(SAVED);
  expect(await savedRow(first)).toMatchObject({ plannedEndLocal: "14:30", targets: { minimumMinor: 700_000 } });
  await press("roster-back");
  expect(document.activeElement).toBe(find(`[data-dp-select-row="${second.id}"]`));
});

test("the lists are read from every shape that a server or a saved copy gives", () => {
  // Points may be strings or objects with a title or a name. Blank ones are dropped, and spellings
  // that differ only in case or outer spaces become one.
  expect(normalizePoints({ points: ["причал", " ", { title: "Мост" }, { name: " Причал " }] })).toEqual([
    "Причал",
    "Мост",
  ]);
  // The dismissed person and the one without an id are dropped, a missing name gets a placeholder,
  // and numeric ids come out as strings.
  expect(
    activePeople({ items: [{ id: 1, status: "Fired" }, { id: 2 }, { fio: "Аня" }, { id: 3, fio: "Лев" }] }),
  ).toEqual([
    { id: "2", name: "Без имени" },
    { id: "3", name: "Лев" },
  ]);
});

// With 300 above and 150 below, the list opens upwards and stops at 240. With 30 on both sides it
// stays below at 44, more than the room there is. With 200 below it stays there at 190, although
// 600 is free above.
test.each([
  [300, 150, true, 240],
  [30, 30, false, 44],
  [600, 200, false, 190],
])("with %i px above and %i below, the point list finds its place", (above, below, opensAbove, maxHeight) => {
  expect(listPlacement(above, below)).toEqual({ opensAbove, maxHeight });
});
