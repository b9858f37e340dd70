/*
 * Drives the workday editors in a browser page against an in-process server. A test opens the
 * view, types into a shift's form and saves, then compares the page with the day read back through
 * the API. The server's switches lose replies, refuse reads or deliver checks in the middle of an
 * edit. Where a save asks a question, its promise must be kept, the dialog answered, and the
 * promise awaited after that; awaiting the save first would wait for a form that is itself
 * waiting.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { WorkDayReply, WorkShift } from "../../../contracts/workday-api";
import { type InProcessServer, startInProcess } from "../../../server/in-process";
import { find, openView, textOf } from "../region.fixture";

/**
 * dayOf asks for this date even after a test has moved the clock to a later day.
 */
const TODAY = "2026-07-16";
const [KIRILL, YEGOR] = ["Кирилл Беляев", "Егор Лапин"];
/**
 * Serves both as the filter that counts save requests and as the description of the request whose
 * reply gets lost.
 */
const SAVES = { path: "/api/work-day/shift", method: "POST" };
const openDay = (server?: InProcessServer) => openView("regional", "workday", ".region-editors", server);

/**
 * Goes past the page to the server, so assertions see what was stored and not what a form still
 * shows.
 */
async function dayOf(server: InProcessServer): Promise<WorkDayReply> {
  return (await server.api("owner").get<WorkDayReply>(`/api/work-day?city=severogorsk&date=${TODAY}`)).body;
}

/**
 * Takes the first shift with exactly this name. It throws when there is none, so a rename that did
 * not reach the server fails here with a clear message.
 */
async function shiftOf(server: InProcessServer, name: string): Promise<WorkShift> {
  const shift = (await dayOf(server)).shifts.find(({ employee_name }) => employee_name === name);
  if (!shift) throw new Error(`Nobody here is ${name}`);
  return shift;
}

function rowOf(name: string): HTMLElement {
  const rows = [...document.querySelectorAll<HTMLElement>("[data-reg-workday-city=severogorsk] .region-editor")];
  // A part of the shown name is enough, which is also how a new shift without a person is found,
  // by its title "Новый выход".
  const row = rows.find((each) => each.querySelector(".person-name")?.textContent?.includes(name));
  if (!row) throw new Error(`No editor of ${name}`);
  return row;
}

/**
 * Looks the row up once and keeps the element. The returned object therefore still reaches the
 * same form after the employee's name in it has changed. Each call clicks the head of the row.
 */
function openShift(name: string) {
  const row = rowOf(name);
  row.querySelector<HTMLElement>(".region-editor-head")?.click();
  return {
    field(field: string): HTMLInputElement {
      // Queried at each call, so an input that a repaint has replaced is not read from an old
      // reference.
      const found = row.querySelector<HTMLInputElement>(`[name=${field}]`);
      if (!found) throw new Error(`${name} has no ${field}`);
      return found;
    },
    said: () => row.querySelector("[data-save-state]")?.textContent,
    async save(): Promise<void> {
      row.querySelector<HTMLElement>("[type=submit]")?.click();
      // Null means that the form is there and has no busy mark. A form that is gone gives
      // undefined and does not pass for a finished save.
      await expect.poll(() => row.querySelector("form")?.ariaBusy).toBe(null);
    },
    row,
  };
}

async function giveReason(title: string): Promise<void> {
  const dialog = () => document.querySelector<HTMLDialogElement>("dialog[open]:has(.danger-action-form)");
  // Waiting for the title ensures that the reason goes into the expected dialog and not into one
  // opened for another action.
  await expect.poll(() => dialog()?.querySelector("h2")?.textContent).toBe(title);
  // The deletion test looks for this very text in the archive afterwards.
  await userEvent.fill(dialog()?.querySelector("textarea") as HTMLElement, "Двойной чек");
  dialog()?.querySelector<HTMLElement>("[type=submit]")?.click();
}

async function answer(question: RegExp, choice: "Ok" | "Cancel"): Promise<void> {
  const asked = () => document.querySelector("#confirmDialog[open] #confirmTitle")?.textContent;
  // The question is matched before the press, so a save that asks something else fails here
  // instead of being answered by chance.
  await expect.poll(asked).toMatch(question);
  document.querySelector<HTMLElement>(`#confirm${choice}Btn`)?.click();
}

