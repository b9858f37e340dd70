/** Capability-bound offline reads and commands. Not built yet; without it every request goes to the network. */
export interface OfflineOperations {
  read(input: RequestInfo | URL, init?: RequestInit): Promise<Response>;
  /** Puts a write into the outbox and answers 202 with `queued` and its `clientKey`. */
  request(path: string, init: RequestInit, command: OfflineCommandOptions): Promise<Response>;
}

export interface OfflineCommandOptions {
  domain: string;
  operation: string;
  city: string;
  /** The baseline that the server compares before it applies the write. */
  current: unknown;
  entityKey: string;
  title: string;
}

export interface OfflineResources {
  /** Names the signed-in person and their rights; a queued write belongs to one such scope. */
  scope(): string;
}

declare global {
  var TarkelOfflineResources: OfflineResources | undefined;
  var TarkelOfflineOperations: OfflineOperations | undefined;
}
