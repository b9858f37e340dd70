// Two people at two real screens, on a line that spoils every second write.
import type { Page } from "@playwright/test";
import { liveShifts } from "../server/workday/records";
import { type App, expect, test } from "./support/app";
import { cardOf, fieldOf, openWorkday, storedDay, storedShift } from "./support/business-day";

const EDITS_EACH = 100;
const FIELDS = ["revenue", "camera", "bonus"] as const;
const WITH_CHECKS = "Анна Ветрова";

/** What stands in each field, under "name: field". */
type Sheet = Record<string, string>;

/**
 * Lays 100 mishaps for one login. Index 0, 1, 2 give nth 1, 3, 5 and so on up to 199, so the
 * even-numbered saves between them have no mishap of their own. The seven kinds take turns: index
 * 7 is dropReply again, at nth 15.
 */
function spoilEverySecondWrite({ switches }: App, login: string) {
  const { cut, refuse, garble, hold, dropReply, garbleReply, holdReply } = switches;
  const mishaps = [dropReply, hold, refuse, garbleReply, cut, holdReply, garble];
  const save = { method: "POST", path: "/api/work-day/shift", login };
  return Array.from({ length: EDITS_EACH }, (_, index) =>
    mishaps[index % mishaps.length]?.({ ...save, nth: 2 * index + 1 }),
  );
}

/** Moves the page's clock on after every edit, so that an evening takes seconds. */
async function work(app: App, page: Page, names: readonly string[], newcomer: string): Promise<Sheet> {
  const typed: Sheet = {};
  for (const name of names) await cardOf(page, name).locator("[data-beta-toggle]").click();
  await page.locator("#addRowButton").click();
  await page.locator('[data-field="employee"]:focus').fill(newcomer);
  const rows = [...names, newcomer];

  for (let edit = 0; edit < EDITS_EACH; edit++) {
    // Four rows and three fields share no divisor, so twelve edits meet all their pairs: edit 5
    // puts 20500 into the second row's bonus. The row with checks is the exception and takes
    // camera alone, because arriving checks move its takings.
    const name = rows[edit % rows.length] ?? "";
    const field = name === WITH_CHECKS ? "camera" : (FIELDS[edit % FIELDS.length] ?? "camera");
    // Takings only grow: lowering them would ask for a reason.
    const value = field === "camera" ? `R${edit}` : String(20_000 + 100 * edit);
    await fieldOf(page, name, field).fill(value);
    typed[`${name}: ${field}`] = value;
    if (edit % 10 === 0) app.switches.deliverCheck({ employee: WITH_CHECKS, amount: 300 });
    await page.clock.fastForward(900);
  }
  // Takes the caret out of the last field. Focus, unlike a click, adds no row.
  await page.locator("#addRowButton").focus();
  return typed;
}

/**
 * Null and 0 both become an empty string. Two shifts of one name would fall under the same keys
 * and hide here, which is why the test also counts the live shifts.
 */
function serverSheet(app: App): Sheet {
  return Object.fromEntries(
    liveShifts(storedDay(app)).flatMap(({ fields }) =>
      FIELDS.map((field) => [`${fields.employee_name}: ${field}`, String(fields[field] || "")]),
    ),
  );
}

/** A folded card shows only its takings. */
async function screenSheet(page: Page): Promise<Sheet> {
  // The callback runs inside the page and cannot see FIELDS, so the list is handed in.
  const cells = await page
    .locator(".beta-row")
    .evaluateAll(
      (cards, fields) =>
        cards.flatMap((card) =>
          fields.map((field) => [
            `${card.querySelector(".workday-name")?.textContent}: ${field}`,
            card.querySelector<HTMLInputElement>(`[data-field="${field}"]`)?.value,
          ]),
        ),
      FIELDS,
    );
  return Object.fromEntries(cells);
}

test("after 200 edits the server and both screens agree, and nothing typed is missing", async ({ app }) => {
  test.slow();
  // A save that arrives late meets the one that replaced it.
  app.expectError(/409/);
  const pages = await Promise.all([openWorkday(app, "manager"), openWorkday(app, "admin")]);
  const takingsBefore = storedShift(app, WITH_CHECKS).fields.revenue;
  const mishaps = ["manager", "admin"].flatMap((login) => spoilEverySecondWrite(app, login));

  const typed = await Promise.all([
    work(app, pages[0], [WITH_CHECKS, "Вера Зимина", "Тимур Садыков"], "Кирилл Беляев"),
    work(app, pages[1], ["Данияр Касымов", "Глеб Орлов", "Софья Лунина"], "Дарья Соколова"),
  ]);
  // Guards against an evening on a line that spoiled next to nothing: at least 21 of the 200
  // mishaps must have struck.
  expect(mishaps.filter((mishap) => mishap?.hits).length).toBeGreaterThan(20);
  // The held requests reach the server only now, long after their senders gave up.
  app.switches.heal();

  // The two people edit different names, so their sheets merge without a clash. Edits 0, 10 and so
  // on to 90 deliver ten checks per person, hence 20 × 300 = 6000 on top of the takings read
  // before the work.
  const expected = { ...typed[0], ...typed[1], [`${WITH_CHECKS}: revenue`]: String(takingsBefore + 20 * 300) };
  const SETTLING = { timeout: 60_000 };
  await expect.poll(() => serverSheet(app), SETTLING).toMatchObject(expected);
  for (const page of pages) {
    const folded = page.locator('[data-beta-toggle][aria-expanded="false"]');
    await expect(page.locator(".beta-row")).toHaveCount(11, SETTLING);
    // count() does not wait, so the full number of cards is awaited first. An unfolded card drops
    // out of the locator, and the loop ends at zero.
    while (await folded.count()) await folded.first().click();
    await expect.poll(() => screenSheet(page), SETTLING).toEqual(serverSheet(app));
    await expect(page.locator(".beta-row.is-unsynced, .workday-note")).toHaveCount(0, SETTLING);
  }
  expect(liveShifts(storedDay(app))).toHaveLength(11);
  // Asked again once the screens have settled, in case a late request changed the day meanwhile.
  expect(serverSheet(app)).toMatchObject(expected);
});
