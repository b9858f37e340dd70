/*
 * Mounts the manager's today screen against the arena's fixture server and checks how the duel
 * banner reacts to a merge of server shifts. A first merge brings nothing new and must leave the
 * banner's DOM untouched; a second follows a check and must change the figures. The order matters,
 * since the observer has to be disconnected before the check is made.
 */
import { expect, test } from "vitest";
import { globals } from "../../../lib/globals";
import { GLEB, MARYA, openArena } from "../../../server/arena/arena.fixture";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find, PATIENTLY, textOf } from "../arena.fixture";

test("the workday's banner is left alone by a read without news, and follows a check", async () => {
  const far = openArena();
  const line = `.duel-line[data-key="${await far.pair(MARYA, GLEB)}"]`;
  await mountScreen("today", "manager", { server: far.server });
  await expect.poll(() => textOf(line), PATIENTLY).toMatch(/4 600 ₽.*2 750 ₽.*разрыв 1 850 ₽/);

  const touched: MutationRecord[] = [];
  // Changes on images themselves are left out, so an avatar's own updates do not count as a
  // redraw.
  const observer = new MutationObserver((records) =>
    touched.push(...records.filter(({ target }) => target.nodeName !== "IMG")),
  );
  observer.observe(find("#workdayDuelBanner"), {
    subtree: true,
    childList: true,
    attributes: true,
    characterData: true,
  });
  const before = globals.state.workdayDuels;
  await globals.mergeServerShifts(true);
  // A new object in the state proves that the read really replaced the duels; without this, an
  // untouched banner could just mean that nothing had arrived.
  expect(globals.state.workdayDuels).not.toBe(before);
  // Records still queued for the callback are taken as well, or a late change would be missed.
  expect([...touched, ...observer.takeRecords()]).toEqual([]);
  observer.disconnect();

  far.check("Глеб Орлов", 2000);
  await globals.mergeServerShifts(true);
  // The check of 2 000 lifts 2 750 to 4 750, which turns a gap of 1 850 into one of 150.
  await expect.poll(() => textOf(line), PATIENTLY).toMatch(/4 600 ₽.*4 750 ₽.*разрыв 150 ₽/);
});
