import { beforeEach, describe, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { isRendered, onBackdropClick, setMenuOpen, stepThroughMenu } from "./dom";

describe.each([true, false])("when the browser can tell without measuring: %s", (canTell) => {
  beforeEach(() => {
    const { checkVisibility } = Element.prototype;
    if (!canTell) Reflect.set(Element.prototype, "checkVisibility", undefined);
    return () => void Object.assign(Element.prototype, { checkVisibility });
  });

  test("what takes up a place", () => {
    document.body.innerHTML = "<p></p><div hidden><i>1</i></div>";
    expect(["p", "div", "i", "b"].filter((name) => isRendered(document.querySelector(name)))).toEqual(["p"]);
  });

  test("a screen that was left is not shown, though it keeps its layout, and neither is what it holds", () => {
    document.body.innerHTML = `<section data-route-page="tasks" style="content-visibility: hidden; display: block !important" hidden><b>1</b></section>`;
    expect(document.querySelector("b")?.getClientRects()).toHaveLength(1);
    expect(["section", "b"].filter((name) => isRendered(document.querySelector(name)))).toEqual([]);
  });
});

test.each([
  { press: "the second half of a double click", pause: 0, closes: false },
  { press: "a second press", pause: 300, closes: false },
  { press: "a press after a look at the smaller dialog", pause: 1200, closes: true },
])("$press, where the dialog's button was, closes it: $closes", async ({ pause, closes }) => {
  document.body.innerHTML = `<dialog style="padding: 0"><p style="height: 400px">Исполнители</p><button>Поручить</button></dialog>`;
  const [dialog, list, button] = ["dialog", "p", "button"].map((name) => document.querySelector<HTMLElement>(name));
  if (!(dialog instanceof HTMLDialogElement) || !list || !button) return expect.unreachable();
  const clock = vi.spyOn(performance, "now").mockReturnValue(5000);
  onBackdropClick(dialog, () => dialog.close());
  button.onclick = () => list.remove();
  dialog.showModal();
  const { left, top } = button.getBoundingClientRect();
  if (pause) {
    await userEvent.click(button);
    clock.mockReturnValue(5000 + pause);
    const { x, y } = dialog.getBoundingClientRect();
    await userEvent.click(dialog, { position: { x: left + 5 - x, y: top + 5 - y }, force: true });
  } else await userEvent.dblClick(button);
  expect([list.isConnected, dialog.open]).toEqual([false, !closes]);
});

test("a list opens at what is chosen in it, and typed letters lead to what begins with them", () => {
  const cities = ["Приморск", "Северодвинск", "Северогорск", "Сосновка"];
  document.body.innerHTML = `<button id="opener">Город</button><div id="cities" hidden>${cities
    .map((city) => `<button aria-selected="${city === "Северогорск"}">${city}</button>`)
    .join("")}</div>`;
  const menu = document.querySelector("#cities") as HTMLElement;
  menu.addEventListener("keydown", (event) => stepThroughMenu(menu, event));
  const now = vi.spyOn(Event.prototype, "timeStamp", "get");
  const ways: unknown[] = [];
  const type = (letters: string, at: number) => {
    now.mockReturnValue(at);
    for (const key of letters)
      document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
    ways.push(document.activeElement?.textContent);
  };
  setMenuOpen("cities", "opener", true);
  type("", 0);
  type("п", 5000);
  type("северог", 10_000);
  type("с", 15_000);
  type("с", 20_000);
  type("ю", 25_000);
  now.mockRestore();
  expect(ways).toEqual(["Северогорск", "Приморск", "Северогорск", "Сосновка", "Северодвинск", "Северодвинск"]);
});
