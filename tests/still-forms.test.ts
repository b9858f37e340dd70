// A form can be used before all of its answers have come, so what they bring moves no field or button from under a hand. Dialogs are found
// by pressing, so a new one is tried here unasked.
import { expect, test } from "./support/app";
import { routes } from "./support/views";
import { walk } from "./support/walk";

/** Longer than a dialog needs to open. */
const LATE_MS = 300;
/** Its form is one section of another screen. */
const SHUT = ["goals"];

/** Runs in the page: notes whatever moves in the open dialog. Only the buttons at its foot may, downwards, as what stands above them grows. */
function watchPlaces(): void {
  const moved: string[] = [];
  const places = new Map<string, number>();
  let shown: Element | undefined;

  function look(): void {
    const dialog = [...document.querySelectorAll("dialog[open]")].at(-1);
    if (dialog !== shown) places.clear();
    shown = dialog;
    if (!dialog) return;
    const seen = new Set<string>();
    for (const control of dialog.querySelectorAll<HTMLElement>("a[href], button, input, select, summary, textarea")) {
      const { top, bottom, height } = control.getBoundingClientRect();
      const label = control.ariaLabel ?? control.closest("label")?.textContent ?? control.textContent;
      const name = `${control.tagName} «${label.trim().slice(0, 30)}» ${control.getAttribute("name") ?? ""}`;
      if (!height || bottom < 0 || top > innerHeight || seen.has(name)) continue;
      seen.add(name);
      const by = top - (places.get(name) ?? top);
      const isFoot = control.closest(".actions, .editor-foot") !== null;
      if (by < -4 || (by > 4 && !isFoot)) moved.push(`${name} by ${Math.round(by)} px`);
      places.set(name, top);
    }
  }

  setInterval(look, 30);
  Object.assign(window, { movedInDialog: () => moved.splice(0) });
}

const PARTS = 2;

for (const phone of [false, true])
  for (let part = 0; part < PARTS; part++) {
    test(`late answers move nothing in an open dialog, ${phone ? "phone" : "laptop"}, ${part + 1} of ${PARTS}`, async ({
      app,
    }) => {
      test.slow();
      app.expectError(/status of 4\d\d/);
      const page = await app.open("owner", { phone });
      // A dialog that rises moves by itself.
      await page.emulateMedia({ reducedMotion: "reduce" });
      await page.evaluate(watchPlaces);
      app.switches.delayReply({ path: /^\/api\// }, LATE_MS);
      let dialogs = 0;
      for (const route of routes.filter((name, index) => index % PARTS === part && !SHUT.includes(name)))
        await walk(page, route, async (view) => {
          dialogs += await page.locator("dialog[open]").count();
          const moved = await page.evaluate(() => Reflect.get(window, "movedInDialog")());
          expect.soft(moved, view).toEqual([]);
        });
      // What opens no dialog proves nothing.
      expect(dialogs).toBeGreaterThan(5);
    });
  }
