/*
 * Checks that what is on screen fits and stays in place, on devices from a small phone to a
 * laptop. The first tests walk through the routes, menus and dialogs and let layoutFaults judge
 * each; later ones measure the top bar themselves, by the edges of its parts or by its height.
 * Nearly every measurement is polled, since the layout settles some time after a route or a width
 * has changed. The last test asks the browser which fonts drew a line of rare letters.
 */
import type { Page } from "@playwright/test";
import { ROUTES } from "../shell/routing/routes";
import { expect, test } from "./support/app";
import { layoutFaults } from "./support/layout";

/** Nobody is shown the goals. */
const SCREENS = Object.entries(ROUTES).filter(([route]) => route !== "goals");

/**
 * A device without a size keeps the viewport that the app opened it with. The preferences are
 * stored before the start, so the first drawing already follows them.
 */
const DEVICES = [
  { name: "a laptop", phone: false, prefs: {} },
  { name: "a tablet", phone: false, size: { width: 820, height: 1100 }, prefs: { theme: "light" } },
  { name: "a phone", phone: true, prefs: { theme: "light" } },
  {
    name: "a small phone with large text",
    phone: true,
    size: { width: 360, height: 640 },
    prefs: { fontScale: "large" },
  },
];

/** One control for each kind (yes or no, a text, the reason of a protected change), and what may fold it away. */
const QUESTIONS = [
  ["approvals", "[data-apvb-approve-all]", ".view-more"],
  ["documents", "[data-qlink-add]", "[data-qlinks-toggle]"],
  ["finance", "[data-action=delete]", ".card-fold"],
] as const;

/** Its data, not its loading state, are what has to fit. */
async function loaded(page: Page): Promise<void> {
  // Both checks look at visible elements alone, so a skeleton on a hidden page does not hold up
  // the one being measured.
  await expect(page.locator("main.screens .skeleton-wrap:visible")).toHaveCount(0);
  await expect(page.locator(".view-bar-status:visible", { hasText: /^\s*(Загру|Обновляю)/ })).toHaveCount(0);
}

/**
 * A soft expectation notes the fault and lets the test go on, so one run tells of every screen
 * that does not fit. The label says which.
 */
async function expectSound(page: Page, what: string): Promise<void> {
  await expect.soft.poll(() => layoutFaults(page), what).toEqual([]);
}

for (const { name, phone, size, prefs } of DEVICES) {
  test(`every screen, the menus and the dialogs fit ${name}`, async ({ app }) => {
    // Triples the time allowed, as one test goes through all the screens.
    test.slow();
    const page = await app.open("owner", {
      phone,
      storage: { "tk:prefs": JSON.stringify({ ...prefs, lessMotion: true }) },
    });
    if (size) await page.setViewportSize(size);

    for (const [route, entry] of SCREENS) {
      // Changing the hash moves between routes without loading the page again.
      await page.evaluate((next) => location.assign(`#${next}`), route);
      await expect(page.locator("body")).toHaveAttribute("data-mono-route", route);
      // The body names the route and the id names the page that serves it. Both are awaited, or
      // the previous screen could be measured under the new name.
      await expect(page.locator("[data-route-page]:visible")).toHaveId(`${entry.page}Page`);
      if (route === "today") await expect(page.locator("#betaList .beta-row").first()).toBeVisible();
      if (route === "home") await expect(page.locator(".weather-verdict")).toBeVisible();
      await loaded(page);
      await expectSound(page, route);
    }

    await page.goto("/#settings");
    await page.getByRole("tab", { name: "Оформление" }).click();
    await expect(page.locator("[data-mobile-nav-card]")).toBeVisible();
    await expectSound(page, "the look's settings");

    await page.locator("#citySwitcherButton").click();
    await expectSound(page, "the city list");
    await page.keyboard.press("Escape");
    // On a phone the profile button is reached through the "more" menu.
    if (phone) await page.locator("[data-mobile-more]").click();
    await page.locator("#profileButton").click();
    await expectSound(page, "the profile menu");

    for (const [route, control, fold] of QUESTIONS) {
      await page.goto(`/#${route}`);
      // A phone's menu is still open.
      await page.reload();
      // The control is either in sight or folded away, and which of the two is not known
      // beforehand. Both may be visible at once, hence the first() on the pair, as an expectation
      // refuses a locator with two matches.
      const [asked, folds] = [page.locator(control).first(), page.locator(fold).locator("visible=true").first()];
      await expect(asked.or(folds).first()).toBeVisible();
      await loaded(page);
      // isVisible answers at once and does not wait, so it may be asked only after the screen has
      // loaded.
      if (!(await asked.isVisible())) await folds.click();
      await asked.click();
      await expect(page.locator("dialog[open]")).toBeVisible();
      await expectSound(page, `a question of ${route}`);
      // Cancelling leaves the data as it was for the questions that follow.
      await page.getByRole("button", { name: "Отмена" }).click();
    }
  });
}

