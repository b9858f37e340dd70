/*
 * Plays real mouse and keyboard input on markup bound by bindActions, and checks which handlers
 * ran and in what order. Each test mounts its own root and gives it handlers that record their
 * calls. That record is compared once the input has been played.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { sleep } from "../async";
import { bindActions } from "./actions";
import { heldHost, mountForTest } from "./ground.fixture";

test("a held Enter presses a button once", async () => {
  const { host } = heldHost();
  const root = mountForTest("<button data-sent>Отправлено</button>");
  const sent = vi.fn();
  bindActions(host, root, { click: { sent } });
  root.querySelector("button")?.focus();
  // Five keydowns come before the release; the repeats must be cancelled, or the browser would
  // click again for each.
  await userEvent.keyboard("{Enter>5/}");
  expect(sent).toHaveBeenCalledTimes(1);
});

test("a double click on a switch is one decision, one on a button that adds is two", async () => {
  const { host } = heldHost();
  const root = mountForTest("<button data-sent aria-pressed=false>Отправлено</button><button data-more>Ещё</button>");
  const heard: string[] = [];
  bindActions(host, root, { click: { sent: () => heard.push("sent"), more: () => heard.push("more") } });
  await userEvent.dblClick(page.getByText("Отправлено"));
  await userEvent.dblClick(page.getByText("Ещё"));
  expect(heard).toEqual(["sent", "more", "more"]);
  // The 400 ms run from the first accepted press, since a refused one stores no time. Then one
  // scripted click counts and the next comes too soon: 3 + 1 = 4.
  await sleep(400);
  // Presses of the keyboard are not counted by the browser.
  const sent = root.querySelector<HTMLElement>("[data-sent]");
  sent?.click();
  sent?.click();
  expect(heard).toHaveLength(4);
});

test("the nearest mark acts, and a row leaves its own controls alone", async () => {
  const { host } = heldHost();
  const root = mountForTest(`<div data-row="7" tabindex="0">
    <span>Анна</span><button data-pay="7"><b>Выплатить</b></button><button data-pay="8" aria-busy="true">Занята</button>
    <input data-note="7" aria-label="Заметка"><button data-broken>Сломана</button>
  </div>`);
  const heard: string[] = [];
  vi.spyOn(console, "error").mockImplementation(() => {});
  bindActions(host, root, {
    click: {
      row: (id) => heard.push(`row ${id}`),
      pay: (id) => heard.push(`pay ${id}`),
      broken: () => Promise.reject(new Error("Не вышло")),
    },
    change: { note: (id, field) => heard.push(`note ${id} ${field.value}`) },
  });
  // The busy button's mark is still the nearest, so its press ends there without opening the row.
  // Clicking the name also focuses the row for the Enter below.
  for (const text of ["Выплатить", "Занята", "Сломана", "Анна"]) await page.getByText(text).click();
  await userEvent.keyboard("{Enter}");
  await userEvent.type(page.getByLabelText("Заметка"), "a b{Enter}{Tab}");
  expect(heard).toEqual(["pay 7", "row 7", "row 7", "note 7 a b"]);
  expect(host.toast.mock.calls).toEqual([["Не вышло", "error"]]);
});
