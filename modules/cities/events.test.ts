import { beforeEach, expect, it } from "vitest";
import type { AdminCity } from "../../contracts/cities";
import { startInProcess } from "../../server/in-process";
import { answers, called, calls, click, enter, show } from "../../tests/support/board-events";
import { find } from "../../tests/support/on-page";
import { bindCityEvents } from "./events";

/** Saved after the list had been drawn. */
const CITY = { title: "Приморск", admin_eff: 0.3, regional_eff: 0.12, regional_director_eff: 0.04 } as AdminCity;

/**
 * The call is recorded before its answer is awaited, so it is listed even when the answer is
 * empty. A name without an answer, such as `toast`, resolves to undefined.
 */
function noted(name: string) {
  return async (...args: unknown[]) => {
    calls.push([name, ...args]);
    return (await answers.get(name)?.(...args)) as never;
  };
}

// One binding serves every test because the handlers are delegated from `#settingsPage`, so rows
// drawn later are covered. `save` drops its third argument, the field, which keeps DOM elements
// out of the compared calls.
bindCityEvents(
  { confirm: noted("confirm"), toast: noted("toast"), signal: new AbortController().signal },
  { find: () => CITY, save: (id, change) => noted("save")(id, change), saveRent: noted("saveRent") },
);

const FIELDS = {
  admin: ".city-admin-input",
  regional: ".city-regional-input:not(.city-regional-director-input)",
  director: ".city-regional-director-input",
  regionalName: ".city-regional-tg",
  directorName: ".city-regional-director-tg",
};

/**
 * The values 35, 5 and 15 differ on purpose from the 30, 4 and 12 that `CITY` holds: a field that
 * returns to 12 must have read the list, not its own default. The director's input stands first
 * and has the regional class too, so a regional selector without its `:not` would pick the wrong
 * field.
 */
function cityRow(id: number): string {
  return `<p><input data-id="${id}" class="city-admin-input" value="35">
    <input data-id="${id}" class="city-regional-director-on" type="checkbox" checked>
    <input data-id="${id}" class="city-regional-director-input city-regional-input" value="5">
    <input data-id="${id}" class="city-regional-director-tg">
    <input data-id="${id}" class="city-regional-on" type="checkbox" checked>
    <input data-id="${id}" class="city-regional-input" value="15">
    <input data-id="${id}" class="city-regional-tg"></p>`;
}

/**
 * The second of two equal rows is used, so a handler that ignored `data-id` would touch city 1 and
 * fail.
 */
const inCity = (selector: string) => `${selector}[data-id="2"]`;
const fieldOf = (selector: string) => find<HTMLInputElement>(inCity(selector));
const sent = (change: object) => ["save", "2", change];

beforeEach(() => {
  show("settingsPage", cityRow(1) + cityRow(2));
  // The reply knows only the regional, which is why "boris" as director is reported as not yet
  // seen in the CRM.
  answers.set("save", async () => ({ ok: true, regional: { resolved: true } }));
  answers.set("confirm", async () => false);
});

// "12,5" becomes 12.5 and is sent as 0.125; an empty field counts as 0. `before` is empty because
// the drawn username fields are.
it.each([
  ["admin", "12,5", { admin_pct: 0.125 }, ["Админ 12.5%"]],
  ["admin", "", { admin_pct: 0 }, ["Админ 0%"]],
  ["regional", "20 %", { regional_pct: 0.2 }, ["Регионал 20%"]],
  ["director", "7", { regional_director_pct: 0.07 }, ["Рег дир 7%"]],
  [
    "regionalName",
    "@@anna ",
    { regional_tg: "anna", before: { regional_tg: "" } },
    ["Регионал города: @anna ✓", "success"],
  ],
  ["regionalName", "", { regional_tg: "", before: { regional_tg: "" } }, ["Регионал снят с города", "info"]],
  [
    "directorName",
    "boris",
    { regional_director_tg: "boris", before: { regional_director_tg: "" } },
    ["@boris сохранён, но ещё не входил в CRM", "info"],
  ],
] as const)("%s typed as %j", async (field, typed, change, toast) => {
  await enter(inCity(FIELDS[field]), typed);
  expect(calls).toEqual([sent(change), ["toast", ...toast]]);
});

