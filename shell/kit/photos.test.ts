/*
 * Watches the avatars frame by frame while a screen mounts and notes any picture that is visible
 * without having loaded. A second part inserts a picture that can load and waits for it to show,
 * so hiding every photo would not pass.
 */
import { expect, test } from "vitest";
import { mountScreen } from "../../tests/support/mount-screen";

const PIXEL = "data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=";

test("a photo is seen once it has come, and the browser's broken picture never", async () => {
  const flashed = new Set<string>();
  let isWatching = true;
  function look(): void {
    // A picture has no natural width until it loads, nor after it fails. With opacityProperty, one
    // at zero opacity counts as unseen.
    for (const picture of document.querySelectorAll<HTMLImageElement>(".avatar img"))
      if (!picture.naturalWidth && picture.checkVisibility({ opacityProperty: true })) flashed.add(picture.src);
    if (isWatching) requestAnimationFrame(look);
  }
  look();
  // No photo can be loaded here.
  await mountScreen("today", "manager");
  const photos = () => [...document.querySelectorAll<HTMLImageElement>("#betaList .avatar img")];
  // A failed picture is complete too, so this waits until several outcomes are known.
  await expect.poll(() => photos().filter(({ complete }) => complete).length).toBeGreaterThan(2);
  isWatching = false;
  expect([...flashed]).toEqual([]);

  // The workday takes back a photo that is not its person's.
  document.body.insertAdjacentHTML("beforeend", `<span class="avatar">АВ<img alt="" src="${PIXEL}"></span>`);
  const photo = document.querySelector("body > .avatar img");
  await expect.poll(() => photo?.checkVisibility({ opacityProperty: true })).toBe(true);
});
