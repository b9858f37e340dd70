/*
 * Drives the add-on products' tab in a real browser and checks both the page and the server's own
 * catalogue. Each test mounts the settings afresh, mostly through `openCatalogue`, which waits for
 * the four products present at the start. A product created by a test is therefore found from
 * index 4 on. Lost or refused replies are arranged on the server before the press that is to meet
 * them.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import type { AddonCatalogue } from "../../contracts/addon-catalogue";
import { chooseInto } from "../../lib/screen/files/intake";
import { mountScreen } from "../../tests/support/mount-screen";
import { find, textOf } from "../../tests/support/on-page";

const problem = () => textOf("#addonProductForm [data-form-problem]");
/**
 * Cards repeat the same button names, so `first` means the first product. The exact match keeps a
 * longer name from answering.
 */
const press = (name: string) => page.getByRole("button", { name, exact: true }).first().click();
const type = (name: string, text: string) => page.getByRole("textbox", { name }).first().fill(text);

async function openCatalogue() {
  const mounted = await mountScreen("settings", "owner");
  find("#addonProductsTabBtn").click();
  // The count appears only with the loaded list, so nothing is pressed too early.
  await expect.poll(() => textOf("#addonProductsCount")).toBe("4 позиции");
  const owner = mounted.server.api("owner");
  // `items` asks the server each time, so the checks do not depend on what the page has painted.
  return { ...mounted, owner, items: async () => (await owner.get<AddonCatalogue>("/api/addon-products")).body.items };
}

/**
 * Draws a real PNG, so the photo field is given a file that can be decoded.
 */
async function picture(): Promise<File> {
  const canvas = new OffscreenCanvas(40, 30);
  canvas.getContext("2d")?.fillRect(0, 0, 20, 20);
  return new File([await canvas.convertToBlob()], "товар.png", { type: "image/png" });
}

test("a manager has no such tab", async () => {
  await mountScreen("settings", "manager");
  // A missing button gives `undefined` and fails the test too: it has to be there and hidden.
  expect(document.getElementById("addonProductsTabBtn")?.hidden).toBe(true);
});

test("a new instant photo: mistyped sums are refused, and a failed photo does not create it twice", async () => {
  const { server, toasts, items } = await openCatalogue();
  await press("Новый товар");
  await type("Название", "Наклейка");
  // The second character is the letter «о» and not a zero, so the form must refuse the sum.
  await type("Себестоимость, ₽", "5о");
  // Saved below as 30_000 minor units: 299,6 is rounded to 300 whole roubles.
  await type("Рекомендованная цена, ₽", "299,6");
  await type("Предупреждать ниже, ₽", "200");
  await press("Сохранить товар");
  expect(problem()).toBe("Введи сумму цифрами");
  await type("Себестоимость, ₽", "50");
  // At a price of 300 ₽ and 40% the photographer gets 120 ₽. After the cost of 50 ₽, 130 ₽ remain.
  expect(textOf("#addonEconomyPreview")).toMatch(/Фотографу120 ₽ После себестоимости130 ₽/);

  await page.getByRole("combobox", { name: "Тип" }).selectOptions("instant_photo");
  const primorsk = page.getByRole("group", { name: "Приморск" });
  await primorsk.getByRole("textbox", { name: "Цена" }).fill("350");
  // Primorsk has a price of its own by now, while a city that counts in tenge starts switched off.
  expect(textOf('.catalogue-city[data-key="primorsk"] .note')).toBe("RUB · свои условия");
  expect(textOf('.catalogue-city[data-key="aksai"] .note')).toBe("KZT · отключено");

  chooseInto(document.querySelector("#addonProductPhoto"), [await picture()]);
  // Only the first upload of the photo fails. The product already exists by then, so the second
  // press must not create another.
  server.switches.refuse({ path: /\/image$/, times: 1 }, 500);
  await press("Сохранить товар");
  await expect.poll(problem).toBeTruthy();
  await press("Сохранить товар");
  await expect.poll(() => toasts.at(-1)).toBe("Товар добавлен");
  // An array has to match in length as well, so a duplicate would fail here.
  const added = (await items()).slice(4);
  expect(added).toMatchObject([{ recommended_price_minor: 30_000, commission_pct: 40, enabled_city_count: 4 }]);
  // The typed 350 became the city's own price, and the cost left empty is `null`, which stands for
  // the network's value.
  expect(added[0]?.city_settings[1]?.overrides).toMatchObject({ recommended_price_minor: 35_000, cost_minor: null });
  expect(added[0]?.image_url).not.toBe("");
});

