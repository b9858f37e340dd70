// What the settings, the shift planning and the onboarding hold for several managers at once.
import { expect, test } from "vitest";
import type { AdminCitiesReply, CityProvisionTemplate } from "../../contracts/cities";
import type { ExpenseCategoriesReply } from "../../contracts/expense-files";
import type { GamifConfig } from "../../contracts/gamif-config";
import type { HiringSource } from "../../contracts/hiring";
import type { HiringRule } from "../../contracts/hiring-funnel";
import type { HiringSmsSettings } from "../../contracts/hiring-sms";
import type { OnboardingChecklist } from "../../contracts/onboarding";
import type { CityChatsReply } from "../../contracts/rates";
import type { ShiftTemplate, ShiftTemplatesReply } from "../../contracts/shifts";
import { globals } from "../../lib/globals";
import { grantsOf } from "../../server/access/grants";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import { mountScreen } from "../support/mount-screen";
import { type SharedForms, testSharedDeletions, testSharedForms } from "./colleague";
import { agree, at, choose, PATIENTLY, press, pressTab, ready, tap } from "./hands";

/**
 * The admin, whom the expected texts call Селезнёва. Changes sent as the owner appear under
 * Лерант, so switching an account below also means changing the text that is looked for.
 */
const colleague = (server: InProcessServer) => server.api("admin");

/**
 * The id is the one in the path of changeRent and in the selectors of the rent case; all three
 * must name the same city.
 */
async function cityIn(server: InProcessServer) {
  const { cities } = (await colleague(server).get<AdminCitiesReply>("/api/cities?all=1")).body;
  return cities.find(({ id }) => id === "2");
}

/**
 * The rent is sent as one block, so it is rebuilt from the stored values before the given fields
 * are laid over it. With { amount: 50_000 } the day, the deposit and the address go back as they
 * were, together with the revision just read.
 */
const changeRent = (fields: object) => async (server: InProcessServer) => {
  const city = await cityIn(server);
  const rent = { enabled: true, day: city?.rent_day, amount: city?.rent_amount, deposit: city?.rent_deposit };
  const office_rent = { ...rent, address: city?.rent_address, revision: city?.rent_revision, ...fields };
  return colleague(server).send("PATCH", "/api/cities/2", { office_rent });
};

/**
 * Weekday 6 is the Sunday that the conflict text shows as "Вс 12:00". The same pair names the
 * field cell-6-12:00, so the two have to be changed together.
 */
const EVENING = { weekday: 6, slotTime: "12:00" };

async function templateIn(server: InProcessServer) {
  const { templates } = (await colleague(server).get<ShiftTemplatesReply>("/api/shift-templates?city=severogorsk"))
    .body;
  return templates.find(({ id }) => id === "t1-1");
}

/**
 * A cell is identified by weekday and time together. A missing template or cell gives undefined,
 * not zero.
 */
const placesOf = (template: ShiftTemplate | undefined) =>
  template?.cells.find(({ weekday, slotTime }) => weekday === EVENING.weekday && slotTime === EVENING.slotTime)
    ?.capacity;

/**
 * Sends the template back whole with the changes on top. The merge is shallow: a given cells list
 * replaces the old one, so the case with capacity 9 leaves the template with that single cell.
 */
const changeTemplate = (fields: object) => async (server: InProcessServer) => {
  const { id, name, note, cells } = (await templateIn(server)) ?? {};
  return colleague(server).post("/api/shift-templates", { city: "severogorsk", id, name, note, cells, ...fields });
};

/**
 * The source of a regular expression, not a plain name: it goes through new RegExp, hence the
 * doubled backslashes. It fits a text such as "Оксана Селезнёва, сегодня 09:05".
 */
const NAME = "Оксана Селезнёва, сегодня \\d\\d:\\d\\d";

/**
 * Sends only the chat that changes, without reading the others first.
 */
const changeChats = (chats: object) => (server: InProcessServer) =>
  colleague(server).send("PUT", "/api/admin/tg-chats", { city: "primorsk", ...chats });

/**
 * Sent as the owner, so the conflict text names Лерант.
 */
const rename = (id: string, name: string) => (server: InProcessServer) =>
  server.api("owner").send("PATCH", `/api/expense-categories/${id}`, { name });

const CITY = "severogorsk";
const SOURCES = "/api/hiring/sources";

/**
 * Disabled sources are asked for too, because one case switches this source off and still has to
 * read its state afterwards.
 */