/** From left to right, how far each part of the top bar reaches. */
function topbarParts(): { name: string; left: number; right: number }[] {
  // This function runs inside the page, so it can use the DOM but nothing else from this module.
  const parts = [
    ...document.querySelectorAll(".topbar :is(button, .route-title, .city-time, [data-pwa-connection-cloud])"),
  ];
  return parts
    .filter((part) => part.checkVisibility() && part.getBoundingClientRect().width > 1)
    .map((part) => {
      // Rounding forgives a fraction of a pixel: a part that ends at 100.4 and one that starts at
      // 100.3 both get 100 and do not overlap.
      const { left, right } = part.getBoundingClientRect();
      return { name: part.id || part.className.toString(), left: Math.round(left), right: Math.round(right) };
    });
}

test("no part of a phone's top bar covers another, down to the smallest phone", async ({ app }) => {
  const page = await app.open("owner", { phone: true });
  for (const route of ["today", "settings"]) {
    await page.evaluate((next) => location.assign(`#${next}`), route);
    await expect(page.locator("#teamChatDockLauncher")).toBeVisible();
    for (const width of [390, 360, 320]) {
      await page.setViewportSize({ width, height: 640 });
      const covered = async () => {
        const parts = await page.evaluate(topbarParts);
        // The parts are told apart by their id or class: the city and the title are words, the
        // rest are icons.
        const icons = parts.filter(({ name }) => !/city|routeTitle/.test(name));
        const words = parts.filter((part) => !icons.includes(part));
        // Until both words are drawn the parts themselves are returned. That list is not the empty
        // one expected, so the poll goes on.
        if (words.length < 2) return parts;
        // Two spans overlap when each starts before the other ends. A word from 60 to 200 and an
        // icon from 190 to 230 are reported, while an icon that starts at 200 merely touches.
        return words.flatMap((word) =>
          icons
            .filter(({ left, right }) => left < word.right && word.left < right)
            .map(({ name }) => `${name} on ${word.name}`),
        );
      };
      await expect.poll(covered, `${route}, ${width} px`).toEqual([]);
    }
  }
});

test("on a tablet a hidden block is brought back in the editor, wherever its button stands", async ({ app }) => {
  const page = await app.open("owner");
  await page.setViewportSize({ width: 800, height: 1000 });
  // Each editor is given by the common beginning of two ids, that of its button (Btn) and that of
  // its list (Pop).
  for (const [route, editor] of [
    ["payroll", "#payrollBlocks"],
    ["shifts", "#sfbStrip"],
    ["finance", "#finbStrip"],
    ["points", "#pbStrip"],
  ] as const) {
    await page.goto(`/#${route}`);
    await expect(page.locator("body")).toHaveAttribute("data-mono-route", route);
    await page.locator(".view-more:not([open]) > summary:visible").click();
    await page.locator(`${editor}Btn`).click();
    const block = page.locator(`${editor}Pop [data-rblock-key]`).first();
    // Hiding the block must leave its checkbox within reach, since the next line has to tick it
    // again.
    await block.setChecked(false);
    await block.setChecked(true);
  }
});

test("the chat's button, which comes late, moves no other button of the top bar", async ({ app }) => {
  for (const [login, phone] of [
    ["manager", true],
    ["manager", false],
    ["photographer", true],
  ] as const) {
    const page = await app.open(login, { phone });
    const launcher = page.locator("#teamChatDockLauncher");
    await expect(launcher).toBeVisible();
    const others = page.locator("#cmdkTrigger:visible, #notifButton:visible, [data-bug-report]:visible");
    const places = () => others.evaluateAll((buttons) => buttons.map((button) => button.getBoundingClientRect().left));
    const beside = await places();
    // Two empty lists would be equal, so there must be buttons to compare.
    expect(beside).not.toEqual([]);
    // Taking the launcher out gives the bar as it is before the launcher comes, without having to
    // catch that moment.
    await launcher.evaluate((button) => button.remove());
    // The page reacts to the removal a little later. Measured before the class is gone, the bar
    // could still have its old layout.
    await expect(page.locator("body")).not.toHaveClass(/has-chat-launcher/);
    expect(await places(), login).toEqual(beside);
  }
});

