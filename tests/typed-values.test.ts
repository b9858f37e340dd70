// What a hand types into a filled field is what the field, and then the server, holds. Screens, tabs, dialogs and fields are
// found by looking, so a new one is tried here unasked.
import type { Page } from "@playwright/test";
import { sleep } from "../lib/async";
import { raiseCursor } from "../server/ground/live-cursor";
import { type App, expect, test } from "./support/app";
import { bare, fieldsOf, typeInto } from "./support/typed-fields";
import { routes } from "./support/views";
import { closeDialogs, lookAway, walk, watchTraffic } from "./support/walk";

/** Its form is one section of another screen. */
const SHUT = ["goals"];

interface Held {
  address: string;
  shown: string;
  text: string;
}

/** The bodies of what the page has written. */
function watchWrites(page: Page): string[] {
  const bodies: string[] = [];
  page.on("request", (request) => request.method() !== "GET" && bodies.push(request.postData() ?? ""));
  return bodies;
}

/** A number as a whole value, in roubles or in kopecks. One digit is in every write. */
function hasSent(bodies: readonly string[], text: string): boolean {
  if (!/^\d+$/.test(text)) return bodies.some((body) => body.includes(text));
  return text.length > 1 && bodies.some((body) => new RegExp(`[:"]${text}(00)?[",}]`).test(body));
}

/** What may happen between the first digit of a slow hand and the next. */
const MEANWHILE: ((app: App, page: Page) => unknown)[] = [
  // A colleague's check, and a colleague's change of something in every city.
  ({ switches }) => switches.deliverCheck({ employee: "Вера Зимина", amount: 700 }),
  ({ world }) => raiseCursor(world, null),
  (_, page) => page.evaluate(lookAway),
  async (_, page) => {
    await page.context().setOffline(true);
    await page.context().setOffline(false);
  },
];

/** Runs in the page. */
function pressSave(): void {
  const root = [...document.querySelectorAll("dialog[open]")].at(-1) ?? document.querySelector("main.screens, main");
  for (const form of root?.querySelectorAll("form") ?? [])
    if (form.checkVisibility() && form.querySelector("[type=submit], button:not([type])")) form.requestSubmit();
}

const PARTS = 4;

for (let part = 0; part < PARTS; part++) {
  test(`what is typed into a filled field takes the old text's place and is what colleagues see, ${part + 1} of ${PARTS}`, async ({
    app,
  }) => {
    test.slow();
    // A field that still slides in would be missed.
    app.account("owner").prefs = { "tk:prefs": JSON.stringify({ lessMotion: true }) };
    // Either width is the first in half of the parts: what it has typed is looked up on the other.
    const devices = [
      await app.open("owner", { phone: part % 2 > 0 }),
      await app.open("owner", { phone: part % 2 === 0 }),
    ];
    const kinds = devices.map(() => new Set<string>());
    const writes = devices.map(watchWrites);
    const settled = new Map(devices.map((page) => [page, watchTraffic(page)]));

    async function meanwhile(page: Page): Promise<void> {
      for (const happen of MEANWHILE) {
        await happen(app, page);
        await settled.get(page)?.();
      }
      // A question that one of these has raised comes a moment later, under the hand.
      await sleep(1000);
    }

    /**
     * Those of the joined numbers that reach the server as a number, also by the button of a form. It refuses what comes so,
     * for the next screens need the world as it is.
     */
    async function sentAsNumbers(page: Page, joined: readonly string[]): Promise<string[]> {
      const refusal = app.switches.refuse({ method: "WRITE", login: "owner" }, 422);
      await page.evaluate(pressSave);
      await settled.get(page)?.();
      await closeDialogs(page);
      refusal.off();
      const sent = app.switches.requests({ method: "WRITE" }).map(({ body }) => JSON.stringify(body));
      return joined.filter((text) => sent.some((body) => new RegExp(`[:[]${text}(00)?[,}\\]]`).test(body)));
    }

    for (const route of routes.filter((name, index) => index % PARTS === part && !SHUT.includes(name))) {
      const held = new Map<string, Held[]>();
      for (const [index, page] of devices.entries()) {
        const own = new Set<string>();
        await walk(page, route, async (view) => {
          const fields = await fieldsOf(page);
          const joined: string[] = [];
          for (const { address, shown, text } of index ? (held.get(view) ?? []) : []) {
            if (own.has(address) || !hasSent(writes[0] ?? [], text)) continue;
            if (!fields.some((field) => field.address === address)) continue;
            const seen = async () => bare((await fieldsOf(page, address))[0]?.value);
            await expect.soft.poll(seen, `${view}: ${address}`).toBe(bare(shown));
          }
          for (const field of fields) {
            if (kinds[index]?.has(field.kind)) continue;
            kinds[index]?.add(field.kind);
            own.add(field.address);
            const { texts, faults, ...typed } = await typeInto(page, field, index ? undefined : meanwhile);
            joined.push(...typed.joined);
            expect.soft(faults, `${view}: ${field.kind}`).toEqual([]);
            const [left] = await fieldsOf(page, field.address);
            // An empty one may only put what is typed into a list.
            const one = left?.savesItself &&
              field.value && { address: field.address, shown: left.value, text: texts.at(-1) ?? "" };
            if (one) held.set(view, [...(held.get(view) ?? []), one]);
          }
          const wrong = joined.length > 0 ? await sentAsNumbers(page, joined) : [];
          expect.soft(wrong, `${view}: a number that was typed behind another one`).toEqual([]);
        });
      }
    }
  });
}