async function sourceIn(server: InProcessServer) {
  const { sources } = (
    await colleague(server).get<{ sources: HiringSource[] }>(`${SOURCES}?city=${CITY}&includeDisabled=1`)
  ).body;
  return sources.find(({ code }) => code === "school");
}

/**
 * The current label goes along even when only enabled changes; a label among the given fields
 * overrides it.
 */
const changeSource = (fields: object) => async (server: InProcessServer) => {
  const { id, label } = (await sourceIn(server)) ?? {};
  return colleague(server).send("PATCH", `${SOURCES}/${id}`, { city: CITY, label, ...fields });
};

async function ruleIn(server: InProcessServer) {
  const { rules } = (await colleague(server).get<{ rules: HiringRule[] }>(`/api/hiring/rules?city=${CITY}`)).body;
  return rules.find(({ stage }) => stage === "new");
}

/**
 * The stored rule is spread over the city and the given fields over both, so { days: 5 } keeps the
 * rule's enabled flag.
 */
const changeRule = (fields: object) => async (server: InProcessServer) =>
  colleague(server).post("/api/hiring/rules", { city: CITY, ...(await ruleIn(server)), ...fields });

const SMS = "/api/hiring/v2/sms-settings";

/**
 * One reply holds two levels: config for the whole network, and the settings of each city. Both
 * are returned because the case edits one and the colleague the other.
 */
async function smsIn(server: InProcessServer) {
  const { config, cities } = (await colleague(server).get<HiringSmsSettings>(SMS)).body;
  return { config, city: cities.find(({ code }) => code === CITY) };
}

/**
 * The first argument changes the network's settings, the second those of the city, and everything
 * else goes back as read. changeSms({}, { managerName: "Олег" }) thus alters the name alone.
 */
const changeSms = (network: object, own: object) => async (server: InProcessServer) => {
  const { config, city } = await smsIn(server);
  return colleague(server).post(SMS, { ...config, ...network, city: { ...city, ...own } });
};

const GAME = "/api/gamif-config";
const gameIn = async (server: InProcessServer) => (await server.api("owner").get<GamifConfig>(GAME)).body;

/**
 * Takes a function of the current rules because the merge is shallow: to change xp.perCheck, the
 * caller must spread the rest of xp itself. It writes as the director, while the screen belongs to
 * the owner.
 */
const changeGame = (change: (rules: GamifConfig) => Partial<GamifConfig>) => async (server: InProcessServer) => {
  const rules = await gameIn(server);
  return server.api("director").post(GAME, { ...rules, ...change(rules) });
};

const TEMPLATE = "/api/city-provision/template";
const templateOfCities = async (server: InProcessServer) =>
  (await server.api("owner").get<{ template: CityProvisionTemplate }>(TEMPLATE)).body.template;

/**
 * The first argument reaches into chats.work, the second replaces top-level fields. chats is
 * placed last, so the merged chats hold whatever the fields contain.
 */
const changeCities = (work: object, fields: object) => async (server: InProcessServer) => {
  const template = await templateOfCities(server);
  const chats = { ...template.chats, work: { ...template.chats.work, ...work } };
  return server.api("owner").post(TEMPLATE, { template: { ...template, ...fields, chats } });
};

/**
 * Employee 101 is also the one openOnboarding opens; otherwise the colleague would change a
 * different checklist from the one on screen.
 */
const ONBOARDING = "/api/employees/101/onboarding";
/**
 * Serves the note in one person's checklist and the step in the shared template alike.
 */
const STEP = "1";

const onboardingIn = async (server: InProcessServer) =>
  (await colleague(server).get<OnboardingChecklist>(ONBOARDING)).body;

/**
 * Only the step and the changed field are sent, so a note says nothing about done, and the
 * reverse.
 */
const changeStep = (change: object) => (server: InProcessServer) =>
  colleague(server).post(ONBOARDING, { step_id: STEP, ...change });

async function openOnboarding(server: InProcessServer) {
  const mounted = await mountScreen("team.onboarding", "owner", { server });
  await globals.openOnboarding({ id: "101", full_name: "Анна Ветрова", status: "active", hired_at: "" });
  return mounted;
}

/**
 * Looks in the server's world for the first grant given by a person for this city. Grants from
 * other sources are skipped, and undefined means that nothing has been lent yet.
 */
const lent = (server: InProcessServer, city: string) =>
  grantsOf(server.world).all.find((grant) => grant.source === "person" && grant.city.code === city)?.expiresOn;

/**
 * Lends to the manager, the person the form picks by name, so that the "aksai" change meets the
 * very grant being filled in.
 */
