/*
 * Makes a thousand checks without a network and counts what reaches the server while the browser
 * is killed and started again on the same profile. Three go through the form, and the other 997
 * are copied from a waiting one into the page's outbox. After each kill the queue has only what
 * the profile kept on disk. The server's stored day is compared by key and amount, then the sums
 * shown to the photographer and the manager.
 */
import type { Page } from "@playwright/test";
import { asText } from "../lib/parse";
import { type App, expect, test } from "./support/app";
import { openWorkday, storedDay, takingsOf } from "./support/business-day";
import { kill, startOnDisk } from "./support/killed-browser";

const COUNT = 1000;
/**
 * These fill the first three places of the amounts. The rest run from 1003 to 1999, so no typed
 * amount comes twice.
 */
const TYPED = [700, 800, 900];
/** All different, so that one in another's place would change the sums. */
const amounts = Array.from({ length: COUNT }, (_, place) => TYPED[place] ?? 1000 + place);

/**
 * Checks without an entry drop out through the empty array.
 */
const arrived = (app: App) => storedDay(app).checks.flatMap(({ entry }) => entry ?? []);

async function openChecks(app: App, profile: string): Promise<Page> {
  const page = await startOnDisk(app, profile, "portal", "photographer");
  await page.locator("#portalTabs").getByRole("button", { name: "Чеки" }).click();
  return page;
}

async function punch(page: Page, amount: number): Promise<void> {
  await page.locator("#checkAddBtn").click();
  // Typing goes to whatever has the focus, so it waits until the form stands open and empty.
  await expect(page.locator("#checkAmountInput")).toHaveValue("");
  await page.keyboard.type(String(amount));
  await page.keyboard.press("Enter");
  await expect(page.locator("#checkDialog")).toBeHidden();
}

/** What the form does with a check that gets no answer, without the typing. Answers the keys of all that wait. */
async function punchRest(page: Page, rest: number[]): Promise<string[]> {
  const keys = await page.evaluate(async (values) => {
    const outbox = TarkelPWA;
    // One typed check must already wait, as its path, body and meta are the pattern for the rest.
    const [typed] = (await outbox?.queuedEntries()) ?? [];
    if (!outbox || !typed) throw new Error("no check waits");
    const { path, body, meta } = typed;
    await outbox.holdQueue(async () => {
      for (const amount of values) {
        // The key has to be new, or every copy would carry that of the check it was made from.
        await outbox.queueWrite(path, { ...body, amount, client_key: crypto.randomUUID() }, { ...meta, amount });
      }
    });
    return (await outbox.queuedEntries()).map((entry) => entry.body.client_key);
  }, rest);
  return keys.map(asText);
}

test("a thousand checks made without a network arrive once each, though the browser is killed twice as they leave", async ({
  app,
}, info) => {
  test.setTimeout(600_000);
  const sent = { timeout: 240_000 };
  const profile = info.outputPath("profile");
  const offline = await openChecks(app, profile);
  await expect(offline.locator("#checkShiftTotal")).toHaveText(/11\s400\s₽/);
  await offline.context().setOffline(true);
  for (const amount of TYPED) await punch(offline, amount);
  const keys = await punchRest(offline, amounts.slice(TYPED.length));
  expect(new Set(keys).size).toBe(COUNT);
  await offline.context().setOffline(false);

  // More than 250 have arrived but the wait ends far from 1000, so the kill falls amid the
  // sending. The second one comes after 500.
  await expect.poll(() => arrived(app).length, sent).toBeGreaterThan(COUNT / 4);
  await kill(offline.context());
  const again = await openChecks(app, profile);
  await expect.poll(() => arrived(app).length, sent).toBeGreaterThan(COUNT / 2);
  await kill(again.context());

  const page = await openChecks(app, profile);
  try {
    await expect.poll(() => arrived(app).length, sent).toBe(COUNT);
    // arrayContaining alone would allow extras. Together with the length of 1000 and 1000
    // different keys it means that each arrived exactly once.
    expect(arrived(app).map(({ clientKey }) => clientKey)).toEqual(expect.arrayContaining(keys));
    expect(arrived(app).map(({ amount }) => amount)).toEqual(expect.arrayContaining(amounts));
    // 2400 typed, 1,496,497 for the rest and the 11,400 shown at the start make 1,510,297.
    const total = amounts.reduce((sum, amount) => sum + amount, 11_400);
    // The Russian format parts thousands with a no-break space; the pattern accepts any blank
    // there, or none.
    const shown = RegExp(total.toLocaleString("ru-RU").replace(/\s/g, "\\s?"));
    await expect(page.locator("#checkShiftTotal")).toHaveText(shown);
    await expect(page.locator(".own-check.is-waiting")).toHaveCount(0);
    const manager = await openWorkday(app, "manager");
    await expect(takingsOf(manager, "Анна Ветрова")).toHaveValue(shown);
  } finally {
    await page.context().close();
  }
});
