import { expect, it } from "vitest";
import { html } from "./html";

it("escapes every value except markup, also a record that only looks like markup", () => {
  const fromServer = JSON.parse('{"markup":"<img>"}');
  const markup = html`<p title="${`"'`}">${["<", html`<br>`]}${false}${null}${0}${fromServer}</p>`;
  expect(String(markup)).toBe('<p title="&quot;&#039;">&lt;<br>0[object Object]</p>');
});
