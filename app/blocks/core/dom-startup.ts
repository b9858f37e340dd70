import { startUp } from "../../startup";
import { linkModule } from "../link";

export function startDomStartup(): void {
  const registry = linkModule({ name: "TarkelDomElements", file: "dom-elements" });
  document.addEventListener("DOMContentLoaded", () => startUp(registry.ready), { once: true });
}
