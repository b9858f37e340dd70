/*
 * Draws the charts in a real browser page and checks their geometry, markup and keyboard
 * behaviour. Pure helpers, such as the scale, the label places and the smooth path, are compared
 * by value; charts are either searched as markup or painted through show and then measured. Each
 * painted root is added to the body, which is emptied after every test so that no chart or focus
 * is carried into the next.
 */
import { afterEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { Html } from "../../../contracts/html";
import { paint } from "../../dom/paint";
import { bindLook } from "../look/keyboard";
import { barChartHtml } from "./bars";
import { heatHtml, monthHeatHtml } from "./heat";
import { lineChartHtml } from "./line";
import { rankedBarsHtml } from "./ranked";
import { labelledPlaces, scaleOf } from "./scale";
import { categoriesHtml, ringHtml } from "./shares";
import { finSmoothPath, finSparkline } from "./sparkline";

function show(content: Html): HTMLElement {
  const root = document.body.appendChild(document.createElement("div"));
  paint(root, content);
  return root;
}

afterEach(() => document.body.replaceChildren());

function plotOf(values: (number | null)[]) {
  const points = values.map((_, index) => ({ label: `день ${index + 1}` }));
  return { label: "Сбор", points, series: [{ label: "сбор", tone: "info" as const, values }] };
}

// The last tick may lie below the highest value: 4,650,000 has ticks up to 4,000,000 but must
// still fit inside the plot. Losses alone still get a zero on the axis, and a list without a
// usable value other than 0 gets an axis from 0 to 1.
test.each([
  [[4_650_000], [0, 2_000_000, 4_000_000]],
  [
    [120_000, 240_000],
    [0, 100_000, 200_000],
  ],
  [
    [-800, 2600],
    [0, 1000, 2000],
  ],
  [
    [-500, -100],
    [-400, -200, 0],
  ],
  [[1], [0, 1]],
  [
    [0, null, Number.NaN],
    [0, 1],
  ],
])("the axis of %j holds zero, round steps and every value", (values, ticks) => {
  const scale = scaleOf(values);
  expect(scale.ticks).toEqual(ticks);
  // A place is a share of the plot's height, so it must stay between 0 and 100. Null and NaN are
  // checked as 0.
  for (const value of values) {
    expect(scale.top(value || 0)).toBeGreaterThanOrEqual(0);
    expect(scale.top(value || 0)).toBeLessThanOrEqual(100);
  }
});

// Today's label pushes out its nearest neighbour, even the last day's: with place 29 current, 30
// loses its label. With 10 current it is 9 that goes.
test("labels keep clear of each other, and today's wins", () => {
  expect([labelledPlaces(31), labelledPlaces(31, 10), labelledPlaces(31, 29), labelledPlaces(3)]).toEqual([
    [0, 9, 19, 30],
    [0, 10, 19, 30],
    [0, 9, 19, 29],
    [0, 1, 2],
  ]);
});

// Zeros alone count as empty, just as nulls do, but losses alone are drawn.
test.each<[(number | null)[], boolean]>([
  [[], true],
  [[0, 0], true],
  [[null, Number.NaN], true],
  [[7], false],
  [[-5, -9], false],
  [[5, null, -3, 1e9], false],
])("every chart draws %j or says that it is empty", (values, isEmpty) => {
  const rows = values.map((value) => ({ label: "a", title: "a", value: value || 0 }));
  const plots = [lineChartHtml(plotOf(values)), barChartHtml({ ...plotOf(values), showsValues: true, plan: 4 })];
  const others = [
    finSparkline(values),
    rankedBarsHtml({ rows }),
    categoriesHtml({ parts: rows }),
    heatHtml({ label: "a", columns: ["a"], cells: rows }),
    ringHtml({ percent: values[0] ?? null }),
  ];
  expect(plots.map(({ markup }) => markup.includes("chart-empty"))).toEqual([isEmpty, isEmpty]);
  // Catches numbers that went wrong on their way into the markup, and negative sizes in attributes
  // as well as in styles, for the charts without an empty state too.
  expect([...plots, ...others].join("")).not.toMatch(/NaN|Infinity|undefined|(?:width|height|value)(?:="|:)-/);
});

test("a loss hangs below the zero line, to scale", () => {
  const root = show(barChartHtml(plotOf([200, -100])));
  const [gain, loss] = [...root.querySelectorAll("rect")].map((bar) => bar.getBoundingClientRect());
  // The top of the loss and the bottom of the gain are the same zero line. The minimum height
  // further down keeps the comparison from passing with two flat bars.
  expect(loss?.top).toBeCloseTo(gain?.bottom ?? 0, 1);
  expect((loss?.height ?? 0) * 2).toBeCloseTo(gain?.height ?? 0, 1);
  expect(loss?.height).toBeGreaterThan(20);
});

test("a missing day breaks the line", () => {
  // The values 1, 2 and 4, 5 make two lines; the null at the end adds none.
  expect(show(lineChartHtml(plotOf([1, 2, null, 4, 5, null]))).querySelectorAll(".chart-line")).toHaveLength(2);
});

test("a chart is one stop for Tab, and shows one value at a time to the keys and to the pointer", async () => {
  const root = show(barChartHtml({ ...plotOf([10, 20, 30]), current: 1, format: (value) => `${value} ₽` }));
  bindLook(root, new AbortController().signal);
  const shown = () =>
    [...root.querySelectorAll(".chart-card")]
      .filter((card) => getComputedStyle(card).opacity === "1")
      .map((card) => card.textContent);
  await userEvent.hover(root.querySelector(".chart-spot") ?? root);
  expect(shown()).toEqual(["день 1 сбор 10 ₽"]);
  // Tab lands on the current point, day 2, and its card replaces the one under the pointer. Of the
  // two arrow presses after that, the second has nowhere to go, so day 3 stays.
  await userEvent.tab();
  expect(shown()).toEqual(["день 2 сбор 20 ₽"]);
  await userEvent.keyboard("{ArrowRight}{ArrowRight}");
  expect(shown()).toEqual(["день 3 сбор 30 ₽"]);
  expect([...root.querySelectorAll('[tabindex="0"]')]).toEqual([document.activeElement]);
});

test("a month's heat begins on its weekday, and the arrow down goes a week on", async () => {
  const root = show(monthHeatHtml({ label: "Тепло", month: "2026-07", day: (date) => ({ value: 1, title: date }) }));
  bindLook(root, new AbortController().signal);
  const first = root.querySelector<HTMLElement>(".heat-cell");
  // July 2026 begins on a Wednesday, the third column of a week that starts on Monday. The first
  // cell must therefore span the left edge of that column.
  const wednesday = root.querySelectorAll(".heat-column")[2]?.getBoundingClientRect().left ?? 0;
  expect(first?.getBoundingClientRect().left).toBeLessThan(wednesday);
  expect(first?.getBoundingClientRect().right).toBeGreaterThan(wednesday);
  first?.focus();
  await userEvent.keyboard("{ArrowDown}");
  expect(document.activeElement?.textContent).toContain("2026-07-08");
});

test("the smooth path and the sparkline", () => {
  // No points still give a valid path, and coordinates are written with one decimal, so 3.25
  // becomes 3.3.
  expect([finSmoothPath([]), finSmoothPath([[3.25, 4]])]).toEqual(["M 0.0 0.0", "M 3.3 4.0"]);
  const line = "M 2.0 28.0 C 11.7 25.8, 40.7 19.3, 60.0 15.0 C 79.3 10.7, 108.3 4.2, 118.0 2.0";
  const paths = [...show(finSparkline([0, 5, 10])).querySelectorAll("path")].map((path) => path.getAttribute("d"));
  // The first path is the filled area, which is the line itself closed along the bottom at 30; the
  // second is the line alone.
  expect(paths).toEqual([`${line} L 118.0 30 L 2.0 30 Z`, line]);
  expect(show(finSparkline([0, null])).querySelector("svg > :only-child")).toHaveClass("spark-base");
});
