import type { AppState } from "./state";

/** The members of a bridge that give a thing instead of forwarding a call. */
export interface BridgeGetters {
  getState(): AppState;
  getElements(): PageElements;
  getDocument(): Document;
  getWindow(): Window & typeof globalThis;
  storage(): Storage;
}

type Members = Globals & BridgeGetters;

export type BridgeMember = keyof Members;

/** A call to what is not in the page yet does nothing and gives nothing. */
type Forwarded<Target> = undefined extends Target
  ? NonNullable<Target> extends (...args: infer Args) => infer Result
    ? (...args: Args) => Result | undefined
    : never
  : Target;

/** The controller functions that a module asks for, by name: `Bridge<"getState" | "showToast">`. */
export type Bridge<Names extends BridgeMember> = { readonly [Name in Names]: Forwarded<Members[Name]> };
