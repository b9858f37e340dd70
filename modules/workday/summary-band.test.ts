import { afterEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { readStoredJson } from "../../lib/storage";
import { find } from "../../tests/support/on-page";
import { setupBandEditor } from "./summary-band";

function openPage(): void {
  const blocks = ["plan", "revenue", "net"].map((key) => `<div data-mblock="${key}"></div>`).join("");
  document.body.innerHTML = `<h1>День</h1><button id="bandBlocksBtn">Блоки</button>
    <div id="bandBlocksPop" hidden></div><div class="summary-band">${blocks}</div>`;
  setupBandEditor();
  setupBandEditor();
}

const shown = () =>
  [...document.querySelectorAll<HTMLElement>("[data-mblock]:not(.is-off)")].map(({ dataset }) => dataset.mblock);

afterEach(() => localStorage.clear());

test("the band's blocks are hidden and ordered in its editor, and the choice holds on the next visit", async () => {
  openPage();
  await userEvent.click(find("#bandBlocksBtn"));
  await userEvent.click(find('[data-rblock-key="revenue"]'));
  await userEvent.dragAndDrop(find('[data-bk="net"]'), find('[data-bk="plan"]'), { targetPosition: { x: 5, y: 1 } });
  expect(shown()).toEqual(["net", "plan"]);
  await userEvent.click(find("h1"));
  expect(find("#bandBlocksPop").hidden).toBe(true);

  openPage();
  expect(shown()).toEqual(["net", "plan"]);
  await userEvent.click(find("#bandBlocksBtn"));
  await userEvent.click(find("[data-rblocks-showall]"));
  expect(find('[data-rblock-key="revenue"]')).toBeChecked();
  expect(readStoredJson("tq:band")).toEqual({ hidden: [], order: ["net", "plan", "revenue"] });
});
