// What the rest of the app relies on from each block. Lists are words; "global:operation" is a renamed operation.

export interface ModulePromise {
  name: string;
  file: string;
  /** The members of its bridge. */
  bridge?: string;
  /** The global functions that reach the module once it is bound. */
  operations: string;
  /** The answers that are given at once while the module is missing. */
  early?: Record<string, unknown>;
}

export interface BlockPromise {
  name: string;
  /** Its global names beside its modules' operations and bridges. */
  names?: string;
  /** Records that are no module's bridge, with their members. */
  records?: Record<string, string>;
  modules?: readonly ModulePromise[];
}
