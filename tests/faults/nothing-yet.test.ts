// A network that has just been founded: one city without a record. Nobody has searched or filtered there, so no screen may lay
// an empty list at that door. It says what comes first.
import { expect, test, vi } from "vitest";
import { startInProcess } from "../../server/in-process";
import { ROUTES } from "../../shell/routing/routes";
import { mountScreen } from "../support/mount-screen";
import { pageShown } from "../support/on-page";

const NEW = { code: "novy_gorod", title: "Новый Город", timezone: "", country_code: "KZ", team: [] };
const BLAMES =
  /сбро[сш]|измени(те)? (фильтр|поиск|запрос)|(ничего|никого) не|нет .*(услови|фильтр|запрос)|(фильтр|запрос|услови)\S* .*нет/i;

const tabs = () => [
  ...(pageShown()?.querySelector("[role=tablist]")?.querySelectorAll<HTMLElement>("[role=tab]") ?? []),
];

test("where there is no record yet, no screen says that a search or a filter found none", async () => {
  vi.stubGlobal("TarkelEnsureMapAssets", () => new Promise(() => {}));
  const server = startInProcess();
  await server.api("owner").post("/api/cities", NEW);
  server.world.cities.splice(0, server.world.cities.length - 1);
  const { open } = await mountScreen("home", "owner", { server, city: NEW.code });
  const blamed: string[] = [];
  async function look(where: string): Promise<void> {
    let last = "";
    const hasSettled = () => {
      const [before, now] = [last, pageShown()?.textContent ?? ""];
      last = now;
      return before === now && !pageShown()?.querySelector(".skeleton-wrap");
    };
    await vi.waitUntil(hasSettled, { timeout: 10_000, interval: 100 }).catch(() => {});
    // Only the rendered text parts a line from the next.
    const lines: string[] = Reflect.get(pageShown() ?? {}, "innerText")?.split("\n") ?? [];
    blamed.push(...lines.filter((line) => BLAMES.test(line)).map((line) => `${where}: ${line.trim()}`));
  }
  // The settings' lists are the network's own, and never empty.
  for (const route of Object.keys(ROUTES).filter((name) => name !== "settings")) {
    await open(route);
    await look(route);
    for (const place of tabs().keys()) {
      const tab = tabs()[place];
      if (!tab || tab.ariaSelected === "true") continue;
      tab.click();
      await look(`${route}, ${tab.textContent?.trim()}`);
    }
  }
  expect(blamed).toEqual([]);
}, 180_000);
