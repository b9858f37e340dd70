/*
 * Runs `patch` and `patchList` in a browser against one host element, and checks what outlives a
 * repaint. The usual course is to paint, to act as a person or another script would, to paint
 * again, and to look at the page. Markup is compared with the markup painted before, so each test
 * depends on the order of its paints. The first group covers foreign changes, the next two cover
 * fields, ticks and lists, and the last one the order of items round the focus.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { html } from "./html";
import { icon } from "./icon";
import { paint } from "./paint";
import { patch, patchList } from "./patch";

// Has to stand before the import below, which is dynamic for this reason: static imports are
// hoisted and would run ahead of the stub. It offers a shape for "clock" and none for "late".
vi.stubGlobal("__ICON_SHAPES__", JSON.stringify({ Clock: '<circle r="10"/>' }));
await import("../../shell/kit/icons");

let host: HTMLElement;

// A new element for each test, since the painters keep what they have drawn on the host itself. It
// has to be in the document, or nothing in it could take the focus.
beforeEach(() => {
  host = document.body.appendChild(document.createElement("div"));
});
afterEach(() => host.remove());

function find<Found extends Element>(selector: string): Found {
  const found = host.querySelector<Found>(selector);
  if (!found) throw new Error(`no ${selector} in ${host.innerHTML}`);
  return found;
}

/**
 * Answers the kinds of change in the order they happened. `takeRecords` empties the queue at once,
 * so the work must be synchronous; the callback has nothing to do.
 */
function changesDuring(work: () => void): string[] {
  const observer = new MutationObserver(() => {});
  observer.observe(host, { subtree: true, childList: true, attributes: true, characterData: true });
  work();
  return observer.takeRecords().map((record) => record.type);
}

describe("what others did to the page stays", () => {
  // `kind` is the second class on purpose: siblings are matched by their first one, so the
  // paragraph stays the same node when "low" becomes "high".
  const line = (sum: string, kind = "low") =>
    html`<p class="line ${kind}">${icon("clock")}<span class="label">Сбор</span><b>${sum}</b></p>`;

  test("only the changed text is written, over translations, icons and foreign marks", () => {
    patch(host, line("100"));
    find("span").childNodes.item(0).nodeValue = "Takings";
    find("p").classList.add("peer");
    find("p").append(document.createElement("mark"));

    expect(changesDuring(() => patch(host, line("100")))).toEqual([]);
    // Both markups say "Сбор", so the translated label is not touched. The one record is the new
    // `nodeValue` of the sum's text node.
    expect(changesDuring(() => patch(host, line("200")))).toEqual(["characterData"]);
    patch(host, line("200", "high"));
    // "low" goes since the old markup had it and the new one has not, "peer" stays since neither
    // names it, and "high" is added at the end.
    expect(find("p").className).toBe("line peer high");
    expect([...find("p").children].map((child) => child.localName + child.textContent)).toEqual([
      "svg",
      "spanTakings",
      "b200",
      "mark",
    ]);
  });

  test("an icon whose shape comes later is drawn once, and stays when its row changes", () => {
    // The second sum adds a `<b>`, so the number of children differs and the matching by key runs.
    // The icon must then be found through `drawnIcons`, for its placeholder is no longer in the
    // paragraph.
    const row = (sum: string) => html`<p>${icon("late")}${sum === "100" ? "" : html`<b>${sum}</b>`}</p>`;
    patch(host, row("100"));
    globalThis.TarkelIcons?.add({ Late: "<path/>" });
    globalThis.TarkelIcons?.hydrate();
    const drawn = find("svg");
    patch(host, row("200"));
    expect([...find("p").children].map(({ localName }) => localName)).toEqual(["svg", "b"]);
    expect(find("svg")).toBe(drawn);
  });

  test("a text that the coin display has split is left alone until it changes, then written once", () => {
    patch(host, line("100 ₽"));
    const coin = Object.assign(document.createElement("span"), { textContent: "₽" });
    // This takes the text node that `patch` had drawn out of the page. It has no parent now, and
    // is recognised by its unchanged text alone.
    find("b").replaceChildren("100 ", coin);

    // The class has to change here: with equal markup `patch` would return before it came to the
    // split text.
    patch(host, line("100 ₽", "high"));
    expect(coin.isConnected).toBe(true);
    patch(host, line("200 ₽", "high"));
    expect(find("b").innerHTML).toBe("200 ₽");
  });

  test("a host that was painted over is drawn anew, and can be painted over again", () => {
    const items = [{ key: "a", content: line("100") }];
    // The second round paints the same two markups again, so neither painter may skip its work for
    // having shown them before.
    for (const _round of [1, 2]) {
      patchList(host, items);
      expect(host.textContent).toBe("Сбор100");
      paint(host, html`Ошибка`);
      expect(host.textContent).toBe("Ошибка");
    }
  });
});