test("saving one field leaves the pay, the level and everything else as it was", async () => {
  const { server, toasts } = await openDay();
  const before = await dayOf(server);
  // Shifts of two particular level codes are edited. The count below keeps the loop from passing
  // with nothing to do.
  const seniors = before.shifts.filter(({ level_code }) => ["SSH", "IF"].includes(level_code));
  expect(seniors).toHaveLength(2);
  for (const { employee_name } of seniors) {
    const shift = openShift(employee_name);
    await userEvent.fill(shift.field("camera"), "Canon R9");
    await shift.save();
    expect(toasts.at(-1)).toContain("Выход сохранён · ");
  }
  const after = await dayOf(server);
  // filter hands on the same objects, so includes can recognise the edited shifts by identity;
  // just their camera is expected to differ.
  const expected = before.shifts.map((shift) => (seniors.includes(shift) ? { ...shift, camera: "Canon R9" } : shift));
  // Revisions are levelled on both sides, so that a difference in them alone does not fail the
  // comparison.
  const withoutRevision = (shifts: WorkShift[]) => shifts.map((shift) => ({ ...shift, revision: 0 }));
  expect(withoutRevision(after.shifts)).toEqual(withoutRevision(expected));
  expect(after.finance).toEqual(before.finance);
});

test("a folded city says that somebody's text waits in it", async () => {
  await openDay();
  const city = find<HTMLElement>("[data-reg-workday-city=severogorsk]");
  const fold = find<HTMLDetailsElement>("[data-reg-workday-city=severogorsk] .region-day-fold");
  const brief = () => city.querySelector(".region-day-brief")?.textContent;
  expect(brief()).toContain("% плана");
  // The form has to be unfolded for typing. Folding it again puts the unsaved text out of sight,
  // and the city's brief must then speak for it.
  fold.open = true;
  await userEvent.fill(openShift("Тимур Садыков").field("camera"), "Canon R9");
  fold.open = false;
  await expect.poll(brief).toContain("Не сохранено");
});

test("takings with kopecks, as the form's own example has them, are saved in whole units", async () => {
  const { server, toasts } = await openDay();
  const shift = openShift("Тимур Садыков");
  await userEvent.fill(shift.field("revenue"), "81 234,56");
  await shift.save();
  // 81 234,56 becomes 81 235 on the server. The toast prints the saved sum, with non-breaking
  // spaces between its groups and before the currency sign.
  expect([toasts.at(-1), (await shiftOf(server, "Тимур Садыков")).revenue]).toEqual([
    `Выход сохранён · Тимур Садыков, 81\u00a0235,00\u00a0₽`,
    81_235,
  ]);
});

test("after a lost reply the whole units of one's own takings are nobody else's correction", async () => {
  const { server, toasts } = await openDay();
  const shift = openShift("Тимур Садыков");
  await userEvent.fill(shift.field("revenue"), "81 234,56");
  // The save itself takes effect and just its reply is lost, once; the second save below gets its
  // answer.
  server.switches.dropReply({ ...SAVES, times: 1 });
  await shift.save();
  // The form was given 81 234,56 while the server holds 81 235. That difference comes from
  // rounding one's own sum, so no colleague's value may appear beside the field.
  expect([(await shiftOf(server, "Тимур Садыков")).revenue, shift.row.querySelector(".field-theirs")]).toEqual([
    81_235,
    null,
  ]);
  await shift.save();
  expect(toasts.at(-1)).toContain("Выход сохранён · ");
});

