import { publish } from "../../lib/publish";
import { type BootGuard, createBootGuard } from "./create-boot-guard";

const guard = publish(
  "TarkelBootGuard",
  createBootGuard(() => location.reload()),
);
// Without the page's own script nothing more will come, and nobody should look at the splash until its time is up.
addEventListener("error", ({ target }) => target instanceof HTMLScriptElement && target.defer && guard.fail(), true);

declare global {
  var TarkelBootGuard: BootGuard | undefined;
}
