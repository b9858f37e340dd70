/*
 * Gathers the drawing functions and selectMobileRow, as enterRow, into one PlanView object.
 */
import type { PlanView } from "../state";
import { selectMobileRow } from "./narrow";
import { render, syncStatus, syncViewport } from "./render";

export const planView: PlanView = { render, syncStatus, syncViewport, enterRow: selectMobileRow };
