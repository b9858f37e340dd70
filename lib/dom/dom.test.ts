import { expect, onTestFinished, test } from "vitest";
import { isRendered } from "./dom";

test.each([true, false])("what takes up a place; the browser can tell without measuring: %s", (canTell) => {
  const { checkVisibility } = Element.prototype;
  onTestFinished(() => void Object.assign(Element.prototype, { checkVisibility }));
  if (!canTell) Reflect.set(Element.prototype, "checkVisibility", undefined);
  document.body.innerHTML = "<p></p><div hidden><i>1</i></div>";
  expect(["p", "div", "i", "b"].filter((name) => isRendered(document.querySelector(name)))).toEqual(["p"]);
});
