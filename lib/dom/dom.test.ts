import { beforeEach, describe, expect, test } from "vitest";
import { isRendered } from "./dom";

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
