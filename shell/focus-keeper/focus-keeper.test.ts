/*
 * Mounts the keeper on a small page in a real browser and checks where the focus lands once its
 * control is removed, disabled, hidden or covered. `press` works a control by a real Enter,
 * because the keeper gives the focus back only to those who use the keyboard, and `expectFocus`
 * waits for the outcome. Places are told by their ids; the body has none, so an empty id means
 * that no control has the focus.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { Host } from "../../contracts/host";
import { html } from "../../lib/dom/html";
import { find } from "../../page/page.fixture.ts";
import keeper from "./focus-keeper.entry.ts";

let page = new AbortController();

beforeEach(() => {
  page = new AbortController();
  keeper.mount({ signal: page.signal } as Host);
  document.body.innerHTML = html`<main id="screens">
      <section id="list" data-route-page="list">
        <a id="head" href="#x">Список</a>
        <p id="one"><button id="press" type="button">Готово</button></p>
        <p><button id="next" type="button" aria-pressed="false">Следующий</button></p>
      </section>
      <section id="other" data-route-page="other" hidden><a id="first" href="#y">Назад</a></section>
    </main>
    <dialog id="dialog"><button id="close" type="button">Закрыть</button></dialog>`.markup;
  find("#close").addEventListener("click", () => find<HTMLDialogElement>("#dialog").close());
});

// Ends the listeners on the window and the document, which outlive the page's markup. Otherwise
// the keepers of earlier tests would answer as well.
afterEach(() => page.abort());

async function press(selector: string, work: () => void): Promise<void> {
  // The work runs once, inside the click that Enter causes, so the control goes while it still has
  // the focus.
  find(selector).addEventListener("click", work, { once: true });
  find(selector).focus();
  await userEvent.keyboard("{Enter}");
}

/**
 * Polled, because the keeper acts in a timeout after `focusout` and, if need be, again at later
 * changes of the page.
 */
const expectFocus = (id: string) => vi.waitFor(() => expect(document.activeElement?.id).toBe(id));

test("a row that goes with its press leaves the focus at the next one", async () => {
  await press("#press", () => find("#one").remove());
  await expectFocus("next");
});

test("a row whose neighbours only write leaves the focus in its list, and not at what is a window away", async () => {
  find("#one").insertAdjacentHTML(
    "afterend",
    html`<p id="two"><button type="button" id="write">Готово</button></p>`.markup,
  );
  // Moves the link and the other button 5000 pixels down, so the only control left nearby is the
  // one in row two, which writes. The list itself has to take the focus.
  find("#head").style.cssText = find("#next").style.cssText = "position: absolute; top: 5000px";
  await press("#press", () => find("#one").remove());
  await expectFocus("list");
  await userEvent.tab();
  // Tab has to go on from the list to a control, not fall back to the body.
  expect(document.activeElement?.id).not.toBe("");
});

test("a record that is decided leads to the next one, and never to a link that would call somebody else", async () => {
  const row = (id: string) =>
    html`<li id="${id}" data-key="${id}"><button type="button">Пришёл</button><a href="tel:+79005560000">Позвонить</a></li>`;
  find("#list").insertAdjacentHTML("beforeend", html`<ul>${["anna", "oleg", "vera"].map(row)}</ul>`.markup);
  // "oleg" has a row after it and leads on to "vera"; "vera" is then the last, so the way goes
  // back to "anna".
  for (const [id, next] of [
    ["oleg", "vera"],
    ["vera", "anna"],
  ]) {
    await press(`#${id} button`, () => find(`#${id}`).remove());
    await expectFocus(next ?? "");
  }
  // Here the row stays and loses its button. The row itself takes the focus, though the call link
  // in it could have.
  await press("#anna button", () => find("#anna button").remove());
  await expectFocus("anna");
});