test("a shift that goes to somebody else takes their card, level and contacts; a name of nobody leaves it whose it was", async () => {
  const { server, toasts } = await openDay();
  const { id, revenue } = await shiftOf(server, "Тимур Садыков");
  const shift = openShift("Тимур Садыков");
  // The options come from the city's employees, which are read once an editor opens. Until they
  // are there, a typed name cannot be matched to a card.
  await expect.poll(() => shift.row.querySelectorAll("datalist option").length).toBeGreaterThan(5);
  const leaveName = async (name: string) => {
    await userEvent.fill(shift.field("employee_name"), name);
    // Leaving the field is what gets the name judged; while it is being typed it need not name
    // anybody.
    await userEvent.tab();
  };
  // The same two words in reverse order match no employee, so the field is marked invalid and the
  // save stops before any request.
  await leaveName("Садыков Тимур");
  await expect.poll(() => shift.field("employee_name").ariaInvalid).toBe("true");
  await shift.save();
  expect(shift.said()).toBe("Такого сотрудника нет в списке города. Выбери его из списка или верни прежнее имя");
  expect(server.switches.requests(SAVES)).toHaveLength(0);
  // This button puts the stored name back, which also takes the invalid mark off.
  shift.row.querySelector<HTMLElement>("[data-reg-take=employee_name]")?.click();
  expect([shift.field("employee_name").value, shift.field("employee_name").ariaInvalid]).toEqual([
    "Тимур Садыков",
    null,
  ]);

  // Case does not matter for the match. The checks on the shift would go along with it, hence the
  // question before the save.
  await leaveName("кирилл беляев");
  const saving = shift.save();
  await answer(/^Чеки на .+ перейдут другому фотографу\?/, "Ok");
  await saving;
  expect(toasts.at(-1)).toContain("Выход сохранён · ");
  const kirill = server.world.cities.flatMap(({ employees }) => employees).find((each) => each.fullName === KIRILL);
  // The same id and revenue show that the shift itself changed hands, while card, level and
  // contacts now come from the new person.
  expect(await shiftOf(server, KIRILL)).toMatchObject({
    id,
    revenue,
    employee_id: kirill?.id,
    level_code: kirill?.level,
    phone: kirill?.phone,
    telegram: kirill?.telegram,
  });
});

test("who takes over somebody's card with their checks may get a shift of their own, with all that was typed", async () => {
  const { server } = await openDay();
  const before = await shiftOf(server, "Тимур Садыков");
  const shift = openShift("Тимур Садыков");
  await userEvent.fill(shift.field("revenue"), "81000");
  await userEvent.fill(shift.field("employee_name"), KIRILL);
  const saving = shift.save();
  // Cancel does not drop the edit here: what was typed goes into a separate shift for the person
  // named.
  await answer(/^Чеки на .+ перейдут другому фотографу\?/, "Cancel");
  await saving;
  // The new shift has the typed takings and none of the checks, which stay with the old one. Its
  // level is that of the person named.
  expect(await shiftOf(server, KIRILL)).toMatchObject({ revenue: 81_000, check_count: 0, level_code: "SH" });
  expect(await shiftOf(server, "Тимур Садыков")).toEqual(before);
  // Its texts having moved to the other shift, the old form shows the stored takings again.
  expect(shift.field("revenue").value).toBe(String(before.revenue));
});

// The last column is the revenue stored in the end: Ok puts the typed 41 000 on the shift of the
// new person, Cancel leaves it at 0.
test.each([
  ["Ok", "once the page shows it", 41_000],
  ["Cancel", "before the page has heard of it", 0],
] as const)("takings typed for whom the city's manager exchanges meanwhile: %s, %s", async (choice, heard, revenue) => {
  const { server, reload } = await openDay();
  const { id } = await shiftOf(server, "Вера Зимина");
  const shift = openShift("Вера Зимина");
  await userEvent.fill(shift.field("revenue"), "41000");
  const employee_id = server.world.cities[0]?.employees.find(({ fullName }) => fullName === YEGOR)?.id;
  const exchange = { city: "severogorsk", date: TODAY, id, employee_id, employee_name: YEGOR };
  // The manager gives the shift to another employee through the API, so the open page learns of it
  // just from a reload or from its own save.
  await server.api("manager").post("/api/work-day/shift", exchange);
  // The wording of the case decides: with "once" the page reads the exchange first, otherwise it
  // meets it while saving.
  if (heard.startsWith("once")) await reload();
  const saving = shift.save();
  await answer(/^На этом выходе теперь другой сотрудник/, choice);
  await saving;
  expect(await shiftOf(server, YEGOR)).toMatchObject({ id, revenue });
  // After Cancel the typed text is gone, and stored takings of 0 are shown as an empty field.
  expect(shift.field("revenue").value).toBe(revenue ? "41000" : "");
});

