/*
 * Makes the browser appear to have a 12-hour clock, then types times into a field and checks both
 * its value and what a change listener on it reads.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import "./number-fields";
import { initTimeFields } from "./time-fields";

test("under a 12-hour clock 11:20 that is typed over an afternoon's time stays in the morning", async () => {
  const { DateTimeFormat } = Intl;
  Intl.DateTimeFormat = class extends DateTimeFormat {
    constructor(_locale?: unknown, options?: Intl.DateTimeFormatOptions) {
      super("en-US", options);
    }
  } as typeof DateTimeFormat;
  // The clock is asked only during this call, so the real class can return right after it.
  initTimeFields();
  Intl.DateTimeFormat = DateTimeFormat;

  // Added after the start, so the observer has to turn this field into text.
  document.body.innerHTML = '<input type="time" value="16:00"><button type="button">Дальше</button>';
  const field = document.querySelector("input") ?? expect.unreachable();
  const heard: string[] = [];
  field.addEventListener("change", () => heard.push(field.value));
  for (const [typed, time] of [
    ["1120", "11:20"],
    ["9", "09:00"],
    ["2570", ""],
  ] as const) {
    await userEvent.click(field);
    await userEvent.keyboard(typed);
    await userEvent.click(document.querySelector("button") ?? expect.unreachable());
    // "2570" is no time and leaves the field empty.
    expect([field.value, heard.at(-1)]).toEqual([time, time]);
  }
});
