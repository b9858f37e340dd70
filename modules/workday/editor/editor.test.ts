import { describe, expect, test, vi } from "vitest";
import { hasConflict } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { cityByCode } from "../../../server/ground/rights";
import { TEST_DATE } from "../../../server/in-process";
import { stopsOf } from "../route-stops";
import { clampTime24, formatTime24Live } from "../row-codec/time-text";
import { type Page, startEvening } from "../workday.fixture";

const ANNA = "Анна Ветрова";
const CITY = "severogorsk";
const FIRST_DAY = "Софья Лунина";

/** Sends one event from a control of the given markup inside the row's card, and gives the control back. */
async function fire(page: Page, name: string, type: string, markup: string): Promise<Element | null> {
  const card = Object.assign(document.createElement("div"), { innerHTML: markup });
  card.dataset.rowId = page.row(name).id;
  await new Promise((resolve) => {
    const handle = type === "click" ? page.screen.handleRouteAction : page.screen.handleTableInput;
    card.addEventListener(type, (event) => resolve(handle(event)));
    card.firstElementChild?.dispatchEvent(new Event(type, { bubbles: true }));
  });
  return card.firstElementChild;
}

test.each([
  ["9", "9", "09:00"],
  ["930", "930", "09:30"],
  ["7:5", "7:5", "07:05"],
  [":30", ":30", "00:30"],
  ["12:", "12:", "12:00"],
  ["2400", "2400", "00:00"],
  ["24:00", "24:00", "00:00"],
  ["2500", "2500", "23:00"],
  ["960", "960", "09:59"],
  ["123456", "12345", "12:34"],
  ["1:2:3", "1:23", "01:02"],
  ["a9:1b5", "9:15", "09:15"],
  ["abc", "", ""],
])("the time %j shows as %j while typed and becomes %j", (typed, live, committed) => {
  expect([formatTime24Live(typed), clampTime24(typed)]).toEqual([live, committed]);
});

test("an impossible time is refused when the field is left, and the one before the typing comes back", async () => {
  const page = await startEvening().open();
  const row = page.row(ANNA);
  const card = document.createElement("div");
  card.dataset.rowId = row.id;
  card.innerHTML = `<input data-field="endedAt" data-time24>`;
  const control = card.querySelector("input") ?? document.createElement("input");
  const handle = (type: string, text: string) =>
    new Promise((resolve) => {
      control.value = text;
      card.addEventListener(type, (event) => resolve(page.screen.handleTableInput(event)), { once: true });
      control.dispatchEvent(new Event(type, { bubbles: true }));
    });
  await handle("change", "2125");
  const held = [];
  for (const text of ["2", "25", "257", "2575"]) {
    await handle("input", text);
    held.push(row.endedAt);
  }
  expect(held).toEqual(["2", "21:25", "257", "21:25"]);
  await handle("change", "2575");
  expect([control.value, row.endedAt]).toEqual(["21:25", "21:25"]);
  expect(page.seen.toasts).toEqual(["Времени «2575» не бывает. В поле осталось прежнее."]);
});

