import { readJsonSafe, type Transport } from "./api";

/** Straight down the request chain: `shell/network/` wraps `fetch`. Nothing sent this way may wait in the outbox. */
export const server = {
  request(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    return fetch(input, init);
  },
  readJsonSafe,
} satisfies Transport;
