/*
 * Follows one interview through two browsers: the regional manager names who is on duty, and the
 * manager's open page then asks whether the candidate came. The interview is taken straight from
 * the server's world, so the test sets its time before a page opens and reads the outcome from the
 * same object at the end.
 */
import { cityByCode } from "../server/ground/rights";
import { interviewsOf } from "../server/hiring/records";
import { expect, test } from "./support/app";
import { openWorkday, takingsOf } from "./support/business-day";

test("the regional manager gives the duty; the manager is asked once the takings are typed, and a lost reply marks once", async ({
  app,
}) => {
  const [meeting] = interviewsOf(cityByCode(app.world, "severogorsk"));
  if (!meeting) throw new Error("The seed has no interview");
  meeting.time = "16:42";
  const manager = await openWorkday(app, "manager");
  // The manager's page has asked for the attendance before the duty is changed, so the change has
  // to reach a page that is already open.
  await expect
    .poll(() => app.switches.requests({ path: /attendance\/city/, login: "manager" }).length)
    .toBeGreaterThan(0);
  const takings = takingsOf(manager, "Софья Лунина");
  await takings.click();

  const regional = await app.open("regional", { route: "interviews" });
  const panel = regional.locator(".ha-duty");
  await panel.getByRole("button", { name: "Изменить" }).click();
  await expect(regional.getByRole("tab", { name: "Команда и доступы" })).toHaveAttribute("aria-selected", "true");
  // The first click only led to the tab of the team and its access. The second one opens the form
  // there.
  await panel.getByRole("button", { name: "Изменить" }).click();
  await panel.getByLabel("Ответственный за город").selectOption({ label: "Ольга Громова" });
  await panel.getByRole("button", { name: "Сохранить" }).click();
  await expect(panel.locator("strong")).toHaveText("Ольга Громова");

  const question = manager.locator(".ha-dialog");
  // While the takings field has the focus, the question must hold back and leave the cursor alone.
  // Only the blur below lets it appear.
  await app.fastForward(61_000);
  await expect(takings).toBeFocused();
  await expect(question).toBeHidden();
  await takings.blur();
  await expect(question.getByRole("heading")).toHaveText("Кандидат пришел?");

  app.expectError(/attendance\/mark|Failed to load resource/);
  // The reply is lost, so the page cannot know the outcome and keeps the mark as unconfirmed until
  // it is checked by hand after the reload.
  app.switches.dropReply({ path: "/api/hiring/attendance/mark", times: 1 });
  await question.getByRole("button", { name: /^Пришел/ }).click();
  await expect(manager.locator(".ha-pending")).toContainText("Отправок без подтверждения: 1");
  await manager.reload();
  await manager.getByRole("button", { name: "Проверить отправку 1" }).click();
  await expect(question).toBeHidden();
  // Revision 1 together with the completed status shows that checking the sending again did not
  // count as a second mark.
  await expect.poll(() => meeting).toMatchObject({ status: "completed", workflowRevision: 1 });
});
