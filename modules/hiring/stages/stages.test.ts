import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { cityByCode } from "../../../server/ground/rights";
import { leadsOf } from "../../../server/hiring/records";
import { mountScreen } from "../../../tests/support/mount-screen";

const groups = () => [...document.querySelectorAll("#hiringStages .group-head")].map((head) => head.textContent);

test("a lead that is booked moves to its interview's stage, and stands in the list once", async () => {
  const { server, reload } = await mountScreen("hiring", "manager");
  const [lead] = leadsOf(cityByCode(server.world, "severogorsk"));
  await page.getByRole("searchbox", { name: "Найти кандидата" }).fill(lead?.phone ?? "");
  expect(groups()).toEqual(["Новый1"]);
  const booking = { city: "severogorsk", leadId: lead?.id, scheduledDate: lead?.leadDate, time: "21:00" };
  await server.api("manager").post("/api/interviews", booking);
  await reload();
  expect(groups()).toEqual(["Ожидает подтверждения1"]);
  await page.getByRole("button", { name: lead?.name }).click();
  await expect.poll(() => document.querySelector<HTMLInputElement>("dialog[open] [name=time]")?.value).toBe("21:00");
});
