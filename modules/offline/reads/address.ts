import { describeRequest, sortedPath } from "../../../lib/net/request";

/** What a read of the API is known by: its path, with the query sorted. Nothing for any other request. */
export function addressOf(input: RequestInfo | URL, init?: RequestInit): string | undefined {
  const { method, ownUrl } = describeRequest(input, init);
  if (method !== "GET" || (init?.body ?? null) !== null || !ownUrl?.pathname.startsWith("/api/")) return undefined;
  if (ownUrl.username || ownUrl.password || ownUrl.hash) return undefined;
  return sortedPath(ownUrl);
}

/** The lists of rooms under which the chat's other copies stand. */
export function isCatalogueRead(address: string): boolean {
  return /^\/api\/team-chat\/(rooms|bootstrap)(\?|$)/.test(address);
}