describe("the photographer", () => {
  test("typing drops the old binding at once and sends nothing; leaving the field binds and saves", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    const row = page.row("Вера Зимина");
    await page.type(row.id, "employee", "Кирилл Беляев", ["input"]);
    await clock.pass(5000);
    expect([row.employee_id, row.phone, page.line.writes()]).toEqual(["", "", []]);

    await page.type(row.id, "employee", "Кирилл Беляев", ["focusout"]);
    await page.flush();
    const kirill = globals.findEmployeeByIdentity("Кирилл Беляев");
    expect(await shiftsOf("Кирилл Беляев")).toMatchObject([
      { id: row.savedId, employee_id: kirill?.id, phone: kirill?.phone, level_code: kirill?.level_code },
    ]);
  });

  test.each([
    ["the former's level goes with them", "СШ", "ПРО"],
    ["a level that was chosen for the shift stays", "ИФ", "ИФ"],
  ])("%s when the shift is another's", async (_, level, expected) => {
    const page = await startEvening().open();
    const row = page.row("Тимур Садыков");
    expect(row.status).toBe("СШ");
    await page.type(row.id, "status", level);
    await page.type(row.id, "employee", ANNA, ["input", "change"]);
    expect([row.employee, row.status]).toEqual([ANNA, expected]);
  });

  test.each([
    ["the usual one of «Регион» gives way", undefined, "Ш"],
    ["one that was chosen stays", "Н", "Н"],
    ["a session stays one", "ИФ", "ИФ"],
  ])("half a name gets its person, and their level: %s", async (_, chosen, expected) => {
    const { open, server } = startEvening();
    const half = { client_key: "half", employee_name: "Беляева", level_code: "N" };
    await server.api("regional").post("/api/work-day/shift", { city: CITY, date: TEST_DATE, ...half });
    const page = await open();
    if (chosen) await page.type("half", "status", "Ш");
    if (chosen) await page.type("half", "status", chosen);
    await page.type("half", "employee", "Кирилл Беляев");
    expect(page.row("half").status).toBe(expected);
  });

  test("a name that nobody has is saved as typed on a new card, with one warning for change and focusout together", async () => {
    const { open, shiftsOf } = startEvening();
    const page = await open();
    page.screen.addRow();
    const { id } = page.state.rows.at(-1) ?? expect.unreachable();
    await page.type(id, "employee", " Некто ", ["input"]);
    await Promise.all(["change", "focusout"].map((type) => page.type(id, "employee", " Некто ", [type])));
    await page.flush();
    expect(await shiftsOf("Некто")).toHaveLength(1);
    expect(page.seen.toasts).toEqual(["Сотрудник не найден однозначно. Выбери ФИО, @Telegram или телефон из списка."]);
  });

  test.each([
    ["кирилл", undefined, "Кирилл Беляев"],
    ["Беляев", undefined, "Кирилл Беляев"],
    ["Кирилл", "Кирилл Иной", "Кирилл"],
    ["Кир", undefined, "Кир"],
    ["Тимур", "Ада Новикова", "Тимур"],
    ["Садыков", "Ада Новикова", "Тимур Садыков"],
  ])("%j on a new card, beside %j, is %s's shift", async (typed, other, expected) => {
    const { open, shiftsOf, server } = startEvening();
    if (other) await server.api("owner").post("/api/employees", { city: CITY, full_name: other, status: "active" });
    const page = await open();
    page.screen.addRow();
    const { id } = page.state.rows.at(-1) ?? expect.unreachable();
    await page.type(id, "employee", typed);
    await page.flush();
    const isKnown = globals.findEmployeeByIdentity(expected)?.id ?? "";
    expect((await shiftsOf(expected)).at(-1)).toMatchObject({ employee_id: isKnown });
  });

  test.each([
    ["Анюта", ["input", "change"]],
    ["", ["input", "change"]],
    ["Анюта", ["change"]],
  ])("%j over somebody's shift (%j) leaves it theirs, while the other fields are saved", async (typed, events) => {
    const { open, shiftsOf } = startEvening();
    const page = await open();
    const row = page.row(ANNA);
    const { employee_id, phone, telegram } = row;
    await page.type(row.id, "employee", typed, events);
    await page.type(row.id, "camera", "R6");
    expect(await page.flush()).toBe(true);
    expect(await shiftsOf(ANNA)).toMatchObject([{ id: row.savedId, employee_id, phone, telegram, camera: "R6" }]);
    expect(row._unknownName).toBe(typed);
    await page.type(row.id, "employee", "Кирилл Беляев");
    await page.flush();
    expect([await shiftsOf("Кирилл Беляев"), row._unknownName]).toMatchObject([[{ id: row.savedId }], undefined]);
  });

  test.each([
    ["Ан", ANNA],
    ["Кирилл Беляев", "Кирилл Беляев"],
  ])("after a reload in the middle of %j the shift is %s's", async (typed, expected) => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    const { id, savedId } = page.row(ANNA);
    await page.type(id, "employee", typed, ["input"]);
    page.screen.persistDraft();
    page.close();
    const reloaded = await open({ device: page.device });
    await reloaded.type(id, "camera", "R6");
    await clock.pass(10_000);
    expect(await shiftsOf(expected)).toMatchObject([{ id: savedId, camera: "R6", employee_id: expect.any(String) }]);
  });

  test("a name typed while the roster loads wins over the one that waited for it", async () => {
    const page = await startEvening().open();
    const row = page.row("Вера Зимина");
    const waiting: (() => void)[] = [];
    vi.stubGlobal("ensureDirectory", () => new Promise<void>((resolve) => waiting.push(resolve)));
    await page.type(row.id, "employee", "Кирилл Беляев", ["input"]);
    const committing = page.type(row.id, "employee", "Кирилл Беляев", ["change"]);
    await page.type(row.id, "employee", "Егор", ["input"]);
    for (const arrive of waiting) arrive();
    await committing;
    expect([row.employee, row.employee_id, row._identityEditPending]).toEqual(["Егор", "", "Егор"]);
  });

  test("the roster's level fills a first-day row", async () => {
    const page = await startEvening().open();
    const row = page.row(FIRST_DAY);
    await page.type(row.id, "employee", "Тимур Садыков");
    expect(row.status).toBe("СШ");
  });

  test("whose card has no level has one first day, and is a newcomer from then on", async () => {
    const evening = startEvening();
    const { employees } = cityByCode(evening.server.world, "severogorsk");
    for (const employee of employees)
      if (["Тимур Садыков", "Яна Черных"].includes(employee.fullName)) employee.level = "";
    const page = await evening.open();
    const row = page.row(FIRST_DAY);
    const levels = [];
    for (const name of ["Тимур Садыков", "Яна Черных"]) {
      await page.type(row.id, "employee", name);
      levels.push(row.status);
    }
    expect(levels).toEqual(["Н", "П"]);
  });
});