// Text that is no number from 0 to 100 is refused with a toast. An empty field or "0" is a valid
// 0, so it leads to the question, which is refused here.
it.each([
  ["admin", "1о", "toast", "30"],
  ["admin", "-50", "toast", "30"],
  ["regional", "512", "toast", "12"],
  ["regional", "много", "toast", "12"],
  ["regional", "", "confirm", "12"],
  ["director", "0", "confirm", "4"],
] as const)(
  "%s typed as %j sends nothing unasked and returns to the saved share",
  async (field, typed, only, saved) => {
    await enter(inCity(FIELDS[field]), typed);
    expect([called(), fieldOf(FIELDS[field]).value]).toEqual([[only], saved]);
  },
);

it("an administrators' share of 0 shows the usual one that is in force", async () => {
  answers.set("save", async () => ({ ok: true, city: { admin_eff: 0.35 } }));
  await enter(inCity(FIELDS.admin), "0");
  expect(calls.at(-1)).toEqual(["toast", "Своей доли у города нет: действует общая, 35%", "info"]);
  expect(fieldOf(FIELDS.admin).value).toBe("35");
});

it("an emptied share takes the person off after the toggle's own question", async () => {
  answers.set("confirm", async () => true);
  await enter(inCity(FIELDS.regional), "");
  const question = "Убрать регионала у города «Приморск»? Доля регионала станет 0, остаток останется в «Отправке».";
  expect(calls).toEqual([
    ["confirm", question, { okLabel: "Убрать", danger: true }],
    sent({ regional_pct: 0 }),
    ["toast", "Регионал выключен"],
  ]);
  // Nobody clicked this toggle: emptying the share has to clear it as well.
  expect(fieldOf(".city-regional-on").checked).toBe(false);
});

it("the director's toggle: refused, switched off, and on again with the usual share", async () => {
  const toggle = inCity(".city-regional-director-on");
  // The toggle's state and the number of disabled inputs; 2 means the director's share and
  // username.
  const looks = () => [find<HTMLInputElement>(toggle).checked, document.querySelectorAll("input:disabled").length];
  await click(toggle);
  expect([looks(), called()]).toEqual([[true, 0], ["confirm"]]);
  answers.set("confirm", async () => true);
  await click(toggle);
  expect([looks(), calls.at(-2)]).toEqual([[false, 2], sent({ regional_director_pct: 0 })]);
  // A 0 left in the field must not be sent when switching on, or the share would stay off: the
  // usual 5% replaces it.
  fieldOf(FIELDS.director).value = "0";
  await click(toggle);
  expect([looks(), calls.at(-2)]).toEqual([[true, 0], sent({ regional_director_pct: 0.05 })]);
});

it("a write that failed or waits on the device gets no confirmation", async () => {
  answers.set("save", async () => null);
  await enter(inCity(FIELDS.admin), "40");
  await enter(inCity(FIELDS.regionalName), "anna");
  expect(called()).toEqual(["save", "save"]);
});

it("the server stores what the fields send, and its reply words the confirmation", async () => {
  const server = startInProcess();
  const [api, city] = [server.api("owner"), server.world.cities[1]];
  server.signIn("regional");
  // Only the first match is replaced, which gives the director's field a starting name. That name
  // then goes out as `before` with "boris".
  const row = cityRow(2).replace("director-tg", 'director-tg" value="@regional2');
  show("settingsPage", row.replaceAll('data-id="2"', `data-id="${city?.id}"`));
  answers.set("confirm", async () => true);
  answers.set("save", async (id, change) => (await api.send("PATCH", `/api/cities/${id}`, Object(change))).body);
  for (const [field, typed, toast] of [
    ["admin", "32,5", "Админ 32.5%"],
    ["director", "7", "Рег дир 7%"],
    ["regional", "", "Регионал выключен"],
    ["regionalName", "@regional", "Регионал города: @regional ✓"],
    ["directorName", "boris", "@boris сохранён, но ещё не входил в CRM"],
  ] as const) {
    await enter(FIELDS[field], typed);
    // The toast waits for the server's reply, so the check polls, and the next field is not
    // touched until this one is confirmed.
    await expect.poll(() => calls.at(-1)?.[1]).toBe(toast);
  }
  expect(city).toMatchObject({
    shares: { admin: 0.325, regional: 0, regionalDirector: 0.07 },
    regionalTelegram: "regional",
    regionalDirectorTelegram: "boris",
  });
});