describe("fields", () => {
  const field = (value: string) => html`<input data-field="sum" value="${value}"><button>Дальше</button>`;

  // Typing cuts the tie between an input's value and its attribute. The new attribute alone would
  // leave "typed" standing, so the value has to be assigned.
  test("one without the focus follows the markup, also after it was typed in", async () => {
    patch(host, field("1"));
    await userEvent.fill(find("input"), "typed");
    await userEvent.tab();
    patch(host, field("2"));
    expect(find<HTMLInputElement>("input").value).toBe("2");
  });

  test("a focused one keeps text and caret; the new value is there before anybody hears `change`", async () => {
    patch(host, field(""));
    const input = find<HTMLInputElement>("input");
    const heard: string[] = [];
    host.addEventListener("change", () => heard.push(input.value));
    await userEvent.type(input, "5000{ArrowLeft}");
    // What was typed is now what is drawn, so nothing waits and the caret is left at 3. From here
    // "5000" is the settled text that 5600 waits behind.
    patch(host, field("5000"));

    patch(host, field("5600"));
    expect([input.value, input.selectionStart]).toEqual(["5000", 3]);
    await userEvent.tab();
    expect(input.value).toBe("5600");
    // A `change` may be heard, but with 5600 in the field: the waiting value is put in by a
    // capturing listener on the window, ahead of this one on the host.
    expect(heard).not.toContain("5000");
  });

  // The field starts with "1", and "2" arrives between `before` and `after`. "17" differs from the
  // settled "1" and stays; with the 7 taken back "1" is left, and gives way to "2". Enter makes
  // "17" itself the settled text, so it gives way too.
  test.each([
    { typed: "after a value began to wait", before: "{End}", after: "{End}7", ends: "17" },
    { typed: "while a colleague's value arrived", before: "{End}7", after: "", ends: "17" },
    { typed: "on both sides of it", before: "{End}7", after: "8", ends: "178" },
    { typed: "and taken back", before: "{End}7", after: "{Backspace}", ends: "2" },
    { typed: "and handed over by Enter", before: "{End}7{Enter}", after: "", ends: "2" },
  ])("what is typed $typed ends as $ends", async ({ before, after, ends }) => {
    patch(host, field("1"));
    const input = find<HTMLInputElement>("input");
    const heard: string[] = [];
    await userEvent.click(input);
    await userEvent.keyboard(before);
    patch(host, field("2"));
    // Added this late so that the `change` which Enter causes in the last case is not counted.
    host.addEventListener("change", () => heard.push(input.value));
    await userEvent.keyboard(`${after}{Tab}`);
    expect(input.value).toBe(ends);
    expect(heard).toEqual(ends === "2" ? [] : [ends]);
  });

  const levels = (level: string) =>
    html`<select>${["П", "СП", "Н", "Ш"].map((one) => html`<option ${one === level && "selected"}>${one}</option>`)}</select>`;

  // The list has the focus but is shut, and its value is the drawn one again. It therefore counts
  // as out of hand, and "Н" shows without waiting for it to be left.
  test("a select that was chosen in and set back follows the markup, though it keeps the focus", async () => {
    patch(host, levels("П"));
    const select = find<HTMLSelectElement>("select");
    select.focus();
    await userEvent.selectOptions(select, "Н");
    select.value = "П";
    patch(host, levels("Н"));
    expect([select.value, document.activeElement]).toEqual(["Н", select]);
  });

  test("a second choice stays in sight when the first one arrives, and can be made again after a colleague's", async () => {
    patch(host, levels("П"));
    const select = find<HTMLSelectElement>("select");
    select.focus();
    await userEvent.selectOptions(select, "Н");
    await userEvent.selectOptions(select, "Ш");
    patch(host, levels("Н"));
    expect(select.value).toBe("Ш");
    select.value = "Н";
    // "Ш" equals the settled value, which would normally let the waiting "Н" in. A `change` from a
    // list means that somebody has chosen, so the wait is called off instead.
    await userEvent.selectOptions(select, "Ш");
    expect(select.value).toBe("Ш");
  });

  // The first level starts the wait and the second finds it running. The drawn value is read on
  // leaving, so "Н" shows and "СП" never does.
  test.each([
    { chosen: undefined, ends: "Н" },
    { chosen: "Ш", ends: "Ш" },
  ])("a focused select gets two confirmed levels on leaving, unless $chosen was chosen", async ({ chosen, ends }) => {
    patch(host, levels("П"));
    const select = find<HTMLSelectElement>("select");
    select.focus();
    patch(host, levels("СП"));
    patch(host, levels("Н"));
    expect(select.value).toBe("П");
    if (chosen) await userEvent.selectOptions(select, chosen);
    select.blur();
    expect(select.value).toBe(ends);
  });
});

