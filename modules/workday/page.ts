import { globals } from "../../lib/globals";

/** The controller publishes both records before it asks for this screen, and never replaces them. */
export const { state, elements } = globals;
