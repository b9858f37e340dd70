/*
 * Runs the motion runtime in a real browser on small pages and compares the events it announces
 * with the expected ones. A scene fills the body, settles a first route and hands back tools:
 * repaint swaps markup, and played waits a few frames, then returns the events heard since the
 * last call, in order. Tests therefore alternate a change with a played, where an empty string
 * means that none of the known events came. The document and the stubbed media query are shared,
 * so each scene sets up both again.
 */
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { createMotion } from ".";
import { EFFECTS } from "./effects";

const ROUTES = { today: { page: "today" }, team: { page: "team" } };
/**
 * A set, because a name that two effects shared would otherwise get two listeners and be heard
 * twice.
 */
const EVENTS = new Set([...Object.values(EFFECTS).map(({ event }) => event), "tarkel:motion-reveal"]);
const cleanUps: (() => void)[] = [];

afterEach(() => {
  // Emptying the list as it is read keeps a finished scene from being stopped again after the next
  // test.
  for (const cleanUp of cleanUps.splice(0)) cleanUp();
});

function scene(content: string, reducedMotion = false) {
  const preference = Object.assign(new EventTarget(), { matches: reducedMotion });
  // Taken before the stub replaces it: looked up inside the stub, the name would lead back to the
  // stub without end.
  const realQuery = matchMedia.bind(window);
  vi.stubGlobal("matchMedia", (query: string) => (query.includes("reduced-motion") ? preference : realQuery(query)));
  document.body.className = "";
  document.body.innerHTML = `<main data-route-page="today" id="page">${content}</main><main data-route-page="team">Команда</main>
    <b id="notifBadge" data-motion-badge>1</b><dialog>Окно</dialog><div id="portalRoot"><p data-portal-view="day">День</p><p data-portal-view="photos" hidden>Фото</p></div>`;
  const state = { route: "today", portalMode: false, portalTab: "" };
  const motion = createMotion({ state, ROUTES });
  motion.onRouteSettled("today");

  const heard: string[] = [];
  const listening = new AbortController();
  // The controller itself serves as the options object, since it has a signal property; aborting
  // it removes these listeners. The slice cuts "tarkel:", so "tarkel:kpi-motion" is heard as
  // "kpi-motion".
  for (const type of EVENTS) document.addEventListener(type, () => heard.push(type.slice(7)), listening);
  cleanUps.push(motion.stop, () => listening.abort());

  /** One frame reads the changes, the next plays them; a reveal also waits for its observer. */
  async function played(): Promise<string> {
    for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame);
    return heard.splice(0).join(" ");
  }
  // Object.assign runs the innerHTML setter, so the children become new elements even when the
  // markup is the same.
  const repaint = (markup: string, selector = "#page") =>
    Object.assign(document.querySelector(selector) ?? {}, { innerHTML: markup });
  return { state, motion, preference, played, repaint };
}

const kpi = (text: string) => `<p><b class="figure">${text}</b></p>`;
/**
 * A row's position is its key, which outlives its element. From ("1", "2") to ("1", "3", "4"), row
 * 0 is unchanged, row 1 has another cell and row 2 is new: one cell effect, one row effect.
 */
const table = (...rows: string[]) =>
  `<table>${rows.map((cell, id) => `<tr data-motion-row="${id}" data-row-id="${id}"><td data-motion-cell>${cell}</td></tr>`).join("")}</table>`;

test.each([
  ["another amount in a new element", kpi("100 ₽"), kpi("200 ₽"), "kpi-motion"],
  ["the same amount", kpi("100 ₽"), kpi(" 100  ₽"), ""],
  ["a word for a dash", kpi("—"), kpi("нет"), ""],
  ["an opted-out amount", kpi("1"), `<div data-motion="off">${kpi("2")}</div>`, ""],
  ["a changed cell and a new row", table("1", "2"), table("1", "3", "4"), "cell-motion row-motion"],
  ["content for a skeleton", '<i class="skeleton-wrap"></i>', "<p>Готово</p>", "skeleton-motion"],
  ["a field's error", "", '<label><input><i class="field-error">Пусто</i></label>', "error-motion"],
  ["nested items", "", '<div id="a" data-motion-item><p id="b" data-motion-item>Карточка</p></div>', "motion-reveal"],
])("a repaint with %s", async (_what, before, after, effects) => {
  const { played, repaint } = scene(before);
  repaint(after);
  expect(await played()).toBe(effects);
  // The same content in new elements must stay silent. The replacement matters to the field's
  // error alone, which it takes away; the other cases do not contain that class.
  repaint(after.replace("field-error", ""));
  expect(await played()).toBe("");
  // Polled, because classes go by timer or at an animation's end, which may be later than the
  // frames waited for above.
  await expect.poll(() => document.querySelector('main [class*="motion-"]')).toBeNull();
});