describe("what is chosen in a form", () => {
  const tick = (state: string, around = "") => html`<label><input type="checkbox" ${state}>${around}</label>`;

  // The text beside the box makes the markup differ while the box's own `checked` does not, so the
  // person's tick holds. Once `checked` itself comes or goes, the markup wins.
  test("a tick stays when its surroundings change, and follows what others have changed", async () => {
    patch(host, tick(""));
    const box = find<HTMLInputElement>("input");
    await userEvent.click(box);
    patch(host, tick("", "a comment"));
    expect(box.checked).toBe(true);
    patch(host, tick("checked"));
    await userEvent.click(box);
    patch(host, tick("checked", "a comment"));
    expect(box.checked).toBe(false);
    patch(host, tick(""));
    patch(host, tick("checked"));
    expect(box.checked).toBe(true);
  });

  test("a switch that was shut for its write goes back when the write was refused", async () => {
    patch(host, tick("checked"));
    const box = find<HTMLInputElement>("input");
    await userEvent.click(box);
    patch(host, tick("checked disabled"));
    expect(box.checked).toBe(false);
    // The box was disabled before this paint, is enabled after it, and still has its old
    // `checked`. That is how a refusal is told from a repaint in between.
    patch(host, tick("checked"));
    expect(box.checked).toBe(true);
  });

  const optionsHtml = (names: readonly string[]) =>
    html`${names.map((name) => html`<option value="${name}">${name || "Выбери"}</option>`)}`;
  /** As part of a form, or by itself. */
  const ways: Readonly<Record<string, (names: readonly string[]) => unknown>> = {
    form: (names) => patch(host, html`<select>${optionsHtml(names)}</select>`),
    patched: (names) => patch(host.querySelector("select"), optionsHtml(names)),
    painted: (names) => paint(host.querySelector("select"), optionsHtml(names)),
  };

  // No option is marked `selected`, so a new first option does not count as a new value. With "Б"
  // gone, a choice falls back to the empty option, or to no option at all if there is none. In the
  // last case nobody had chosen, so the list begins with its first option, "А".
  test.each([
    { offered: ["Б", "В"], chosen: "В", later: ["А", "Б", "В"], ends: "В" },
    { offered: ["Б", "В"], chosen: "В", later: ["В", "Б"], ends: "В" },
    { offered: ["Б", "В"], later: ["А", "Б", "В"], ends: "Б" },
    { offered: ["", "Б", "В"], chosen: "Б", later: ["", "В"], ends: "" },
    { offered: ["А", "Б", "В"], chosen: "Б", later: ["А", "В"], ends: "" },
    { offered: [""], later: ["А", "Б"], ends: "А" },
  ])("of $offered, $chosen is chosen, and of $later it is $ends", async ({ offered, chosen, later, ends }) => {
    for (const [way, offer] of Object.entries(ways)) {
      host.innerHTML = way === "form" ? "" : "<select></select>";
      offer(offered);
      const list = find<HTMLSelectElement>("select");
      if (chosen) await userEvent.selectOptions(list, chosen);
      // The same options are offered again without the focus, and the value must outlast that too.
      for (const hasFocus of [true, false]) {
        if (!hasFocus) list.blur();
        offer(later);
        expect(list.value, way).toBe(ends);
      }
    }
  });
});

// `arrange` moves the others round the focused "b". For "cba" it puts "c" before "a", steps past
// "b", and appends "a".
test.each(["cba", "bca", "xbya", "acb", "b"])(
  "a list becomes %s without moving the item that has the focus",
  (order) => {
    const items = (keys: string) => [...keys].map((key) => ({ key, content: html`<p><input name="${key}"></p>` }));
    patchList(host, items("abc"));
    const focused = find<HTMLInputElement>("[name=b]");
    focused.focus();

    patchList(host, items(order));
    expect([...host.querySelectorAll("input")].map((input) => input.name).join("")).toBe(order);
    expect(document.activeElement).toBe(focused);
  },
);
