// What the rest of the app relies on from each block. Lists are words; "global:operation" is a renamed operation.

export interface ModulePromise {
  name: string;
  file: string;
  /** As the block starts, at the first call of one of its names, or only by the router. */
  requested: "start" | "use" | "route";
  /** The members of its bridge. */
  bridge?: string;
  bridgeName?: string;
  /** The global functions that reach the module once it is bound. */
  operations: string;
  /** One of them that waits for the module. */
  waits?: string;
  /** Where none waits: one that asks for the missing module all the same. */
  asks?: string;
  /** Wires the module's controls, once and before anything else. */
  binder?: string;
  /** The answers that are given at once while the module is missing. */
  early?: Record<string, unknown>;
  toast?: string;
  /** "global:file" of a second script that the module needs. */
  companion?: string;
}

export interface BlockPromise {
  name: string;
  /** Its global names beside its modules' operations and bridges. */
  names?: string;
  /** Records that are no module's bridge, with their members. */
  records?: Record<string, string>;
  /** The scripts that the composition root behind the block requests. */
  rootRequests?: string;
  modules?: readonly ModulePromise[];
}
