/*
 * Checks that the sign-in page lists unsent checks from both places that hold them: the outbox
 * database and the intents in local storage. Each test builds a page with just the empty block,
 * removes the outbox, stores its own records, and reads the list items that tellUnsent draws.
 */
import { expect, onTestFinished, test } from "vitest";
import { OUTBOX_DATABASE, OUTBOX_STORE } from "../../lib/domain/outbox-place";
import { CHECK_INTENTS, SALE_INTENTS } from "../../lib/domain/unsent-sales";
import { tellUnsent } from "./unsent-checks";

/** 08:12 in Novosibirsk: by Moscow's clock it would still be the old year's last night, and be entered there. */
const MADE_AT = "2027-01-01T01:12:00Z";

/** Other files of tests share the device, and the app adds no store to an outbox that is already there. */
const removeOutbox = () =>
  new Promise<void>((resolve) => {
    // Deleting a database that does not exist succeeds too. One that is still open holds the
    // deletion up until it is closed.
    indexedDB.deleteDatabase(OUTBOX_DATABASE).onsuccess = () => resolve();
  });

test("a check of a city that the page does not know is told by the phone's own clock", async () => {
  document.body.innerHTML = `<div id="unsentChecks" hidden></div>`;
  await removeOutbox();
  onTestFinished(removeOutbox);
  const opening = indexedDB.open(OUTBOX_DATABASE, 1);
  // Fires only because the database was removed before: the store can be created in no other
  // event.
  opening.onupgradeneeded = () => opening.result.createObjectStore(OUTBOX_STORE, { keyPath: "id" });
  await new Promise((resolve) => opening.addEventListener("success", resolve));
  const adding = opening.result.transaction(OUTBOX_STORE, "readwrite");
  const body = { amount: 650, expected_city: "novy", source_event_at: MADE_AT };
  adding.objectStore(OUTBOX_STORE).add({ id: 1, body, meta: { kind: "check" } });
  // The record is committed only at this point, and tellUnsent reads through a connection of its
  // own.
  await new Promise((resolve) => adding.addEventListener("complete", resolve));
  opening.result.close();

  tellUnsent();
  // No time zone is given, so this is the device's own, as in the page's text for an unknown city.
  const time = new Date(MADE_AT).toLocaleTimeString("ru-RU", { hour: "2-digit", minute: "2-digit" });
  await expect.poll(() => document.querySelector("#unsentChecks li")?.textContent).toContain(time);
});

test("what was on its way as the sign-in ended is told", async () => {
  document.body.innerHTML = `<div id="unsentChecks" hidden></div>`;
  await removeOutbox();
  onTestFinished(() => localStorage.clear());
  const made = { expected_city: "severogorsk", source_event_at: MADE_AT };
  const sent = "emp:1";
  // Neither key is in the outbox, so both records count as interrupted. The check brings its
  // amount; the sale has none, and its 50,000 minor units make 500.
  localStorage.setItem(CHECK_INTENTS + sent, JSON.stringify({ ...made, amount: 771, client_key: "a" }));
  localStorage.setItem(
    SALE_INTENTS + sent,
    JSON.stringify({ ...made, items: [{ line_total_minor: 50_000 }], key: "c" }),
  );
  await tellUnsent();
  const told = [...document.querySelectorAll("#unsentChecks li")].map(({ textContent }) => textContent);
  expect(told).toEqual([expect.stringMatching(/^771\s₽/), expect.stringMatching(/^500\s₽/)]);
});
