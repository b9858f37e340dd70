import type { Host } from "../contracts/host";
import type {
  Entry,
  EntryLists,
  NameThatMayAnswerUndefined,
  NameThatPromises,
  NameThatPromisesTrue,
  Screen,
  Service,
} from "../contracts/screen";

type Listed<Names> = Required<Pick<Globals, Extract<Names, keyof Globals>>>;

/** A screen's door: the default export of `modules/<area>/screen.ts`. */
export function defineScreen<
  Offered extends NameThatPromises = never,
  Skipped extends NameThatMayAnswerUndefined = never,
  Settled extends NameThatPromisesTrue = never,
>(
  screen: EntryLists<Offered, Skipped, Settled> & {
    routes: readonly string[];
    mount(host: Host): Screen & Partial<Service> & NoInfer<Listed<Offered | Skipped | Settled>>;
  },
): Entry<Screen & Partial<Service> & Listed<Offered | Skipped | Settled>> {
  return screen;
}

/** The door of something that is loaded on first use and has no route: a dialog, a tab, a role's service. */
export function defineEntry<
  Offered extends NameThatPromises = never,
  Skipped extends NameThatMayAnswerUndefined = never,
  Settled extends NameThatPromisesTrue = never,
>(
  entry: Omit<EntryLists<Offered, Skipped, Settled>, "routes" | "firstReads" | "companions"> & {
    mount(host: Host): Partial<Service> & NoInfer<Listed<Offered | Skipped | Settled>>;
  },
): Entry<Partial<Service> & Listed<Offered | Skipped | Settled>> {
  return entry;
}