const lend = (city: string) => (server: InProcessServer) => {
  const targetRef = `a:${server.account("manager").accountId}`;
  return server.api("owner").post("/api/access-delegations", { targetRef, city, expiresOn: "2026-07-25" });
};

const FORMS: SharedForms = {
  "the last day of a city that somebody gets for a while": {
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      await pressTab("#usersTabBtn");
      await press("#accessDelegationOpen");
      // Person and city are chosen while opening, so the date is the only field left for the case
      // to fill in.
      await choose("#accessDelegationForm [name=targetRef]", "Ольга Громова");
      await choose("#accessDelegationForm [name=city]", "aksai");
      return mounted;
    },
    field: "#accessDelegationForm [name=expiresOn]",
    mine: { text: "2026-07-20", held: "2026-07-20" },
    save: () => press("#accessDelegationForm [type=submit]"),
    // The same person gets two cities: "aksai" is the one in the form, "kedrovsk" the colleague's
    // separate grant that must stand beside it.
    held: (server) => [lent(server, "aksai"), lent(server, "kedrovsk")],
    same: { change: lend("aksai"), held: "2026-07-25", shown: /Этот город уже дан до 25 июля · Виктор Лерант/ },
    other: { change: lend("kedrovsk"), held: "2026-07-25" },
    gone: "what nobody has yet cannot be taken away",
  },
  "the office's rent": {
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      // The cities are loaded before the tab is pressed, so the row of city 2 is there to type
      // into.
      await globals.loadAdminCities();
      await pressTab("#citiesTabBtn");
      return mounted;
    },
    field: '.city-row[data-id="2"] .city-rent-amount',
    mine: { text: "61000", held: 61_000 },
    // This entry names no save step; the only button it presses is the one that keeps one's own
    // amount.
    insist: () => press('.city-row[data-id="2"] [data-city-rent-keep]'),
    async held(server) {
      const city = await cityIn(server);
      return [city?.rent_amount, city?.rent_address];
    },
    same: { change: changeRent({ amount: 50_000 }), held: 50_000, shown: new RegExp(`${NAME}: 50000`) },
    other: { change: changeRent({ address: "ТЦ «Парус»" }), held: "ТЦ «Парус»" },
    gone: "an archived city keeps its row",
  },
  "a shift template": {
    async open(server) {
      // Here the manager has the form open and the admin is the colleague, so two accounts work on
      // one template.
      const mounted = await mountScreen("shifts", "manager", { server });
      await press("#shiftTemplatesButton");
      await press('[data-template-edit="t1-1"]');
      return mounted;
    },
    field: "#shiftTemplateForm [name='cell-6-12:00']",
    mine: { text: "3", held: 3 },
    // While the last save waits, a press only hears that it does.
    save: () => press("#shiftTemplateForm:has(#shiftTemplateReceipt:not([data-state=waiting])) [type=submit]"),
    // The number of places sits deep inside the cells and the note at the top, so the pair shows
    // whether a save of one leaves the other alone.
    async held(server) {
      const template = await templateIn(server);
      return [placesOf(template), template?.note];
    },
    same: { change: changeTemplate({ cells: [{ ...EVENING, capacity: 9 }] }), held: 9, shown: "Вс 12:00 · Коллега: 9" },
    other: { change: changeTemplate({ note: "Ярмарка" }), held: "Ярмарка" },
    gone: {
      change: (server) => colleague(server).send("DELETE", "/api/shift-templates/t1-1", { city: "severogorsk" }),
      said: /Этот шаблон уже удалён/,
    },
  },
  "a city's Telegram chats": {
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      // Opens the dialog straight at its chats, for the same city that changeChats writes to.
      await globals.openCitySettings({ code: "primorsk", title: "Приморск" }, "chats");
      return mounted;
    },
    field: "#cityChatsForm [name=workChat]",
    mine: { text: "-1001111111", held: "-1001111111" },
    save: () => press("#cityChatsForm [type=submit]"),
    // The chat numbers are compared as strings, with the minus sign, just as they were typed.
    async held(server) {
      const { cities } = (await colleague(server).get<CityChatsReply>("/api/admin/tg-chats?titles=0")).body;
      const chats = cities.find(({ key }) => key === "primorsk");
      return [chats?.workChat, chats?.adminChat];
    },
    same: {
      change: changeChats({ workChat: "-1002222222" }),
      held: "-1002222222",
      shown: new RegExp(`${NAME}: -1002222222`),
    },
    other: { change: changeChats({ adminChat: "-1003333333" }), held: "-1003333333" },
    gone: "a city keeps its chats",
  },
  "the name of an expense category": {
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      await pressTab("#expenseCategoriesTabBtn");
      return mounted;
    },
    field: "[data-expense-category-id=c1] input",
    mine: { text: "Мой закуп", held: "Мой закуп" },
    save: () => press("[data-expense-category-save=c1]"),
    insist: agree,
    // The neighbour here is another category, not another field: renaming c2 must not disturb the
    // edit of c1. The cast is needed because map() gives an array of unknown length where a pair
    // is expected.
    async held(server) {
      const { items } = (await colleague(server).get<ExpenseCategoriesReply>("/api/expense-categories?all=1")).body;
      return ["c1", "c2"].map((wanted) => items.find(({ id }) => id === wanted)?.name) as [unknown, unknown];
    },
    same: { change: rename("c1", "Закупки"), held: "Закупки", shown: "Лерант: «Закупки»" },
    other: { change: rename("c2", "Аренда точки"), held: "Аренда точки" },
    gone: "a category is only switched off",
  },
  "a source of candidates": {
    async open(server) {
      // Created before the screen mounts, so the list has a row for "school" and the later lookups
      // by that code succeed.
      await colleague(server).post(SOURCES, { city: CITY, code: "school", label: "Школа" });
      const mounted = await mountScreen("settings", "owner", { server });
      await pressTab("#hiringSourcesTabBtn");
      return mounted;
    },
    field: "[data-hire-source-row=school] [name=label]",
    mine: { text: "Фотошкола", held: "Фотошкола" },
    save: () => press("[data-hire-source-row=school] [data-hire-source-save]"),
    insist: agree,
    // false is a real answer here, a source that is switched off; a source that is missing would
    // give undefined.
    async held(server) {
      const source = await sourceIn(server);
      return [source?.label, source?.enabled];
    },
    same: { change: changeSource({ label: "Курсы" }), held: "Курсы", shown: "Селезнёва: «Курсы · Включён»" },
    other: { change: changeSource({ enabled: false }), held: false },
    gone: "a source is only switched off",
  },
  "the reminders of candidates": {
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      await pressTab("#hiringSourcesTabBtn");
      // The form shows one city at a time, so typing waits until this city is the pressed one.
      // Otherwise the name could land in another city's settings.
      await ready(`[data-sms-city=${CITY}][aria-pressed=true]`);
      return mounted;
    },
    field: "#hiringSmsForm [name=cityManagerName]",
    mine: { text: "Вера", held: "Вера" },
    save: () => press("#hiringSmsForm [type=submit]"),
    // The name belongs to the city and enabled to the whole network, yet both are saved by one
    // form. The pair shows that neither level overwrites the other.
    async held(server) {
      const { config, city } = await smsIn(server);
      return [city?.managerName, config.enabled];
    },
    same: { change: changeSms({}, { managerName: "Олег" }), held: "Олег", shown: new RegExp(`${NAME}: Олег`) },
    other: { change: changeSms({ enabled: true }, {}), held: true },
    gone: "a city keeps its settings",
  },
  "the rules of the game": {
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      await pressTab("#gamifTabBtn");
      // The field for perCheck is on this inner tab, so the tab has to be opened before anything
      // can be typed.
      await press("[data-gamif-editor-tab=progress]");
      return mounted;
    },
    field: "[data-gamif-field=perCheck]",
    mine: { text: "42", held: 42 },
    save: () => press("#gamifSaveButton"),
    // The milestones are compared as a whole list, [777], while perCheck is a single number out of
    // xp.
    async held(server) {
      const { xp, milestones } = await gameIn(server);
      return [xp.perCheck, milestones];
    },
    same: {
      change: changeGame(({ xp }) => ({ xp: { ...xp, perCheck: 7 } })),
      held: 7,
      shown: /: 7\s*Взять/,
    },
    other: { change: changeGame(() => ({ milestones: [777] })), held: [777] },
    gone: "there is always a set of rules",
  },
  "the template of new cities": {
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      await globals.openCityTemplate();
      return mounted;
    },
    field: "#cityTemplateForm [name='work.title']",
    mine: { text: "Смены {city}", held: "Смены {city}" },
    save: () => press("#cityTemplateForm [type=submit]"),
    // {city} is literal text in these titles, not a substitution, which is why the pattern below
    // escapes its braces. The bots are reduced to their number: an emptied list gives 0.
    async held(server) {
      const { chats, bots } = await templateOfCities(server);
      return [chats.work.title, bots.length];
    },
    same: {
      change: changeCities({ title: "Работа {city}" }, {}),
      held: "Работа {city}",
      shown: /Лерант.*: Работа \{city}/,
    },
    other: { change: changeCities({}, { bots: [] }), held: 0 },
    gone: "there is always a template",
  },
  "the days after which a lead is stuck": {
    async open(server) {
      const mounted = await mountScreen("leads", "owner", { server });
      // The classic presentation is chosen first and the funnel second; the rule's field is looked
      // for only after both.
      await tap("#leadsModes [data-presentation=classic]");
      await tap("[data-lead-mode=funnel]");
      return mounted;
    },
    field: "[data-rule-stage=new] [type=number]",
    mine: { text: "9", held: 9 },
    save: () => press("[data-rule-save=new]"),
    insist: agree,
    // The typed "9" is stored as the number 9, and enabled is the neighbour that the colleague
    // switches on.
    async held(server) {
      const rule = await ruleIn(server);
      return [rule?.days, rule?.enabled];
    },
    same: { change: changeRule({ days: 5 }), held: 5, shown: "Селезнёва: «5 дн · выключено»" },
    other: { change: changeRule({ enabled: true }), held: true },
    gone: "every stage has its rule",
  },
  "an onboarding note": {
    open: openOnboarding,
    field: `[data-onb-note="${STEP}"]`,
    mine: { text: "Копия у меня", held: "Копия у меня" },
    insist: agree,
    // The step is picked out of the whole checklist by its id; the note is what is typed here,
    // done is what the colleague ticks.
    async held(server) {
      const step = (await onboardingIn(server)).steps.find(({ step_id: id }) => id === STEP);
      return [step?.note, step?.done];
    },
    same: { change: changeStep({ note: "У бухгалтера" }), held: "У бухгалтера", shown: "Селезнёва: «У бухгалтера»" },
    other: { change: changeStep({ done: true }), held: true },
    gone: "a step is taken away from everybody at once, in the template",
  },
};

