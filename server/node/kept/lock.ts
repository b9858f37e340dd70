import { createHash } from "node:crypto";
import { once } from "node:events";
import { realpathSync, rmSync } from "node:fs";
import { connect, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

/**
 * A socket, since the system closes it with the process, however that ends. A file with a number would stay. It lies outside the
 * folder, as the system cuts a socket's path after some hundred bytes.
 */
function addressOf(folder: string): string {
  const name = `tarkel-${createHash("sha256").update(realpathSync(folder)).digest("hex").slice(0, 20)}`;
  return process.platform === "win32" ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name);
}

async function isHeld(address: string): Promise<boolean> {
  const asking = connect(address);
  try {
    await once(asking, "connect");
    return true;
  } catch {
    return false;
  } finally {
    asking.destroy();
  }
}

/** Answers false while another server works in the folder. */
export async function lockFolder(folder: string): Promise<boolean> {
  const address = addressOf(folder);
  if (await isHeld(address)) return false;
  if (process.platform !== "win32") rmSync(address, { force: true });
  const lock = createServer((visitor) => visitor.destroy()).unref();
  await once(lock.listen(address), "listening");
  return true;
}
