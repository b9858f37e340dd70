/*
 * Drives the plan editor in a real browser against an in-process server and checks what becomes of
 * sums typed without a network. Most cases start from the same state: one command in the outbox
 * and two drafts that exist only on the device. They then close the editor, mount the page again,
 * withdraw the city or let a colleague interfere, and poll the server's rows and the kept drafts
 * until both settle. The last case adds new people to the plan instead of changing rows.
 */
import { beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { sleep } from "../../lib/async";
import { globals } from "../../lib/globals";
import { keptDrafts } from "../../lib/net/kept-drafts";
import { PLAN_PATH } from "../../server/day-plan/plan.fixture";
import { TEST_DATE } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import {
  fieldOf,
  find,
  isOpen,
  mountEditor,
  openEditor,
  press,
  QUEUED,
  SAVED,
  saysStatus,
  shows,
  TOMORROW,
  textOf,
  typeAndLeave,
  waitingEntries,
} from "./editor.fixture";

/**
 * In the order first, second, third. Strings, because they are typed as text and compared with
 * minor units divided by 100: 450000 comes back as "4500".
 */
const SUMS = ["7000", "5000", "4500"];

beforeEach(() => page.viewport(1440, 900));

type Editor = Awaited<ReturnType<typeof openEditor>>;

/** Three sums in the street; only the first is in the outbox as the editor closes. */
async function typeSums({ first, second, third, setOnline }: Editor): Promise<void> {
  setOnline(false);
  // Leaving the first field sends its command, which stays pending without a network. The lane
  // takes nothing further meanwhile, so the other two sums remain drafts.
  for (const [place, row] of [first, second, third].entries())
    await typeAndLeave(fieldOf(row.id, "minimumTarget"), SUMS[place] ?? "");
  // Without this wait a caller could close the editor before the first command has reached the
  // outbox.
  await saysStatus(QUEUED);
}

/**
 * The first press does not close the editor while something is unsaved; the second confirms it.
 */
async function closeKeepingTheQueue(): Promise<void> {
  await press("close");
  await press("close-anyway");
  await expect.poll(isOpen).toBe(false);
}

const sumsOf = ({ first, second, third, savedRow }: Editor) =>
  Promise.all([first, second, third].map(async (row) => String((await savedRow(row)).targets.minimumMinor / 100)));

it("everything typed without a network arrives after the editor was closed, and is counted until then", async () => {
  const editor = await openEditor();
  await typeSums(editor);
  await closeKeepingTheQueue();
  // Two and not three: the first sum is already a queued command, so it is counted in the outbox
  // below and not here as well.
  await expect
    .poll(() => keptDrafts().map(({ details }) => details))
    .toEqual([`${editor.second.name}: план 5000`, `${editor.third.name}: план 4500`]);
  expect(await waitingEntries()).toHaveLength(1);
  editor.setOnline(true);
  await expect.poll(() => sumsOf(editor)).toEqual(SUMS);
  // Polled separately, since the server has the last sum a moment before its draft is cleared on
  // the device.
  await expect.poll(keptDrafts).toEqual([]);
  await editor.openPlan();
  await saysStatus(SAVED);
});

it("after a start it arrives without the plan being opened", async () => {
  const editor = await openEditor();
  await typeSums(editor);
  const reloaded = await mountEditor("manager", editor.server);
  await globals.sendKeptDayPlans();
  reloaded.setOnline(true);
  await expect.poll(() => sumsOf(editor)).toEqual(SUMS);
  // The plan is worked on behind a dialog that is never attached to the page.
  expect(isOpen()).toBe(false);
});

it("it takes the caret of nobody who is typing a sum of that very day", async () => {
  // The plan must be of the day that the today screen shows, or the two would not meet.
  const editor = await openEditor("manager", undefined, TEST_DATE);
  await typeSums(editor);
  const { setOnline } = await mountScreen("today", "manager", { server: editor.server });
  const takings = document.querySelector<HTMLInputElement>('#betaList [data-field="revenue"]');
  takings?.focus();
  await userEvent.keyboard("99000");
  await globals.sendKeptDayPlans();
  setOnline(true);
  await expect.poll(() => sumsOf(editor)).toEqual(SUMS);
  await expect.element(takings).toHaveFocus();
  await expect.poll(keptDrafts).toEqual([]);
});

it("a plan whose city was taken away says so, and the server is asked for it only once", async () => {
  const editor = await openEditor();
  await typeSums(editor);
  const { server } = editor;
  server.account("manager").cities = ["aksai"];
  const { setOnline } = await mountEditor("manager", server);
  const reads = () => server.switches.requests({ path: PLAN_PATH }).filter(({ query }) => query.includes(TOMORROW));
  const denied = () => reads().filter(({ status }) => status === 403).length;
  await globals.sendKeptDayPlans();
  // A refusal below 500 ends the loading loop, while other failures pause and try again.
  await expect.poll(denied).toBe(1);
  await expect
    .poll(() => keptDrafts().map(({ trouble }) => trouble))
    .toEqual(Array(2).fill("Нет доступа к городу Северогорск"));
  // Coming online is what would wake a paused retry, so a second request would show within this
  // second.
  setOnline(true);
  await sleep(1000);
  expect(denied()).toBe(1);
});

it("a colleague's change meanwhile is left to the person, with what they typed", async () => {
  const editor = await openEditor();
  const { colleague, first, second, savedRow } = editor;
  await typeSums(editor);
  await closeKeepingTheQueue();
  // 6000 against the typed 5000, so the second sum meets a row that is no longer its baseline.
  await colleague.patch(second.name, { minimumTargetMinor: 600_000 });
  editor.setOnline(true);
  // It is refused once, too, and goes on by itself.
  await expect.poll(async () => String((await savedRow(first)).targets.minimumMinor / 100)).toBe(SUMS[0]);
  // The first command has left, and the one entry remaining is the refused one. The lane stays
  // shut behind it, so the third sum cannot overtake.
  await expect.poll(async () => (await waitingEntries()).map(({ conflict }) => Boolean(conflict))).toEqual([true]);
  expect((await savedRow(second)).targets.minimumMinor).toBe(600_000);
  await globals.openDeviceQueue();
  await userEvent.click(
    page.getByRole("dialog", { name: "Очередь на устройстве" }).getByRole("button", { name: "Открыть" }).last(),
  );
  await expect.poll(() => document.querySelector<HTMLDialogElement>("#deviceQueueDialog")?.open).toBe(false);
  await shows("[data-dp-failure]", "План изменился в другом окне");
  // The field keeps the typed 5000 although the server holds 6000.
  expect(fieldOf(second.id, "minimumTarget").value).toBe("5000");
});

it("somebody added without a network has a row at once, and arrives with hours, point, sum and comment", async () => {
  const { colleague, setOnline, openPlan } = await openEditor();
  await press("focus-add");
  // The candidates have to be on screen before the network goes.
  await shows(".dp-add", "Кирилл Беляев");
  setOnline(false);
  for (const name of ["Кирилл Беляев", "Вера Зимина"]) {
    // The panel may have closed after the previous person was added.
    if (!textOf(".dp-add")) await press("focus-add");
    await userEvent.click(page.getByRole("button", { name: new RegExp(`${name}.*Добавить`) }));
    const start = page.getByLabelText(`${name}: начало`);
    await expect.element(start).toHaveFocus();
    await userEvent.keyboard("930");
    await userEvent.fill(page.getByLabelText(`${name}: точка`), "Причал");
    await userEvent.fill(page.getByLabelText(`${name}: план`), "4500");
    await userEvent.fill(page.getByLabelText(`${name}: комментарий`), "С зонтом");
  }
  setOnline(true);
  await saysStatus(SAVED);
  // Only "930" is typed: it is read as 09:30, and the end at 14:30 is filled in without being
  // entered.
  const planned = { plannedStartLocal: "09:30", plannedEndLocal: "14:30", locationName: "Причал", note: "С зонтом" };
  const rows = (await colleague.read()).roster.slice(-2);
  expect(rows).toMatchObject([planned, planned]);
  expect(rows.map(({ person, targets }) => [person.name, targets.minimumMinor])).toEqual([
    ["Кирилл Беляев", 450_000],
    ["Вера Зимина", 450_000],
  ]);
  // The row under the hands got its id without losing them.
  expect(document.activeElement).toBe(fieldOf(rows[1]?.id ?? "", "note"));
  find<HTMLElement>("[data-dp-close]").click();
  await expect.poll(isOpen).toBe(false);
  await openPlan();
  await saysStatus(SAVED);
});