test("a button that waits for the server has the focus again when it may be pressed", async () => {
  const button = find<HTMLButtonElement>("#press");
  await press("#press", () => (button.disabled = true));
  // The disabled button is still on the page, so the keeper waits with the focus on the body. It
  // watches the `disabled` attribute and acts when that changes.
  await expectFocus("");
  button.disabled = false;
  await expectFocus("press");
});

test.each([
  ["its opener", "press", () => {}],
  ["what stands near the opener that has gone", "next", () => find("#one").remove()],
])("a dialog that opens late leads back to %s", async (_, id, meanwhile) => {
  const button = find<HTMLButtonElement>("#press");
  // The button is disabled before the dialog opens, so the dialog gets the focus from no control.
  // The keeper has to fall back on the one that was left last.
  await press("#press", () => (button.disabled = true));
  await expectFocus("");
  find<HTMLDialogElement>("#dialog").showModal();
  button.disabled = false;
  meanwhile();
  await press("#close", () => {});
  await expectFocus(id);
});

test("a new screen has the focus itself, so that a second Enter presses nothing there", async () => {
  // The button is still in the page, but its screen is hidden. The way back is therefore skipped,
  // and `main` takes the focus as a whole.
  await press("#press", () => {
    find("#list").hidden = true;
    find("#other").hidden = false;
  });
  await expectFocus("screens");
  await userEvent.tab();
  await expectFocus("first");
});

test.each([
  { by: "a key", isFreed: true },
  { by: "the mouse", isFreed: false },
])(
  "a control under a pinned bar that has opened a dialog by $by and has the focus again: scrolled free, $isFreed",
  async ({ isFreed }) => {
    const button = find("#next");
    document.body.insertAdjacentHTML(
      "beforeend",
      html`<p style="position: fixed; inset: 0 0 auto; margin: 0">.<br>.<br>.</p>`.markup,
    );
    document.body.style.height = "3000px";
    button.style.cssText = "position: absolute; top: 800px; height: 100px";
    button.addEventListener("click", () => find<HTMLDialogElement>("#dialog").showModal());
    // The button's top is at 800, so it lies 20 pixels below the window's edge, under the three
    // lines of the bar.
    scrollTo(0, 780);
    if (isFreed) {
      // Without `preventScroll` the browser might move the page itself, and the scroll position
      // would prove nothing.
      button.focus({ preventScroll: true });
      await userEvent.keyboard("{Enter}");
    } else await userEvent.click(button, { position: { x: 5, y: 90 } });
    // Closes the dialog. This key is typed in the dialog, so after a mouse click the page beneath
    // still counts as the mouse's and stays at 780.
    await userEvent.keyboard("{Enter}");
    await expectFocus("next");
    for (const _ of ["asked for", "drawn"]) await new Promise(requestAnimationFrame);
    expect(scrollY < 780).toBe(isFreed);
  },
);

test("keys see what a table's pinned column covered, and the page stands still for it", async () => {
  document.body.innerHTML = html`<p style="height: 400px"></p>
    <div style="display: flex; width: 300px; overflow: auto">
      <b style="position: sticky; left: 0; flex: none; width: 90px; background: white">Город</b>
      ${["one", "two", "three", "four"].map((id) => html`<button id="${id}" style="flex: none; width: 100px">${id}</button>`)}
    </div>
    <p style="height: 3000px"></p>`.markup;
  scrollTo(0, 0);
  find("#four").focus();
  // At the far end the strip has scrolled by 190: 90 for the column and 400 for the buttons, less
  // 300 of width. Two steps back, "two" begins at the strip's left edge, with 90 of its 100 pixels
  // under the column.
  await userEvent.keyboard("{Shift>}{Tab}{Tab}{/Shift}");
  await vi.waitFor(() => {
    const { left, top } = find("#two").getBoundingClientRect();
    expect(document.elementFromPoint(left + 5, top + 5)?.id).toBe("two");
  });
  // The strip alone may scroll to free the button; the page has room to move and must stay at 0.
  expect([document.activeElement?.id, scrollY]).toEqual(["two", 0]);
});