test("saving a shift as it stands says nothing of a check that came on top of its typed takings", async () => {
  const { server, reload } = await openDay();
  const { id } = await shiftOf(server, "Вера Зимина");
  const save = (fields: object) =>
    server.api("manager").post("/api/work-day/shift", { city: "severogorsk", date: TODAY, id, ...fields });
  await save({ revenue: 5000 });
  // The check comes after 5000 was typed as the total, which leaves it open whether that total
  // already includes these 600.
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 600 });
  await reload();
  const shift = openShift("Вера Зимина");
  // One save changes nothing and the next just the camera. Neither is a statement about the
  // takings, so the question must survive both.
  await shift.save();
  await userEvent.fill(shift.field("camera"), "Canon R9");
  await shift.save();
  const question = async () => (await shiftOf(server, "Вера Зимина")).checks_in_question;
  expect(await question()).toMatchObject({ typed: 5000, added: { count: 1, amount: 600 } });
  // Another sum is an answer.
  await userEvent.fill(shift.field("revenue"), "6000");
  await shift.save();
  expect(await question()).toBeNull();
});

// The two numbers are the possible answers: 3500 keeps the typed total, and 4200 adds the late
// check of 700 to it.
test.each([3500, 4200])(
  "a late check is asked about as on the card, and no total that is typed here swallows it: %i",
  async (answered) => {
    const { server, reload, toasts } = await openDay();
    const name = "Вера Зимина";
    const { id } = await shiftOf(server, name);
    // Made an hour before the server's present time but delivered now, which is what makes the
    // check a late one.
    const late = () =>
      server.switches.deliverCheck({ employee: name, amount: 700, madeAt: server.world.now() - 3_600_000 });
    await server.api("manager").post("/api/work-day/shift", { city: "severogorsk", date: TODAY, id, revenue: 3500 });
    late();
    await reload();
    const { row, field, save } = openShift(name);
    // Turns non-breaking spaces in the sums into plain ones, so that the pattern below can be
    // written with ordinary spaces.
    const note = () => row.querySelector(".workday-note")?.textContent?.replace(/\s/g, " ");
    expect(note()).toMatch(/^Введено 3 500,00 ₽, чек 700,00 ₽ за \d\d:\d\d пришёл позже\. Всего чеков на 700,00 ₽/);
    row.querySelector<HTMLElement>(`[data-workday-set-takings="${answered}"]`)?.click();
    // With the question answered the note's element is gone, and the optional chain gives
    // undefined.
    await expect.poll(note).toBe(undefined);
    expect(await shiftOf(server, name)).toMatchObject({ revenue: answered, checks_in_question: null });
    expect(toasts).toEqual([expect.stringContaining("Выход сохранён · ")]);

    await userEvent.fill(field("revenue"), "6000");
    late();
    const saving = save();
    // Cancel says that the check is not in the typed total, so the save adds it: 6000 + 700 =
    // 6700, whichever answer was given before.
    await answer(/^Пришёл чек на 700,00\s₽\. Он уже в твоих/, "Cancel");
    await saving;
    expect((await shiftOf(server, name)).revenue).toBe(6700);
  },
);

test("a new shift is paid by the level of whoever is named, unless another one was chosen", async () => {
  const { server } = await openDay();
  const yegor = server.world.cities.flatMap(({ employees }) => employees).find((each) => each.fullName === YEGOR);
  // The first round types a surname alone and leaves the level to follow the person. The second
  // picks a level before the name, and naming must not replace it.
  for (const [typed, chosen] of [["Лапин"], [YEGOR, "SH"]] as const) {
    find("[data-reg-add-shift=severogorsk]").click();
    await expect.poll(() => document.querySelectorAll(".region-editor datalist option").length).toBeGreaterThan(5);
    const shift = openShift("Новый выход");
    if (chosen) await userEvent.selectOptions(shift.field("level_code"), chosen);
    await userEvent.fill(shift.field("employee_name"), typed);
    await shift.save();
    // By the second round this employee already has a shift from the first, so the last one is
    // taken.
    const added = (await dayOf(server)).shifts.filter(({ employee_id }) => employee_id === yegor?.id).at(-1);
    expect(added?.level_code).toBe(chosen ?? yegor?.level);
  }
});

