import { startUp } from "../../startup";

export function startDomStartup(): void {
  document.addEventListener("DOMContentLoaded", () => startUp(), { once: true });
}
