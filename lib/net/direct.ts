import { globals } from "../globals";
import type { Transport } from "./api";

/** Straight down the request chain: nothing that is sent this way may wait in the outbox. */
export const server: Transport = {
  request: (input, init) => fetch(input, init),
  readJsonSafe: (response) => globals.readJsonSafe(response),
};