test("what is typed outlives another editor, a new shift, a failed read and a change of view", async () => {
  const { server, reload, toasts } = await openDay();
  const shift = openShift("Тимур Садыков");
  // A letter between the digits makes this no amount. Surviving as typed, it shows that the form
  // keeps the text itself and not a number read from it.
  await userEvent.fill(shift.field("revenue"), "5о0");
  openShift("Анна Ветрова");
  find("[data-reg-add-shift=severogorsk]").click();
  // One failed read is enough to leave the page on older data, and the first save below is refused
  // for that reason before the amount is looked at.
  server.switches.refuse({ path: "/api/reg-summary", times: 1 }, 500, { ok: false, error: "База занята" });
  await reload();
  expect(textOf("[data-reg-transport-state=stale]")).toMatch(/^Свежие данные не получены\. Показан последний/);
  expect(shift.field("revenue").value).toBe("5о0");
  await shift.save();
  expect([shift.said(), toasts.at(-1)]).toEqual(
    Array(2).fill("Для сохранения нужны свежие подтверждённые данные региона"),
  );

  // Going to another view and back brings fresh data, so the next save gets as far as reading the
  // amount and fails there instead.
  find("[data-reg-view=team]").click();
  await expect.poll(() => textOf(".region-team")).not.toBe("");
  find("[data-reg-view=workday]").click();
  await expect.poll(() => document.querySelectorAll(".region-day [data-reg-ship-toggle]").length).toBeGreaterThan(0);
  expect(textOf(".region-editors")).toContain("Новый выход");
  expect(shift.field("revenue").value).toBe("5о0");
  await shift.save();
  expect(shift.said()).toBe("Сбор: укажи неотрицательную сумму, например 1 234,56");
  // Covers both attempts: neither the stale data nor the bad amount led to a request.
  expect(server.switches.requests(SAVES)).toHaveLength(0);
});

test("a colleague's takings are neither hidden nor overwritten unasked", async () => {
  const { server } = await openDay();
  const shift = openShift("Тимур Садыков");
  await userEvent.fill(shift.field("revenue"), "8000");
  const { id, revision, client_key } = await shiftOf(server, "Тимур Садыков");
  const { day } = await dayOf(server);
  const theirs = { business_day_id: day.id, id, client_key, expected_revision: revision, revenue: 8400 };
  // The colleague's save moves the shift past the revision that the open page knows, so the page's
  // own save conflicts.
  await server.api("owner").post(SAVES.path, theirs);

  await shift.save();
  expect(shift.said()).toBe("Выход изменён другим пользователем. Сверь данные перед сохранением.");
  // The refusal leaves the typed 8000 in place and shows the colleague's 8400 next to it; the
  // server still has 8400.
  expect(shift.field("revenue").value).toBe("8000");
  expect(shift.row.querySelector(".field-theirs")?.textContent).toMatch(/^Коллега: 8400/);
  expect((await shiftOf(server, "Тимур Садыков")).revenue).toBe(8400);

  // Having shown the other value, the page lets a second press through. It lowers 8400 to 8000,
  // and a decrease needs a reason.
  const saving = shift.save();
  await giveReason("Уменьшить сбор выхода?");
  await saving;
  expect((await shiftOf(server, "Тимур Садыков")).revenue).toBe(8000);
  expect(shift.row.querySelector(".field-theirs")).toBe(null);
});

