import type { ReadHost } from "./read";

/** For a read of the duel tower: a CRM server without its newer address still answers the older one. */
export function towerHost({ capture, transport }: ReadHost): ReadHost {
  async function request(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    const response = await transport.request(input, init);
    if (response.status !== 404) return response;
    return transport.request(String(input).replace("/duels/tower?", "/duels/tower/all-time?"), init);
  }
  return { capture, transport: { ...transport, request } };
}
