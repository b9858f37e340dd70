/*
 * Mounts four links into one `nav` in shuffled order, then compares the text of the whole `nav`,
 * existing link included.
 */
import { expect, test } from "vitest";
import { mountMarkup } from "./mount-markup";

test("parts of several entries in one place stand in their order, whichever comes first", () => {
  document.body.innerHTML = `<nav><a>home</a></nav>`;
  for (const name of ["c3", "a1", "d4", "b2"]) {
    mountMarkup(`<a data-mount="nav" data-mount-order="${name[1]}">${name}</a>`);
  }
  expect(document.querySelector("nav")?.textContent).toBe("homea1b2c3d4");
});
