import { expect } from "vitest";
import type { InventoryItem, StockReply } from "../../contracts/inventory";
import type { InProcessServer } from "../../server/in-process";

export const at = <Found extends HTMLElement>(selector: string) => document.querySelector<Found>(selector);
export const textOf = (selector: string) => at(selector)?.textContent?.replace(/\s+/g, " ").trim() ?? "";
export const click = (selector: string) => at(selector)?.click();

export const showCatalog = () => click("[data-inv-mode=catalog]");

/** The reason that the danger dialog asks for. */
export async function explain(question: string, reason = "Разбили на точке"): Promise<void> {
  await expect.poll(() => textOf(".danger-action-dialog[open]")).toContain(question);
  const field = at<HTMLTextAreaElement>(".danger-action-dialog[open] textarea");
  if (field) field.value = reason;
  field?.dispatchEvent(new Event("input", { bubbles: true }));
  field?.form?.requestSubmit();
}

export function type(form: string, values: Record<string, string>): void {
  for (const [name, value] of Object.entries(values)) Object.assign(at(`${form} [name=${name}]`) ?? {}, { value });
  at<HTMLFormElement>(form)?.requestSubmit();
}

export function stockOf(server: InProcessServer, login = "manager", city = "severogorsk") {
  const api = server.api(login);
  const items = async () => (await api.get<StockReply>(`/api/inventory?city=${city}`)).body.items;
  const named = async (name: string) => (await items()).filter((item) => item.name === name);
  return {
    items,
    named,
    async only(name: string): Promise<InventoryItem> {
      const [item, ...others] = await named(name);
      if (!item || others.length) throw new Error(`fixture: ${others.length + 1} rows are named ${name}`);
      return item;
    },
    serial: (item: InventoryItem, serial: string) => api.post(`/api/inventory/${item.id}/serial`, { city, serial }),
    change: (item: InventoryItem, fields: object) => api.post("/api/inventory", { city, id: item.id, ...fields }),
  };
}