test("beside colleagues' faces the top bar stays one line, and opening the chat moves nothing in it", async ({
  app,
}) => {
  // These four stay open, and theirs are the four faces that the owner's bar must show below.
  for (const login of ["manager", "regional", "director", "admin"]) await app.open(login, { route: "today" });
  const page = await app.open("owner", { route: "today" });
  // The height in lines of 60 pixels: anything from 30 to 89 gives 1, and a bar that wraps to 120
  // gives 2.
  const lines = () => page.locator(".topbar").evaluate((bar) => Math.round(bar.getBoundingClientRect().height / 60));
  for (const route of ["today", "duels", "integrity"]) {
    await page.evaluate((next) => location.assign(`#${next}`), route);
    await expect(page.locator("body")).toHaveAttribute("data-mono-route", route);
    await expect(page.locator("#presenceStack .avatar")).toHaveCount(4);
    await expect(page.locator("#teamChatDockLauncher")).toBeVisible();
    for (const width of [768, 901, 1101, 1280]) {
      await page.setViewportSize({ width, height: 720 });
      await expect.poll(lines, `${route}, ${width} px`).toBe(1);
    }
  }

  // Taken at 1280 pixels, the last width of the loop, and compared once the chat is open.
  const bell = async () => (await page.locator("#notif").boundingBox())?.x;
  const before = await bell();
  await page.locator("#teamChatDockLauncher").click();
  await expect(page.locator("#teamChatDock")).toBeVisible();
  expect(await bell()).toBe(before);
});

for (const phone of [false, true]) {
  test(`the sign-in pages fit ${phone ? "a phone" : "a laptop"}, and the password can be looked at`, async ({
    app,
  }) => {
    // Without a login the device is not signed in, so the form itself can be tested.
    const page = await app.device(undefined, { phone });
    await page.goto("/login");
    await page.getByLabel("Логин").fill("manager");
    await page.locator("#password").fill("demo");
    await page.getByRole("button", { name: "Показать пароль" }).click();
    await expect(page.locator("#password")).toHaveAttribute("type", "text");
    await expectSound(page, "sign-in");

    // The name must match exactly, as by default a button whose name merely contains the word
    // would match too.
    await page.getByRole("button", { name: "Войти", exact: true }).click();
    await page.waitForURL(/#summary$/);
    await page.goto("/account/password");
    await expectSound(page, "password");
  });
}

test("the font itself draws Russian, Kazakh, Belarusian and the money signs", async ({ app }) => {
  const page = await app.device();
  await page.goto("/login");
  await page.locator("h1").evaluate(async (title) => {
    title.textContent = "Ёж ӘәҒғҚқҢңӨөҰұҮүҺһІі Ўў №1 −2 «₽₸» — Tarkel…";
    // Given the text, the browser loads those files of the font that cover its characters. The
    // frame awaited next lets the title be drawn with them.
    await document.fonts.load('600 1em "Golos Text"', title.textContent);
    await new Promise(requestAnimationFrame);
  });
  // The inspector's protocol is offered by Chromium alone, so this test needs that browser.
  const inspector = await page.context().newCDPSession(page);
  // Asking for the document also switches on the DOM part of the protocol, which CSS.enable
  // requires.
  const { root } = await inspector.send("DOM.getDocument");
  await inspector.send("CSS.enable");
  const { nodeId } = await inspector.send("DOM.querySelector", { nodeId: root.nodeId, selector: "h1" });
  const areOurs = async () => {
    const { fonts } = await inspector.send("CSS.getPlatformFontsForNode", { nodeId });
    // One flag for each kind of font in use: [true] means that a loaded font drew every character.
    // A single character taken from a system font adds false.
    return [...new Set(fonts.map(({ isCustomFont }) => isCustomFont))];
  };
  await expect.poll(areOurs).toEqual([true]);
});
