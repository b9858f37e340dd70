import { expose } from "../../../lib/globals";
import { startUp } from "../../startup";
import { finishBoot } from "../../startup/finish";
import { linkModule } from "../link";

export function startDomStartup(): void {
  const registry = linkModule({ name: "TarkelDomElements", file: "dom-elements" });
  expose({ finishBoot });
  document.addEventListener("DOMContentLoaded", () => startUp(registry.ready), { once: true });
}