test("a trainee's half-typed name outlives a merge and is saved on leaving the field", async () => {
  const { open, shiftsOf } = startEvening();
  const page = await open();
  await page.type(FIRST_DAY, "trainee", "Егор Лапин", ["input"]);
  await page.merge();
  expect(page.row(FIRST_DAY).trainee).toBe("Егор Лапин");
  await page.type(FIRST_DAY, "trainee", "Егор Лапин", ["focusout"]);
  await page.flush();
  const trainer = globals.findEmployeeByIdentity("Егор Лапин");
  expect(await shiftsOf(FIRST_DAY)).toMatchObject([{ trainee_name: "Егор Лапин", trainee_employee_id: trainer?.id }]);
});

test("a trainee whom a colleague names while another name is being typed is not replaced unasked", async () => {
  const { open, server, shiftsOf } = startEvening();
  const page = await open();
  await page.type(FIRST_DAY, "trainee", "Егор Л", ["input"]);
  const [shift] = await shiftsOf(FIRST_DAY);
  const trainee = {
    trainee_name: "Вера Зимина",
    trainee_employee_id: globals.findEmployeeByIdentity("Вера Зимина")?.id,
  };
  const body = { city: CITY, date: TEST_DATE, id: shift?.id, ...trainee };
  expect((await server.api("admin").post("/api/work-day/shift", body)).status).toBe(200);
  await page.merge();
  await page.type(FIRST_DAY, "trainee", "Егор Лапин", ["focusout"]);
  await page.flush();
  expect(await shiftsOf(FIRST_DAY)).toMatchObject([trainee]);
  expect(hasConflict(page.row(FIRST_DAY))).toBe(true);
});

test("a referral is sent only with its referrer, never for oneself, and ends with the first-day level", async () => {
  const { open, clock, shiftsOf } = startEvening();
  const page = await open();
  const box = (checked: string) =>
    fire(page, FIRST_DAY, "change", `<input type="checkbox" data-field="referral_enabled" ${checked}>`);
  const stored = async () => (await page.flush()) && (await shiftsOf(FIRST_DAY))[0];
  await box("");
  await page.flush();
  const writesBefore = page.line.writes().length;

  await box("checked");
  await page.type(FIRST_DAY, "referrer_employee_id", page.row(FIRST_DAY).employee_id);
  await clock.pass(5000);
  expect(page.line.writes()).toHaveLength(writesBefore);
  expect(page.seen.toasts).toEqual([
    "Теперь выбери, кто привёл сотрудника.",
    "Сотрудник не может быть своим реферером.",
  ]);

  await page.type(FIRST_DAY, "referrer_employee_id", page.row(ANNA).employee_id);
  expect(await stored()).toMatchObject({ referral_enabled: true, referrer_name: ANNA });
  await page.type(FIRST_DAY, "status", "Н");
  await page.type(FIRST_DAY, "status", "П");
  expect(await stored()).toMatchObject({ referral_enabled: false, level_code: "P" });
});

