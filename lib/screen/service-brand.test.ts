import { expect, test } from "vitest";
import { serviceBrandHtml } from "./service-brand";

test.each([" Telegram ", "vkontakte", "hh_ru", "avito", "instagram", "max", "whatsapp"])(
  "%s has a picture that the browser can show",
  async (service) => {
    const image = new Image();
    image.src = `/${serviceBrandHtml(service).markup.match(/src="([^"]+)"/)?.[1]}`;
    await image.decode();
    expect(image.naturalWidth).toBeGreaterThan(0);
  },
);

test.each(["", null, "constructor", "../logo", 'vk" onload="x'])("%s has none", (service) => {
  expect(serviceBrandHtml(service).markup).toBe("");
});
