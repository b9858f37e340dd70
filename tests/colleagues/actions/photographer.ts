import type { World } from "../../../server/ground/world";
import { gearFact, markFact, placeFact, saidFact, taskFact } from "../facts-people";
import { sumFact } from "../ledger";
import type { Person } from "../person";
import type { Action } from "./hands";

async function enterOwnCheck(me: Person): Promise<void> {
  await openTab(me, "checks", '#checkAddBtn, [data-check-add=""]');
  await me.press('#checkAddBtn, [data-check-add=""]');
  const sum = me.sum();
  await me.type("#checkAmountInput", sum);
  me.means(() => ({ [`check of ${sum}`]: sum }));
  await (me.chance(0.5) ? me.key("Enter") : me.press("#checkSubmit"));
}

async function openTab(me: Person, tab: string, mark: string): Promise<void> {
  if (await me.seen(mark).isVisible()) return;
  // An open conversation fills a phone.
  if (await me.seen("[data-chat-back]").isVisible()) await me.press("[data-chat-back]");
  await me.press("#portalNavToggle");
  await me.press(`[data-portal-tab=${tab}]`);
}

/** The manager may have typed the day's total by the time it arrives. */
async function enterOwnCheckInATunnel(me: Person): Promise<void> {
  const network = me.page.context();
  await network.setOffline(true);
  try {
    await enterOwnCheck(me);
    await me.pause(4000, 12_000);
  } finally {
    await network.setOffline(false);
  }
}

async function correctOwnCheck(me: Person, world: World): Promise<void> {
  await openTab(me, "checks", "#checkAddBtn");
  const { row, id } = await me.any("[data-edit-check]", "data-edit-check");
  await me.press(row);
  const sum = me.sum();
  await me.type("#checkAmountInput", sum);
  me.means(() => ({ [sumFact(world, "check", id)]: sum }));
  await me.press("#checkSubmit");
}

async function sellGoods(me: Person): Promise<void> {
  await openTab(me, "today", "[data-addon-open]");
  await me.press("[data-addon-open]");
  await me.press("#addonSaleForm [data-addon-select]");
  const sum = me.sum();
  await me.type("#addonSaleForm [data-addon-unit-price]", sum);
  me.means(() => ({ [`add-on sale of ${sum}`]: sum }));
  await me.press("#addonSaleSubmit");
}

/** Only the classic first screen asks for it. */
async function saveGear(me: Person): Promise<void> {
  if (!(await me.seen("#gearCamera").isVisible())) await openTab(me, "today", "#portalHomeBeta, #gearCamera");
  if (!(await me.seen("#gearCamera").isVisible())) {
    await openTab(me, "profile", "#portalHomeBetaToggle");
    await me.press("#portalHomeBetaToggle");
  }
  const camera = `Камера ${me.sum()}`;
  await me.retype("#gearCamera", camera);
  const isPowerbankMeant = me.chance(0.5);
  if (isPowerbankMeant) await me.press("#gearPowerbank");
  const powerbank = isPowerbankMeant ? await me.seen("#gearPowerbank").isChecked() : undefined;
  me.means(() => gearFact(me.login, { camera, powerbank }), "#gearStatus");
  await me.press("#gearSaveBtn");
}

const MARKS = { available: "Доступен", unavailable: "Занят", "": "Не отмечено" };

/** Whoever has tapped too far goes on until the day shows what they mean. */
async function markDay(me: Person, world: World): Promise<void> {
  await openTab(me, "availability", "[data-avail-day]");
  const { row, id: day } = await me.any("[data-avail-day]", "data-avail-day");
  const shown = () => me.seen(row).innerText();
  const before = await shown();
  const [mark, label] = me.pick(Object.entries(MARKS).filter(([, each]) => !before.includes(each)));
  me.means(() => markFact(world, me.login, day, mark));
  for (let taps = 0; taps < 5 && !(await shown()).includes(label); taps++) await me.press(row);
}

async function askForShift(me: Person, world: World): Promise<void> {
  await openTab(me, "slots", "#portalWeekBar");
  const { row, id: date } = await me.any(".my-open-day", "data-key");
  const { row: button, id: time } = await me.any(`${row} [data-enroll-time]`, "data-enroll-time");
  me.means(() => placeFact(world, me.login, date, time, true));
  await me.press(button);
}

async function openTasks(me: Person): Promise<void> {
  await openTab(me, "today", "[data-tasks-open=''], [data-tsk-my-open]");
  await me.press("[data-tasks-open=''], [data-tsk-my-open]");
}

const PHOTO = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);

/** Takes a new one, and hands in one that was taken. */
async function goOnWithTask(me: Person): Promise<void> {
  await openTasks(me);
  const { row, id } = await me.any("#myTasksDialog .tsk-card:not(.is-closed)", "data-tsk-id");
  if (!(await me.seen(`${row} .tsk-body`).isVisible())) await me.press(`${row} [data-tsk-toggle]`);
  const next = me.seen(`${row} :is([data-tsk-act=take], [data-tsk-act=submit])`);
  // It may wait for the manager.
  await next.waitFor({ timeout: 3000 });
  const isNew = (await next.getAttribute("data-tsk-act")) === "take";
  const needsPhoto = /фото/.test(await next.innerText());
  const meant = () => taskFact(id, isNew ? "in_progress" : "review");
  if (!needsPhoto) me.means(meant);
  await me.press(`${row} [data-tsk-act=${isNew ? "take" : "submit"}]`);
  if (!needsPhoto) return;
  const choosing = me.page.waitForEvent("filechooser");
  await me.press("#taskShotAttach");
  await (await choosing).setFiles({ name: "витрина.png", mimeType: "image/png", buffer: PHOTO });
  await me.seen("#taskShots img").waitFor();
  me.means(meant);
  await me.press("#taskSubmitBtn");
}

async function writeToColleagues(me: Person): Promise<void> {
  const field = "#portalTeamChatRoot [data-compose-text]";
  if (!(await me.seen(field).isVisible())) {
    await openTab(me, "chats", "[data-chat-room]");
    await me.press((await me.any("[data-chat-room]", "data-chat-room")).row);
  }
  // Its bubble says by itself that it has arrived.
  const text = `Записан клиент: ${me.name()}`;
  await me.retype(field, text);
  const bubble = `:has-text("${text}")`;
  me.means(() => saidFact(text), `.tq-entry${bubble} .tq-text, .tq-waiting${bubble} footer span`);
  await me.press("#portalTeamChatRoot [data-act=send]");
}

async function answerOnPhoto(me: Person): Promise<void> {
  await openTab(me, "photos", "[data-gallery-review]");
  await me.press((await me.any("[data-gallery-review]", "data-gallery-review")).row);
  await me.press((await me.any("[data-pgr-thumb]", "data-pgr-thumb")).row);
  const text = `Переснимаю: ${me.name()}`;
  // An earlier answer stands there until the server has it.
  await me.retype("[data-pgr-reply-body]", text);
  me.means(() => saidFact(text));
  await me.press(me.pick(["[data-pgr-reply]", "[data-pgr-fixed]"]));
}

export const PHOTOGRAPHER: Record<string, Action> = {
  "enters a check": enterOwnCheck,
  "enters a check in a tunnel": enterOwnCheckInATunnel,
  "corrects a check": correctOwnCheck,
  "sells goods": sellGoods,
  "saves their gear": saveGear,
  "marks a day": markDay,
  "asks for a shift": askForShift,
  "goes on with a task": goOnWithTask,
  "writes to colleagues": writeToColleagues,
  "answers on a photo": answerOnPhoto,
};
