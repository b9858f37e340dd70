import type { ResourceListKind } from "../../../contracts/offline-resources";
import { ownUrl, sortedPath } from "../../../lib/net/request";

const COVERED: Record<ResourceListKind, RegExp> = {
  tasks: /^\/api\/(tasks|my\/tasks|tasks\/[1-9]\d*\/events)$/,
  documents:
    /^\/api\/(documents(\/(browse|search|folders-tree|offline-capabilities))?|(documents|document-folders)\/[0-9a-f]{32}\/offline-manifest)$/,
};

/** The one spelling of a read that may be kept. Nothing for any other, nor for a look at somebody else's cabinet. */
export function resourcePath(kind: ResourceListKind, address: string): string | undefined {
  const url = ownUrl(address);
  if (!url || url.searchParams.has("as") || !COVERED[kind].test(url.pathname)) return undefined;
  return sortedPath(url);
}

export const fileManifestPath = (id: string) => `/api/documents/${id}/offline-manifest`;
export const folderManifestPath = (id: string) => `/api/document-folders/${id}/offline-manifest`;
export const downloadPath = (id: unknown) => `/api/documents/${id}/download`;