test("a route goes out only when each of its at most two points is filled in", async () => {
  const { open, clock, shiftsOf } = startEvening();
  const page = await open();
  const stop = (place: number) => stopsOf(page.row(ANNA))[place]?.id;
  const fill = (field: string, value: string) =>
    fire(page, ANNA, "change", `<input data-route-field="${field}" data-route-stop="${stop(0)}" value="${value}">`);
  for (let press = 0; press < 3; press++) await fire(page, ANNA, "click", "<button data-route-add></button>");
  await fill("location", "Причал");
  await fill("time", "1730");
  await clock.pass(5000);
  expect([page.line.writes(), page.seen.toasts]).toEqual([[], ["В одном выходе можно указать максимум три точки."]]);

  await fire(page, ANNA, "click", `<button data-route-remove="${stop(1)}"></button>`);
  await page.flush();
  expect(await shiftsOf(ANNA)).toMatchObject([{ route_points: [{ location_name: "Причал", starts_at: "17:30" }] }]);
});

const PIER = { location_name: "Причал", starts_at: "17:30" };
const PARK = { location_name: "Парк", starts_at: "19:00" };

async function onRoute() {
  const evening = startEvening();
  const setRoute = async (route_points: object[]) => {
    const [shift] = await evening.shiftsOf(ANNA);
    const body = { city: CITY, date: TEST_DATE, id: shift?.id, route_points };
    expect((await evening.server.api("admin").post("/api/work-day/shift", body)).status).toBe(200);
  };
  await setRoute([PIER, PARK]);
  const page = await evening.open();
  return { ...evening, page, setRoute, stops: stopsOf(page.row(ANNA)).map(({ id }) => id) };
}

test("a time that is typed for a point goes to no other one when a colleague removes a point", async () => {
  const { page, setRoute, stops, shiftsOf } = await onRoute();
  const type = (stop: string | undefined, time: string) =>
    fire(page, ANNA, "change", `<input data-route-field="time" data-route-stop="${stop}" value="${time}">`);
  await setRoute([PARK]);
  await page.merge();
  await type(stops[0], "1800");
  expect([page.row(ANNA).routePoints, page.seen.toasts]).toEqual([
    [PARK],
    ["Этой точки в маршруте уже нет: коллега убрал её"],
  ]);
  await type(stops[1], "2000");
  await page.flush();
  expect(await shiftsOf(ANNA)).toMatchObject([{ route_points: [{ ...PARK, starts_at: "20:00" }] }]);
});

test("a point that a colleague removes while a time is being typed does not come back unasked", async () => {
  const { page, setRoute, stops, shiftsOf } = await onRoute();
  const type = (event: string, time: string) =>
    fire(page, ANNA, event, `<input data-route-field="time" data-route-stop="${stops[1]}" value="${time}">`);
  await type("input", "2");
  await setRoute([PARK]);
  await page.merge();
  await type("change", "2000");
  await page.flush();
  expect(await shiftsOf(ANNA)).toMatchObject([{ route_points: [PARK] }]);
  expect(hasConflict(page.row(ANNA))).toBe(true);
});

test("leaving a field that only regroups the same amount is no edit", async () => {
  const page = await startEvening().open();
  await page.type(ANNA, "revenue", "11 400", ["change"]);
  expect([page.row(ANNA).revenue, page.screen.hasPendingWorkdayWrites()]).toEqual(["11400", false]);
});

test("on a closed day the field is put back and the row stays", async () => {
  const page = await startEvening().open({ date: "2026-07-15" });
  const [row] = page.state.rows;
  const before = structuredClone(row);
  const control = await fire(page, row?.id ?? "", "input", '<input data-field="revenue" value="1">');
  expect([control instanceof HTMLInputElement && control.value, row]).toEqual([before?.revenue, before]);
});
