/*
 * Runs contact edits through the real offline layer against an in-process server whose two profile
 * routes share one object. `openContacts` reads the profile while online, cuts the network and
 * hands back the means to edit and reconnect. The first test follows an edit to the server and
 * back into the saved copy, the second an edit that meets a conflict.
 */
import { expect, test } from "vitest";
import type { OwnContacts } from "../../../contracts/own-offline";
import { asText } from "../../../lib/parse";
import { ownReceipt } from "../../../server/ground/offline/receipts";
import { read, write } from "../../../server/ground/route";
import { startInProcess } from "../../../server/in-process";
import { cabinetRead, cabinetWrite } from "../../../server/portal/photographer";
import { mountScreen } from "../../../tests/support/mount-screen";

/** A profile that is nothing but its contacts, read once; then the network goes. */
async function openContacts() {
  // Both routes and the baseline use this very object, so a test that changes it plays an edit
  // made elsewhere.
  const contacts: OwnContacts = { full_name: "Анна Ветрова", telegram: "@anna", vk_user_id: 7 };
  const routes = [
    read("GET /api/my/profile", {
      ...cabinetRead,
      reply: ({ account }, { city, employee: { id } }) => {
        const owner = { employeeId: id, city: city.code, accountPrincipal: `a:${account.accountId}` };
        const offlineProfile = { protocol: 1, capability: "profile.contacts", ...owner, expectedCurrent: contacts };
        return { ok: true, employee: { id, ...contacts }, offlineProfile };
      },
    }),
    write("POST /api/my/profile", {
      ...cabinetWrite,
      // An edit that leaves `telegram` out keeps the server's present value.
      apply({ input: { full_name, telegram = contacts.telegram } }, { employee: { id } }) {
        Object.assign(contacts, { full_name: asText(full_name), telegram });
        return { ok: true, employee: { id, ...contacts } };
      },
      offline: {
        protocol: 1,
        name: "profile.contacts",
        entityKey: () => "contacts",
        baseline: () => contacts,
        conflictCode: "PROFILE_CONFLICT",
        receipt: ownReceipt(),
      },
    }),
  ];
  const { setOnline } = await mountScreen("offline.own", "photographer", {
    server: startInProcess({ extra: { routes } }),
  });
  const pwa = globalThis.TarkelPWA;
  if (!pwa) throw new Error("The page has no offline layer");
  await pwa.readOwn("profile");
  setOnline(false);
  // The spaces are uneven on purpose: both tests expect `Анна Морская` in the end. `fields` comes
  // last, so it can replace the name as well.
  const edit = (fields: object) => pwa.enqueueOwn("profile-edit", { full_name: " Анна   Морская ", ...fields });
  return { contacts, pwa, setOnline, edit };
}

test("one sound contact edit waits at a time, arrives, and renews the device's copy", async () => {
  const { contacts, pwa, setOnline, edit } = await openContacts();
  await expect(edit({ telegram: " @@ " })).rejects.toThrow("Укажите Telegram после @");
  await expect(edit({ vk_user_id: null })).rejects.toThrow("Изменение VK");
  // The refused edits must leave nothing in the queue, or the sound one below would be turned away
  // as a second.
  await expect(edit({ full_name: "Анна" })).rejects.toThrow("нельзя безопасно сохранить");
  await edit({ telegram: " @@ sea " });
  await expect(edit({})).rejects.toThrow("уже ожидает отправки");
  setOnline(true);
  // Polled because sending and the renewal of the copy both happen after the network returns.
  const kept = async () => (await pwa.savedOwn("profile"))?.value.employee.full_name;
  await expect.poll(kept).toBe("Анна Морская");
  expect(contacts).toEqual({ full_name: "Анна Морская", telegram: "@sea", vk_user_id: 7 });
});

test("only an edit that met other contacts goes back into a draft", async () => {
  const { contacts, pwa, setOnline, edit } = await openContacts();
  // Still offline, the edit has met no conflict, so it is not recovered and stays in the queue.
  expect(await pwa.recoverOwnProfile(await edit({}))).toBe(false);
  contacts.telegram = "@other";
  setOnline(true);
  await expect.poll(pwa.queuedEntries).toMatchObject([{ conflict: { code: "PROFILE_CONFLICT" } }]);
  for (const failed of await pwa.queuedEntries()) await pwa.recoverOwnProfile(failed);
  expect(await pwa.queuedEntries()).toEqual([]);
  const draft = await pwa.snapshotRow(`own-draft|${pwa.ownScope()}|profile`);
  expect(draft?.fields).toMatchObject({ full_name: "Анна Морская", telegram: "" });
});