testSharedForms(FORMS);

// Both devices use the manager's account, so the server cannot tell them apart by who is writing.
// The form may send only what was changed in it, or the old name would come back with the removed
// photo.
test("one's own name, changed on another device, stays when this one only removes the photo", async () => {
  const server = startInProcess();
  const save = (fields: object) => server.api("manager").post("/api/profile", fields);
  // Saved before the screen mounts, so the form loads the old name and has a photo to remove.
  await save({ full_name: "Ольга Громова", avatar: `data:image/png;base64,${btoa("picture")}` });
  await mountScreen("settings", "manager", { server });
  await press("#avatarRemoveButton");
  // Comes between loading and submitting: the form still shows "Ольга Громова" while the server
  // already has "Ольга Белова".
  await save({ full_name: "Ольга Белова" });
  await press("#profileForm [type=submit]");
  // The vanished photo proves that the submit has arrived. Checked any earlier, the name would be
  // right simply because nothing had been saved yet.
  await expect.poll(() => server.account("manager").avatar, PATIENTLY).toBeUndefined();
  expect(server.account("manager").fullName).toBe("Ольга Белова");
  // The form must also take over the newer name, or the next submit would start from the old one.
  await expect.poll(() => at<HTMLInputElement>("#profileForm [name=full_name]")?.value).toBe("Ольга Белова");
});

const STEPS = "/api/onboarding/template";

testSharedDeletions({
  "a step of everybody's checklist": {
    async open(server) {
      const mounted = await openOnboarding(server);
      // The template is reached from inside a person's checklist, so that checklist has to be open
      // first.
      await tap("[data-onb-template]");
      return mounted;
    },
    ask: () => tap(`[data-tpl-id="${STEP}"] [data-tpl-action=delete]`),
    // Renames the step while its deletion is being asked for, so the confirmation refers to a text
    // that is no longer current.
    change: (server) => colleague(server).send("PATCH", `${STEPS}/${STEP}`, { step: "Выдать ключи" }),
    agree,
    said: /Другой руководитель уже изменил/,
    // Reads the shared template, not one person's checklist. The new text shows that the step
    // survived; undefined would mean it was deleted.
    async held(server) {
      const { body } = await colleague(server).get<{ steps: { id: string; step: string }[] }>(STEPS);
      return body.steps.find(({ id }) => id === STEP)?.step;
    },
    theirs: "Выдать ключи",
  },
});