// The last column is what the takings gain over the stored sum. The user types 1000 more and a
// check adds 500: Ok keeps the typed total, Cancel puts the check on top, 1000 + 500 = 1500.
test.each([
  ["once the page shows it", true, "Ok", 1000],
  ["before the page has heard of it", false, "Cancel", 1500],
])("a check that comes while takings are typed is no colleague's change: the save asks, %s", async (...row) => {
  const [, isHeard, answer, more] = row;
  const { server, toasts, reload } = await openDay();
  const { revenue } = await shiftOf(server, "Тимур Садыков");
  const shift = openShift("Тимур Садыков");
  await userEvent.fill(shift.field("revenue"), String(revenue + 1000));
  server.switches.deliverCheck({ employee: "Тимур Садыков", amount: 500 });
  if (isHeard) {
    await reload();
    // When the page already shows the check, the field's note says "Сейчас" and not "Коллега", as
    // no person made the change.
    expect(shift.row.querySelector(".field-theirs")?.textContent).toMatch(`Сейчас: ${revenue + 500}`);
  }
  const saving = shift.save();
  // Reads the whole dialog and not just its title, because the employee's name after the question
  // is checked as well.
  const question = () => document.querySelector("#confirmDialog[open]")?.textContent;
  await expect.poll(question).toMatch(/Пришёл чек на 500,00\s₽\. Он уже в твоих .+\?\s*Тимур Садыков/);
  document.querySelector<HTMLElement>(`#confirm${answer}Btn`)?.click();
  await saving;
  expect(toasts).toEqual([expect.stringContaining("Выход сохранён · ")]);
  expect((await shiftOf(server, "Тимур Садыков")).revenue).toBe(revenue + more);
  // Also while the field still has the focus.
  expect(shift.field("revenue").value).toBe(String(revenue + more));
  expect(shift.row.querySelector(".field-theirs")).toBe(null);
});

test("a check that arrives under an edit neither stops it nor is lost", async () => {
  const { server, toasts } = await openDay();
  const shift = openShift("Вера Зимина");
  await userEvent.fill(shift.field("camera"), "Canon R9");
  // Only the camera was typed, so the check's takings must come through the save without a
  // question or a conflict.
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await shift.save();
  expect(toasts.at(-1)).toContain("Выход сохранён · ");
  expect(await shiftOf(server, "Вера Зимина")).toMatchObject({ camera: "Canon R9", revenue: 500 });
});

test.each(["Новый выход", "Вера Зимина"])(
  "%s: whoever gives a shift to somebody with a new one hears of that first",
  async (name) => {
    const { server } = await openDay();
    const takingsOf = async () =>
      (await dayOf(server)).shifts
        .filter(({ employee_name }) => employee_name === KIRILL)
        .map(({ revenue }) => revenue);
    if (name === "Новый выход") find("[data-reg-add-shift=severogorsk]").click();
    const shift = openShift(name);
    await userEvent.fill(shift.field("employee_name"), KIRILL);
    await userEvent.fill(shift.field("revenue"), "7000");
    // The check gives this employee a shift that the page has not seen, so the save would make a
    // second one for the same day.
    server.switches.deliverCheck({ employee: KIRILL, amount: 3000 });
    await shift.save();
    expect([await takingsOf(), shift.said()]).toEqual([[3000], expect.stringContaining("уже есть выход в этот день")]);
    // On a saved shift another press is no consent, since the shift would lose its person by it;
    // the name has to be typed again. For a new shift the next press is enough.
    if (name === "Вера Зимина") {
      await shift.save();
      expect(await takingsOf()).toEqual([3000]);
      await userEvent.fill(shift.field("employee_name"), KIRILL);
    }
    await shift.save();
    // Both shifts exist in the end. The default sort compares as text, which suits two numbers of
    // equal length.
    expect((await takingsOf()).sort()).toEqual([3000, 7000]);
  },
);

