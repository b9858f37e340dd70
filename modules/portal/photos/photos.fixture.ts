/*
 * Drives the mounted photo cabinet as a user would, for the gallery tests. The actions find a card
 * by its title on the page, press its buttons or fill its inputs, and return without waiting for
 * the effect. A test therefore follows them with soon, which polls the page, and compares the
 * result with storedAs, which reads the server's own store.
 */
import { expect } from "vitest";
import { findElements } from "../../../lib/dom/elements";
import { seededPicture } from "../../../server/galleries/seed/pictures";
import { galleriesOf } from "../../../server/galleries/store";
import type { InProcessServer } from "../../../server/in-process";
import { mountCabinet } from "../cabinet.fixture";
import { press } from "../checks/checks.fixture";

export const REVIEWED = "Семья на набережной";
export const FRESH = "Мария и Олег";

export const soon = <Value>(value: () => Value) => expect.poll(value, { interval: 10, timeout: 20_000 });
export const titles = () => [...document.querySelectorAll(".gallery-card h2")].map(({ textContent }) => textContent);
/**
 * An unknown title gives index -1 and so undefined. Of two cards with the same title, the first is
 * taken.
 */
export const cardOf = (title: string) => document.querySelectorAll(".gallery-card")[titles().indexOf(title)];
/**
 * A missing card or button is passed over silently, so a test has to check the effect of the
 * press.
 */
export const pressOn = (title: string, mark: string) => cardOf(title)?.querySelector<HTMLElement>(`[${mark}]`)?.click();

/**
 * Returns every match from all cities, so that a gallery stored twice shows up as two.
 */
export function storedAs({ world }: InProcessServer, title: string) {
  return world.cities.flatMap(galleriesOf).filter((gallery) => gallery.title === title);
}

export function picture(variant: number): File {
  const { content, name, type } = seededPicture(variant);
  return new File([content], name, { type });
}

export async function openGalleries(server?: InProcessServer, login = "photographer", as?: string) {
  const mounted = await mountCabinet("photos", login, { server, as });
  // Waits for the first card, so a server without galleries would let this time out.
  await soon(() => titles().length).toBeGreaterThan(0);
  return mounted;
}

export function create(title: string, amount = ""): void {
  press("#galleryCreateBtn");
  const { galleryForm: form } = findElements({ galleryForm: "form" });
  for (const input of form.querySelectorAll("input")) input.value = input.name === "title" ? title : amount;
  form.requestSubmit();
}

export function choose(title: string, files: File[]): void {
  // The files of an input can only be set to a FileList, and a DataTransfer is the way to build
  // one.
  const transfer = new DataTransfer();
  for (const file of files) transfer.items.add(file);
  const input = cardOf(title)?.querySelector("input");
  if (!input) throw new Error(`No card "${title}"`);
  input.files = transfer.files;
  input.dispatchEvent(new Event("change", { bubbles: true }));
}