test("a new product changed after its reply was lost is corrected by the next press", async () => {
  const { server, toasts, items } = await openCatalogue();
  await press("Новый товар");
  await type("Название", "Наклейка");
  await type("Себестоимость, ₽", "50");
  await type("Рекомендованная цена, ₽", "300");
  await type("Предупреждать ниже, ₽", "200");
  // The server creates the product, but the page never hears of it.
  server.switches.dropReply({ method: "POST", path: "/api/addon-products", times: 1 });
  await press("Сохранить товар");
  await expect.poll(problem).toBeTruthy();
  await type("Рекомендованная цена, ₽", "350");
  await press("Сохранить товар");
  await expect.poll(() => toasts.at(-1)).toBe("Товар добавлен");
  // One product with the second price: the repeated press changed what the first had made.
  expect((await items()).slice(4)).toMatchObject([{ name: "Наклейка", recommended_price_minor: 35_000 }]);
});

test("a card that was changed elsewhere is not overwritten; the next press saves beside it, and the history tells", async () => {
  const { owner, toasts, items } = await openCatalogue();
  await press("Редактировать товар");
  // Changes the card behind the page's back, so the open form holds an outdated revision.
  await owner.send("PATCH", "/api/addon-products/1", { revision: 1, name: "Магнит" });
  await type("Фотографу, % с продажи", "33,5");
  await press("Сохранить изменения");
  await expect.poll(problem).toContain("другой руководитель");
  await press("Сохранить изменения");
  await expect.poll(() => toasts.at(-1)).toBe("Карточка обновлена");
  // Both changes survive: the name given elsewhere and the percentage typed here, with its decimal
  // comma read as 33.5.
  expect((await items())[0]).toMatchObject({ name: "Магнит", commission_pct: 33.5, enabled_city_count: 4 });
  await press("История товара");
  await expect.poll(() => textOf("#addonHistory-1")).toContain("Фотографу: 25% → 33.5%");
});

test("a product is archived after a question, and restored without one", async () => {
  const { toasts } = await openCatalogue();
  await press("Убрать в архив");
  await expect.poll(() => textOf("#confirmDialog")).toContain("Убрать «Магнит с фото» в архив?");
  document.querySelector<HTMLElement>("#confirmDialog :is(.btn-main, .btn-danger)")?.click();
  await press("Вернуть из архива");
  // The exact list also shows that neither step gave a further message.
  await expect.poll(() => toasts).toEqual(["Товар перемещён в архив", "Товар снова активен"]);
});

test("another product opens over what is typed only once that may go", async () => {
  await openCatalogue();
  const name = () => find<HTMLInputElement>("#addonProductName").value;
  const edit = (place: number) => [...document.querySelectorAll<HTMLElement>("[data-addon-edit]")].at(place)?.click();
  edit(0);
  await expect.poll(name).not.toBe("");
  const first = name();
  // Nothing has been typed yet, so the other product opens without a question.
  edit(1);
  await expect.poll(name).not.toBe(first);
  await type("Рекомендованная цена, ₽", "777");
  // Cancel comes first and confirm second. The check at the top of the second round proves that
  // cancelling kept the typed 777.
  for (const answer of ["#confirmCancelBtn", "#confirmOkBtn"]) {
    expect(find<HTMLInputElement>("[name=recommended_price_minor]").value).toBe("777");
    edit(0);
    await expect.poll(() => textOf("#confirmDialog[open] #confirmTitle")).toBe("Закрыть без сохранения?");
    find(answer).click();
  }
  await expect.poll(name).toBe(first);
});
