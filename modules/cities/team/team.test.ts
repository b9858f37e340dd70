/*
 * Drives the team editor and the template dialog in a real page, with the server running in the
 * same process. A test opens a screen through openTeam or mountScreen, acts on the page as a
 * person would, then compares what the page says with what the server's own API returns. Saving
 * and searching end at some later moment, so their results are polled for. The server's switches
 * let a test hold a request back or read what was sent.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { CityProvisionTemplate, CityTeamItem } from "../../../contracts/cities";
import { globals } from "../../../lib/globals";
import { PROTECTED_PRINCIPAL } from "../../../lib/settings";
import { startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find } from "../../../tests/support/on-page";

/**
 * With no selector this finds the member's row itself, because CSS ignores the space left at the
 * end. With one, it finds a field or button inside that row, so two members' fields are not mixed
 * up.
 */
const row = (tgId: string, selector = "") => find<HTMLInputElement>(`[data-team-tg-id="${tgId}"] ${selector}`);
const problem = () => find("#cityTeamForm [data-form-problem]").textContent;
const ANNA = "101";

/**
 * The default is worked out at each call, so a test that passes no server starts with a new one.
 * It is handed back so that the test can act behind the page's back.
 */
async function openTeam(server = startInProcess()) {
  const mounted = await mountScreen("summary", "owner", { server });
  await globals.openCityTeam("primorsk", "", "Приморск");
  // Asks the API and not the page, so it shows what was really saved and not what the editor still
  // holds.
  const stored = async () =>
    (await server.api("owner").get<{ items: CityTeamItem[] }>("/api/cities/2/team")).body.items.map(({ tgId }) => tgId);
  return { ...mounted, server, stored };
}

async function add(editor: string, name: string): Promise<void> {
  // Filling leaves the focus in the search, which is where Enter goes below. The wait for the
  // first menu item matters: Enter pressed before the people arrive would have nobody to choose.
  await userEvent.fill(find(`${editor} [data-team-search]`), name);
  await expect.poll(() => document.querySelector(`${editor} .menu-item`)?.textContent).toContain(name);
  await userEvent.keyboard("{Enter}");
}

test("a VK role needs a confirmed profile; the saved team is announced, without those who are in every city", async () => {
  const { server, stored, toasts } = await openTeam();
  const before = await stored();
  await add("#cityTeamEditor", "Анна Ветрова");
  await userEvent.selectOptions(row(ANNA, "[data-team-field=vkRole]"), "member");
  // A member role with an empty profile is the first refusal. The typed address further down gives
  // the second one, which asks to confirm a new profile.
  await userEvent.fill(row(ANNA, "[data-team-field=vkValue]"), "");
  find("#cityTeamSave").click();
  await expect.poll(problem).toBe("Подтвердите профиль VK: Анна Ветрова");
  await userEvent.fill(row(ANNA, "[data-team-field=vkValue]"), "vk.example/anna_v");
  find("#cityTeamSave").click();
  await expect.poll(problem).toBe("Подтвердите новый профиль VK: Анна Ветрова");
  row(ANNA, "[data-team-resolve]").click();
  await expect.poll(() => row(ANNA, "[data-team-field=vkValue]").value).toBe("@anna_v");

  // Listening begins before the click, since an event sent before there is a listener would be
  // lost and the promise would never settle.
  const announced = new Promise<string>((resolve) =>
    addEventListener("tarkel:city-team-saved", ({ detail }) => resolve(detail.city), { once: true }),
  );
  find("#cityTeamSave").click();
  expect(await announced).toBe("primorsk");
  expect(toasts.join()).toContain("Команда сохранена, сверка каналов поставлена в очередь");
  // Both lists are sorted because the order of the team is not what is tested here.
  expect((await stored()).sort()).toEqual([...before, ANNA].sort());
  // Reads the body as it was sent, since the stored team alone would not show whether the page had
  // named the protected person.
  const [sent] = server.switches.requests({ method: "POST", path: "/api/cities/2/team" });
  expect(JSON.stringify(sent?.body.items)).not.toContain(`"tgId":"${PROTECTED_PRINCIPAL.tgId}"`);
});

test("who saves over a colleague's team is shown it, keeps what was entered, and can save it", async () => {
  const { server, stored } = await openTeam();
  await add("#cityTeamEditor", "Анна Ветрова");
  const vera = { tgId: "102", username: "", adminRole: "member", workRole: "member", vkRole: "none" };
  // Saves past the open editor, which still holds the team as it was read earlier. That makes the
  // editor's own save a conflict.
  await server.api("owner").post("/api/cities/2/team", { items: [vera] });
  find("#cityTeamSave").click();
  await expect.poll(problem).toContain("Команду уже изменил другой руководитель");
  expect(row(ANNA).textContent).toContain("Анна Ветрова");
  expect(find("#cityTeamForm .field-theirs").textContent).toMatch(/^Виктор Лерант.*: \S.*Взять$/);
  // The refused save has changed nothing: the colleague's single member is still the whole stored
  // team.
  expect(await stored()).toEqual(["102"]);
  find("#cityTeamSave").click();
  await expect.poll(stored).toContain(ANNA);
});

test("a template that comes late opens over no other screen", async () => {
  const { server, open } = await mountScreen("summary", "owner");
  const held = server.switches.hold({ path: "/api/city-provision/template" });
  const opening = globals.openCityTemplate();
  // Waits until the request has reached the server. Leaving the screen sooner might test an
  // opening that had not yet asked for anything.
  await held.hit;
  await open("tasks");
  held.off();
  await opening;
  expect(find<HTMLDialogElement>("#cityTemplateDialog").open).toBe(false);
  // The same call with nothing held does open the dialog, so the closed one above is due to the
  // change of screen.
  await globals.openCityTemplate();
  expect(find<HTMLDialogElement>("#cityTemplateDialog").open).toBe(true);
});

test("the template sends its people and its changed parts, and the cities are compared with it", async () => {
  const { server, toasts } = await openTeam();
  find("#cityTeamClose").click();
  await globals.openCityTemplate();
  await add("#cityTemplateTeam", "Анна Ветрова");
  find("[data-template-add-bot]").click();
  // The two marks at the front are there on purpose: the template is expected to hold SecondBot
  // without them.
  await userEvent.fill(find("[data-template-bot]:last-child [data-bot-field=username]"), "@@SecondBot");
  await userEvent.fill(find("[data-template-bot]:last-child [data-bot-field=tgId]"), "700100201");
  // Splitting at the commas gives four pieces, two of them blank. Two aliases must remain.
  await userEvent.fill(find("[data-topic-role=summaries] [name$=aliases]"), "Отчёты, , Итоги,");
  find("#cityTemplateForm [type=submit]").click();
  await expect.poll(() => toasts.join()).toMatch(/Полная сверка\. В очереди городов: \d/);
  const { template } = (
    await server.api("owner").get<{ template: CityProvisionTemplate }>("/api/city-provision/template")
  ).body;
  expect(template).toMatchObject({ revision: 2, bots: [{ username: "TarkelBot" }, { username: "SecondBot" }] });
  expect(template.members.map(({ tgId }) => tgId)).toEqual([PROTECTED_PRINCIPAL.tgId, ANNA]);
  expect(template.chats.admin.topics[0]?.aliases).toEqual(["Отчёты", "Итоги"]);
});