test("a new shift whose reply was lost is saved once, and its form stays under the fingers", async () => {
  const { server, toasts } = await openDay();
  const count = (await dayOf(server)).shifts.length;
  find("[data-reg-add-shift=severogorsk]").click();
  // Adding a shift puts the focus into its name field, so the keys below go there without a click.
  const name = document.activeElement;
  await userEvent.keyboard("Пётр Новый");
  const lost = server.switches.dropReply({ ...SAVES, times: 1 });
  await userEvent.keyboard("{Enter}");
  // Waits until the request whose reply is dropped has been made; the second Enter must come after
  // that and after the form is free again.
  await lost.hit;
  await expect.poll(() => name?.closest("form")?.ariaBusy).toBe(null);
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => toasts.at(-1)).toContain("Выход сохранён · ");
  // Two saves were sent for one form, yet the day has grown by one shift, and the page shows one
  // more editor and not two.
  expect((await dayOf(server)).shifts).toHaveLength(count + 1);
  // The very same element still has the focus, so no repaint on the way has replaced the input.
  expect(document.activeElement).toBe(name);
  expect(document.querySelectorAll("[data-reg-workday-city=severogorsk] .region-editor")).toHaveLength(count + 1);
});

test("a saved shift is deleted with a reason, and one that was never saved without a request", async () => {
  const { server, toasts } = await openDay();
  find("[data-reg-add-shift=severogorsk]").click();
  rowOf("Новый выход").querySelector<HTMLElement>("[data-reg-shift-delete]")?.click();
  await expect.poll(() => textOf(".region-editors")).not.toContain("Новый выход");
  // The pattern takes in POST requests to any work-day path, so a deletion request would be
  // counted as well as a save.
  expect(server.switches.requests({ method: "POST", path: /work-day/ })).toHaveLength(0);

  openShift("Вера Зимина").row.querySelector<HTMLElement>("[data-reg-shift-delete]")?.click();
  await giveReason("Удалить выход «Вера Зимина»?");
  await expect.poll(() => toasts.at(-1)).toContain("Выход удалён · ");
  expect(textOf("[data-reg-workday-city=severogorsk] .region-archive")).toMatch(/Вера Зимина.*Двойной чек/);
});

test("a new day comes under nobody's hands and over no unsaved text, but to whoever presses for it or has left", async () => {
  const { server, toasts, reload, open } = await openDay();
  // The last ten characters of the heading are the date, as in 16.07.2026.
  const title = () => textOf(".region-day-title h2").slice(-10);
  const setTime = (moment: string) => vi.setSystemTime(Date.parse(`${moment}:00+03:00`));
  setTime("2026-07-17T07:50");
  // Stands for somebody's hands on the page shortly before the day changes.
  document.dispatchEvent(new Event("pointerdown"));
  await reload();
  const shift = openShift("Тимур Садыков");
  await userEvent.fill(shift.field("revenue"), "81234");
  // The next day has begun by now, but the recent work and the typed takings hold the page on the
  // 16th, and the save still goes to that day.
  setTime("2026-07-17T08:05");
  await reload();
  await shift.save();
  expect([title(), toasts.at(-1)]).toEqual(["16.07.2026", expect.stringContaining("Выход сохранён · Тимур Садыков")]);
  expect((await shiftOf(server, "Тимур Садыков")).revenue).toBe(81_234);

  await userEvent.fill(shift.field("camera"), "Canon R9");
  setTime("2026-07-17T12:00");
  // Hours later the view is opened anew. The unsaved camera text alone is enough to keep the old
  // day.
  await open("regional");
  expect([title(), shift.field("camera").value]).toEqual(["16.07.2026", "Canon R9"]);

  // Pressing the offer moves on in spite of the unsaved text, and the offer then disappears.
  find("[data-reg-new-day]").click();
  await expect.poll(title).toBe("17.07.2026");
  expect(textOf("[data-reg-new-day]")).toBe("");
  // The next morning nobody has touched the page for long and nothing typed is in the way, so a
  // plain reload changes the day.
  setTime("2026-07-18T09:00");
  await reload();
  expect(title()).toBe("18.07.2026");
});

