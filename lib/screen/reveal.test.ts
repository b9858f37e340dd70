import { expect, onTestFinished, test } from "vitest";
import { revealRow } from "./reveal";

test("a tall card that was never on screen is shown from its head", () => {
  const list = document.createElement("div");
  list.innerHTML = `<style>.far { content-visibility: auto; contain-intrinsic-height: 80px }</style>
    <div style="height: 5000px"></div>
    <article class="far"><div style="height: 3000px"></div></article>
    <div style="height: 5000px"></div>`;
  document.body.append(list);
  onTestFinished(() => list.remove());
  const card = list.querySelector("article");
  expect(card?.offsetHeight).toBe(80);
  revealRow(card);
  expect(card?.offsetHeight).toBe(3000);
  expect(card?.getBoundingClientRect().top).toBeGreaterThanOrEqual(0);
});
