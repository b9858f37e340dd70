import { publish } from "../../lib/publish";
import { type BootGuard, createBootGuard } from "./create-boot-guard";

publish(
  "TarkelBootGuard",
  createBootGuard(() => location.reload()),
);

declare global {
  var TarkelBootGuard: BootGuard | undefined;
}