test("another day can be chosen while one is read, and after its read has failed", async () => {
  const { server } = await openDay();
  const step = () => find(".region-day-title [data-reg-date-shift='-1']").click();
  const chosen = () => find<HTMLInputElement>(".region-day-title [data-reg-date]").value;
  find(".region-day-title .view-more").setAttribute("open", "");
  // One refusal for each of the two steps that follow; the third step is answered normally.
  server.switches.refuse({ path: "/api/reg-summary", times: 2 }, 500, { ok: false, error: "База занята" });
  step();
  // Pressed without waiting for the first read, so the date goes from the 16th to the 14th while
  // no day's editors are shown.
  step();
  expect([chosen(), textOf(".region-editors")]).toEqual(["2026-07-14", ""]);
  await expect.poll(() => textOf("#regionalNotice")).toContain("База занята");
  step();
  await expect.poll(() => textOf(".region-editors")).not.toBe("");
  // The third step counts on from the failed day, and the opened menu stays open through all the
  // repaints.
  expect([chosen(), find(".region-day-title .view-more").hasAttribute("open")]).toEqual(["2026-07-13", true]);
});

test("of all cities' people the first are drawn; a new shift, scrolling and a search of the page bring the others", async () => {
  const { reload } = await openDay(startInProcess({ size: "large" }));
  const drawn = () => document.querySelectorAll("[data-region-view=workday] .region-editor").length;
  // The first city's head gives its number of people; three cities of that size make up the total.
  const count = 3 * Number(textOf(".region-team-head .note"));
  const height = document.documentElement.scrollHeight;
  // The first 40 are drawn, and the names of the rest stand in one hidden text that the browser's
  // page search can find.
  expect([drawn(), textOf("[hidden=until-found]").split(" · ").length]).toEqual([40, count - 40]);

  const { field } = openShift("Тимур Садыков");
  await userEvent.fill(field("camera"), "Canon R9");
  // The new shift's city must be drawn for it at once, as the focus goes straight into its form.
  find("[data-reg-add-shift=primorsk]").click();
  expect(document.activeElement?.closest("[data-reg-workday-city=primorsk]")).not.toBe(null);
  rowOf("Тимур Садыков").querySelector<HTMLElement>(".region-editor-head")?.click();
  find("[data-reg-workday-city=primorsk] [data-reg-shift-delete]").click();
  // Coming near the place kept for the last city is what gets its people drawn.
  find("[data-reg-workday-city=zarechye] .region-waiting").scrollIntoView({ block: "end" });
  await expect.poll(drawn).toBe(count);
  // Each city has kept its place.
  expect(Math.abs(document.documentElement.scrollHeight - height)).toBeLessThan(60);
  // The typed text outlasts folding the editor and drawing all the others.
  expect(openShift("Тимур Садыков").field("camera").value).toBe("Canon R9");

  scrollTo(0, 0);
  // Another date starts the list afresh with the first 40.
  find("[data-reg-date-shift='-1']").click();
  await expect.poll(drawn).toBe(40);
  // The last city does not wait for those before it.
  find("[data-reg-workday-city=zarechye] .region-waiting").scrollIntoView({ block: "end" });
  await expect.poll(() => document.querySelector("[data-reg-workday-city=zarechye] .region-waiting")).toBe(null);
  // The last city is complete while people of a city before it are still waiting, so the total is
  // not reached yet.
  expect(drawn()).toBeLessThan(count);
  // The shortcut of the page search draws everybody at once; the next line checks it without
  // waiting, and a reload keeps them drawn.
  dispatchEvent(new KeyboardEvent("keydown", { code: "KeyF", ctrlKey: true }));
  expect([drawn(), textOf("[hidden=until-found]")]).toEqual([count, ""]);
  await reload();
  expect(drawn()).toBe(count);
});

test("on a phone a city that unfolds shows all its people", async () => {
  // Registered before the size changes, so the wide window comes back for later tests even if this
  // one fails.
  onTestFinished(() => page.viewport(1440, 900));
  await page.viewport(360, 780);
  await openDay(startInProcess({ size: "large" }));
  const [city, count] = [find("[data-reg-workday-city=zarechye]"), Number(textOf(".region-team-head .note"))];
  expect(city.querySelector(".region-editor")).toBe(null);
  // On its name, which lies under the button of the whole head.
  await userEvent.click(city.querySelector(".region-day-head") ?? city, { position: { x: 60, y: 20 } });
  // Brings the end of the unfolded city into view, where the place of those not yet drawn would
  // be.
  city.scrollIntoView({ block: "end" });
  await expect.poll(() => city.querySelectorAll(".region-editor").length).toBe(count);
});
