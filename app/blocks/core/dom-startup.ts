import { expose } from "../../../lib/globals";
import { startUp } from "../../startup";
import { finishBoot } from "../../startup/finish";
import { linkModule } from "../link";

export function startDomStartup(): void {
  const registry = linkModule({ name: "TarkelDomElements", file: "dom-elements", load: "start", publishReady: true });
  expose({ finishBoot });
  document.addEventListener("DOMContentLoaded", () => startUp(registry.load()), { once: true });
}