test("figures that change together are all looked at before the first one flashes, so that the page is laid out once", async () => {
  const { played, repaint } = scene(kpi("1") + kpi("2") + kpi("3"));
  // Kept from before the spy, for the mock calls it and would otherwise call itself.
  const isRendered = Element.prototype.checkVisibility;
  const flashing: number[] = [];
  vi.spyOn(Element.prototype, "checkVisibility").mockImplementation(function (this: Element) {
    // Counts the figures already flashing at each question. If every figure flashed right after
    // its own question, the list would read 0, 1, 2.
    flashing.push(document.querySelectorAll(".motion-kpi-changed").length);
    return isRendered.call(this);
  });
  cleanUps.push(() => void vi.restoreAllMocks());
  repaint(kpi("4") + kpi("5") + kpi("6"));
  expect(await played()).toBe("kpi-motion kpi-motion kpi-motion");
  expect(flashing).toEqual([0, 0, 0]);
});

test("under a dialog a figure does not flash, while a badge still does", async () => {
  const { played, repaint } = scene(kpi("1"));
  // An open dialog makes Stage.isEligible refuse the figure, while Stage.pulse by itself does not
  // ask about overlays.
  document.querySelector("dialog")?.showModal();
  repaint(kpi("2"));
  repaint("2", "#notifBadge");
  expect(await played()).toBe("badge-motion");
  expect(document.querySelector("dialog")?.className).toBe("motion-modal-open");
});

test("only a change of route or of the cabinet's view plays an entrance", async () => {
  const { state, motion, played } = scene("День");
  motion.onRouteSettled("today");
  expect(await played()).toBe("");
  state.route = "team";
  motion.onRouteSettled("team");
  expect(await played()).toBe("route-motion");

  state.portalMode = true;
  motion.onPortalViewSettled("day");
  expect(await played()).toBe("");
  // The day was shown and the photos hidden, so one toggle swaps them. No settle call follows: the
  // changed attribute alone has to set off the entrance.
  for (const view of document.querySelectorAll("[data-portal-view]")) view.toggleAttribute("hidden");
  expect(await played()).toBe("portal-motion");
});

test("the same error shakes once, until a success", async () => {
  const { motion, played } = scene("День");
  const row = document.getElementById("page");
  const heard = [];
  // The empty step is falsy and so goes to acknowledgeSuccess, after which the same text counts as
  // a new error.
  for (const step of ["точка", "точка", "", "точка"]) {
    if (step) motion.signalError(row, step);
    else motion.acknowledgeSuccess(row);
    heard.push(await played());
  }
  expect(heard).toEqual(["error-motion", "", "success-motion", "error-motion"]);
});

test("under reduced motion nothing runs, and switching it on leaves no trace", async () => {
  const { motion, preference, played, repaint } = scene(kpi("1"), true);
  // The new value is set before the event goes out, so a listener that reads matches sees it.
  const prefer = (matches: boolean) => Object.assign(preference, { matches }).dispatchEvent(new Event("change"));
  repaint(kpi("2"));
  motion.acknowledgeSuccess(document.body);
  expect([await played(), document.body.className]).toEqual(["", ""]);

  prefer(false);
  repaint(`${kpi("3")}<button>Сохранить</button>`);
  expect(await played()).toBe("kpi-motion");
  let rippled = false;
  // A bubbling click reaches the window last, after handlers on the button and the document, so
  // the ripple can already be there. It has to be read before prefer(true), which clears it away.
  addEventListener(
    "click",
    () => {
      rippled = document.querySelector(".motion-press > .motion-ripple") !== null;
      prefer(true);
    },
    { once: true },
  );
  await userEvent.click(document.querySelector("button") ?? document.body);
  expect([rippled, document.querySelector('[class*="motion-"]')]).toEqual([true, null]);
});
