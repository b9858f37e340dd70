import { expect, onTestFinished, test } from "vitest";
import { userEvent } from "vitest/browser";
import { sleep } from "../async";
import { offerDraft } from "./offered-draft";

test("a press into what was typed over an offered draft puts the caret there, and the next key replaces nothing", async () => {
  const name = Object.assign(document.createElement("input"), { value: "Заменить батарейки" });
  document.body.append(name);
  onTestFinished(() => name.remove());
  name.focus();
  offerDraft(name, () => {
    name.value = "";
  });
  await userEvent.keyboard("Протереть");
  await userEvent.click(name);
  await sleep(20);
  await userEvent.keyboard("!");
  expect(name.value).toHaveLength("Протереть!".length);
});
