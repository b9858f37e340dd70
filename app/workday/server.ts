import type { Transport } from "../../lib/net/api";
import { readJsonSafe } from "../network/requests";

/** Straight down the request chain: nothing that is sent this way may wait in the outbox. */
export const server: Transport = { request: (input, init) => fetch(input, init), readJsonSafe };
