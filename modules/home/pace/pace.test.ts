/*
 * Runs the whole Home screen in a browser against an in-process server and follows the network's
 * cash target from the field to the server and back. The server's switches hold, drop or refuse
 * single replies, which lets a test look at the screen between a request and its answer. What a
 * test expects is read from three places: the pace box, the bodies of the saves and the toasts.
 * The box fills asynchronously, so most tests wait for its text before they compare anything.
 */
import { beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { opsSettingsOf } from "../../../server/home/ops-settings";
import { type InProcessServer, startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find, findAll, textOf } from "../home.fixture";

const PACE_READ = { path: "/api/dashboard/cash-pace" };
const SAVE = { path: "/api/ops-settings" };
const SAVED = "Цель сети обновлена для всех";
const TARGET = "[data-cash-pace-target]";

/**
 * Spaces between thousands are dropped, so «300 000» compares as 300000.
 */
const typedTarget = () => document.querySelector<HTMLInputElement>(TARGET)?.value.replace(/\s/g, "");
/**
 * The bodies carry minor units: a typed 300 000 is sent as 30 000 000.
 */
const sent = ({ switches }: InProcessServer) => switches.requests(SAVE).map(({ body }) => body.cashPaceTargetMinor);
const boxShows = (text: string) => expect.poll(() => textOf("#homebCashPace")).toContain(text);

/**
 * Given the server of an earlier call, it mounts the screen again over the same world, which
 * stands for a reload. «Факт сети» appears only in a summary with a benchmark, so the pace has
 * been read and painted when this returns.
 */
async function openPace(login: string, server?: InProcessServer) {
  const mounted = await mountScreen("home", login, { server });
  await boxShows("Факт сети");
  return mounted;
}

/**
 * Takes whole roubles and puts the target into the world before any screen is mounted, so no save
 * is counted.
 */
function withTarget(amount: number): InProcessServer {
  const server = startInProcess();
  opsSettingsOf(server.world).cashPaceTargetMinor = amount * 100;
  return server;
}

beforeEach(() => page.viewport(1440, 900));

it("a typed target is saved once, and after a reload the first read gives the cards their pace", async () => {
  const { server, toasts } = await openPace("owner");
  await userEvent.fill(find(TARGET), "300 000");
  await boxShows("Цель 300 000 ₽");
  await userEvent.tab();
  // The target has already reached the box before the field is left; leaving it must not send the
  // same value again.
  expect([sent(server), toasts]).toEqual([[30_000_000], [SAVED]]);

  await openPace("owner", server);
  // Checked without polling: the strips must stand on the cards as soon as the summary does.
  expect([findAll("#homebCitiesCards .pace-strip").length, typedTarget()]).toEqual([5, "300000"]);
});

// The first text has a letter among its digits, the second is negative. Both must stay in the
// field for the user to mend.
it.each(["30о000", "-5"])("«%s» is marked and not sent, and an empty field clears the target", async (text) => {
  const { server, toasts } = await openPace("owner", withTarget(200_000));
  await userEvent.fill(find(TARGET), text);
  await userEvent.click(find("[data-cash-pace-apply]"));
  expect([find(TARGET).ariaInvalid, typedTarget(), sent(server), toasts]).toEqual(["true", text, [], []]);

  await userEvent.clear(find(TARGET));
  // Emptying the field saves by itself, without the button, and no target is sent as 0.
  await expect.poll(() => toasts).toEqual([SAVED]);
  expect([find(TARGET).ariaInvalid, sent(server)]).toEqual([null, [0]]);
});

it("saves go one at a time, and the last value wins", async () => {
  const { server, toasts } = await openPace("owner");
  const held = server.switches.holdReply(SAVE);
  await userEvent.type(find(TARGET), "3{Enter}");
  await held.hit;
  await userEvent.keyboard("00{Enter}000{Enter}");
  // Three values were entered, 3, 300 and 300000, but while the first reply is held only the first
  // has gone out, as 300 minor units.
  expect(sent(server)).toEqual([300]);
  held.off();
  await boxShows("Цель 300 000 ₽");
  // Only the last request and the single toast are fixed here; whether the middle value was sent
  // is left open.
  expect([sent(server).at(-1), toasts]).toEqual([30_000_000, [SAVED]]);
});

it("the read after a save leaves what has been typed since, also when the field is left", async () => {
  const { server } = await openPace("owner");
  const field = find(TARGET);
  // Holds the read that follows the save of 3, so that five more digits are typed while it is
  // under way.
  const held = server.switches.holdReply(PACE_READ);
  await userEvent.type(field, "3{Enter}");
  await held.hit;
  await userEvent.keyboard("00000");
  held.off();
  await boxShows("Цель 3");
  // The box already tells of the saved 3, yet the field keeps both its focus and the newer 300000.
  expect([document.activeElement, typedTarget()]).toEqual([field, "300000"]);
  await userEvent.tab();
  await boxShows("Цель 300 000 ₽");
});

it("a lost reply is no success, and the next read shows what the server holds", async () => {
  const { server, toasts } = await openPace("owner");
  // The request still takes effect on the server and only its answer is lost, which is why the
  // later refresh finds 250 000.
  server.switches.dropReply(SAVE);
  await userEvent.type(find(TARGET), "250000{Enter}");
  await expect.poll(() => toasts.length).toBeGreaterThan(0);
  expect(toasts).not.toContain(SAVED);
  await userEvent.click(find("#refreshHomeButton"));
  await boxShows("Цель 250 000 ₽");
});

it("a refused target gives its field back to the one that holds", async () => {
  const { server, toasts } = await openPace("owner", withTarget(200_000));
  server.switches.refuse(SAVE, 422);
  await userEvent.fill(find(TARGET), "900 000");
  await userEvent.click(find("[data-cash-pace-apply]"));
  await expect.poll(() => toasts).toHaveLength(1);
  // The refused 900 000 gives way to the 200 000 that the server still has.
  expect(typedTarget()).toBe("200000");
});

it("a regional manager sees the target and cannot change it", async () => {
  await openPace("regional", withTarget(300_000));
  expect([find(TARGET).matches(":disabled"), typedTarget()]).toEqual([true, "300000"]);
});

it("a failed pace keeps what it showed, tells of it only for another history, and «Повторить» mends it", async () => {
  const { server, toasts } = await openPace("manager");
  const refusal = server.switches.refuse(PACE_READ, 500);
  await userEvent.click(find("#refreshHomeButton"));
  await refusal.hit;
  // The same history was asked for again, so the earlier record still fits and stays.
  await boxShows("Факт сети");

  // For another history the old record does not fit, so the error shows. It stays within the box:
  // no toast, and the page's own state still says «Готово».
  await userEvent.click(find("[data-cash-pace-mode=all]"));
  await boxShows("Обычный темп временно недоступен");
  expect([findAll(".pace-strip"), toasts, textOf("#homeSyncState")]).toEqual([[], [], "Готово"]);
  refusal.off();
  await userEvent.click(find("[data-homeb-pace-retry]"));
  await boxShows("Факт сети");
  // The retry must ask for the history chosen last, not for the one that was loaded first.
  expect(server.switches.requests(PACE_READ).at(-1)?.query).toMatch(/^\??mode=all&period=60$/);
});
